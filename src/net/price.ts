/** False for missing prices and for 0, which the server also sends as text, for example "0.00". */
export const hasPrice = (price: unknown) => price != null && price !== '' && Number(price) !== 0

/**
 * Checks a price: a number as text, or the JSON text of a plan's single prices. Returns true if any of them is
 * negative.
 */
export function isBelowZero(price: string): boolean {
  const value = parsePrice(price)
  const parts = value && typeof value === 'object' ? Object.values(value) : [value]
  return parts.some((part) => Number(part) < 0)
}

/** Returns the text itself if it isn't JSON. Number fields accept "-.5" and "-05", which JSON doesn't. */
function parsePrice(price: string): unknown {
  try {
    return JSON.parse(price)
  } catch {
    return price
  }
}

/**
 * Adds prices in cents, because adding fractions gives results such as 219.99999999999997. A missing price counts as 0.
 */
export const sumPrices = (prices: (number | string | null | undefined)[]): number =>
  prices.reduce<number>((cents, price) => cents + Math.round(Number(price ?? 0) * 100 || 0), 0) / 100

export const BELOW_ZERO_MESSAGE = '价格不能小于0'
