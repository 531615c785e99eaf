import { settings } from '@/settings'

/** Full address of an endpoint. Paths with "appearance/" start at the root of the server, all others below "app/". */
export const apiAddress = (path: string) =>
  `${settings.url}/${path.includes('appearance/') ? '' : 'app/'}${path}`

/**
 * Full address of a file on the CDN, or "" if the record has no path. The server writes paths with or without a leading
 * "/".
 */
export const cdnAddress = (path: string | null | undefined) =>
  path ? settings.host + path.replace(/^\/+/, '') : ''

/**
 * Fields of a form body or a query. Nested records must be passed as JSON text, because the server stores that text.
 */
export type FormValues = Record<string, string | number | boolean | null | undefined>

/** Encodes a record as a form body or a query. Fields that are null or undefined are left out. */
export function encodeForm(record: object = {}): string {
  const fields = Object.entries(record).filter(([, value]) => value != null)
  return new URLSearchParams(fields.map(([name, value]) => [name, String(value)])).toString()
}

/** Appends a record to an address as its query. */
export function withQuery(address: string, record?: object): string {
  const query = encodeForm(record)
  return query ? `${address}?${query}` : address
}
