/** A price is a number as text, or the JSON text of a plan's single prices, each of which counts. */
export function isBelowZero(price: string): boolean {
  const value = valueOf(price)
  const parts = value && typeof value === 'object' ? Object.values(value) : [value]
  return parts.some((part) => Number(part) < 0)
}

/** "-.5" and "-05" are numbers to a field of the screen, but not to JSON. */
function valueOf(price: string): unknown {
  try {
    return JSON.parse(price)
  } catch {
    return price
  }
}

export const BELOW_ZERO = '价格不能小于0'
