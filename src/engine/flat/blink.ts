export const BLINK_STEPS = 40

/**
 * Returns the appearance of a blinking layer at a step. Twice it turns dark and fades out, then fades in with its own colors.
 * No page lets layers blink; this is kept on purpose.
 */
export function blinkAt(step: number): { isDark: boolean; opacity: number } {
  const phase = (step - 1) % 20
  return phase < 10
    ? { isDark: true, opacity: (9 - phase) / 10 }
    : { isDark: false, opacity: (phase - 9) / 10 }
}
