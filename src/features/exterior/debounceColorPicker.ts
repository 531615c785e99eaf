const PAUSE_MS = 50

/** Of a drag over the colour picker only the last colour counts: whatever follows within this time overtakes it. */
export const debounceColorPicker = () => new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
