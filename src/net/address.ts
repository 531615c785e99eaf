import { settings } from '@/settings'

/** Where an endpoint's path lies; the exterior's endpoints have a root of their own. */
export const apiAddress = (path: string) =>
  `${settings.url}/${path.includes('appearance/') ? '' : 'app/'}${path}`

/** Full address of a file on the CDN, whose path the server writes with or without a leading "/". */
export const cdnAddress = (path: string) => settings.host + path.replace(/^\/+/, '')

/** Records travel as JSON text, which whoever stores them expects; so a form holds plain values only. */
export type Form = Record<string, string | number | boolean | null | undefined>

/**
 * Names and values of a form body or a query, each encoded once. Members without a value are left out, as
 * they are in a JSON body.
 */
export function formText(record: object = {}): string {
  const pairs = Object.entries(record).filter(([, value]) => value != null)
  return new URLSearchParams(pairs.map(([name, value]) => [name, String(value)])).toString()
}

/** The same, appended to an address. */
export function withQuery(address: string, record?: object): string {
  const query = formText(record)
  return query ? `${address}?${query}` : address
}
