/** Titles. Web pages decode only these values. */
const keysToEscape = new Set(['brand_title', 'car_title', 'brand_car_title'])

/**
 * Builds the address of a web page with its query. The page's parser splits the query at "&", "=" and "?" and decodes
 * only the titles. So only titles are escaped; all other values are written as they are.
 */
export function buildLaunchAddress(
  page: string,
  pairs: readonly (readonly [key: string, value: string | number])[],
): string {
  const query = pairs.map(([key, value]) => {
    const text = String(value)
    return `${key}=${keysToEscape.has(key) ? text.replace(/[%&=?#]/g, encodeURIComponent) : text}`
  })
  return `/static/${page}.html?${query.join('&')}`
}
