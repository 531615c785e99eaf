/** Texts for people, which web pages decode before they show them. */
const decodedByReaders = new Set(['brand_title', 'car_title', 'brand_car_title'])

/**
 * The address under which a web page is opened. The page's parser cuts at "&", "=" and "?" and decodes only
 * the titles, so these alone are escaped; every other value stands as it is.
 */
export function buildLaunchAddress(
  page: string,
  pairs: readonly (readonly [key: string, value: string | number])[],
): string {
  const query = pairs.map(([key, value]) => {
    const text = String(value)
    return `${key}=${decodedByReaders.has(key) ? text.replace(/[%&=?#]/g, encodeURIComponent) : text}`
  })
  return `/static/${page}.html?${query.join('&')}`
}
