/** The launch query of a web page, with raw values as they appear in the address. A key without "=" is undefined. */
type PageOptions = Record<string, string | undefined>

/**
 * Parses the launch query. It isn't a standard query, because values are written without encoding: the query ends at a second
 * "?", a value ends at its second "=" (except in the first pair), and nothing is decoded.
 */
export function getPageOptions(address: string): PageOptions {
  const query = address.split('?')[1]
  if (query === undefined) return {}
  const pairs = query.split('&').map((piece, index): [string, string | undefined] => {
    const [key = '', ...values] = piece.split('=')
    return [key, index === 0 && values.length ? values.join('=') : values[0]]
  })
  return Object.fromEntries(pairs)
}

/** Decodes a title of the launch query, for display and before it is sent to the server. */
export function decodeOption(text = ''): string {
  try {
    return decodeURIComponent(text)
  } catch {
    // The text contains a "%" that isn't part of an escape sequence.
    return text
  }
}
