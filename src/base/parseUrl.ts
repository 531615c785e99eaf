/** The address, or nothing when the text is none. `URL.canParse` is newer than many a tablet's browser. */
export function parseUrl(text: string, base?: string): URL | undefined {
  try {
    return new URL(text, base)
  } catch {
    return undefined
  }
}
