/** The launch query of a web page: raw texts, as the address holds them. A key without "=" has no value. */
type PageOptions = Record<string, string | undefined>

/**
 * Reads the launch query. Launchers write values raw, so the rules are the readers' own: the query ends at a
 * second "?", a value at its second "=" (but for the first pair), and nothing is decoded.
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

/** A title of the launch query as people read it; also what is sent to the server must be decoded once. */
export function decodeOption(text = ''): string {
  try {
    return decodeURIComponent(text)
  } catch {
    // A lone "%" that its launcher didn't escape.
    return text
  }
}
