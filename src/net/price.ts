/** A price is a number as text, or the JSON text of a plan's single prices, each of which counts. */
export function isBelowZero(price: string): boolean {
  try {
    const value = JSON.parse(price) as unknown
    const parts = value && typeof value === 'object' ? Object.values(value) : [value]
    return parts.some((part) => Number(part) < 0)
  } catch {
    return false
  }
}

export const BELOW_ZERO = '价格不能小于0'
