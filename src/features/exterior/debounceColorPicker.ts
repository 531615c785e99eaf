const PAUSE_MS = 50

/**
 * Waits before a picked color is applied. During a drag the next color aborts the task of the previous one meanwhile.
 */
export const debounceColorPicker = () => new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
