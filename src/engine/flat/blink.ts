export const BLINK_STEPS = 40

/**
 * How a blinking layer looks at a step: twice it turns dark and fades out, then comes back in its own colours.
 * No page lets layers blink; this is kept on purpose.
 */
export function blinkAt(step: number): { isDark: boolean; opacity: number } {
  const phase = (step - 1) % 20
  return phase < 10
    ? { isDark: true, opacity: (9 - phase) / 10 }
    : { isDark: false, opacity: (phase - 9) / 10 }
}
