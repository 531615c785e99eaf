import { settings } from '@/settings'
import { withQuery } from './address'

/** Asks the QR-image service, which belongs to others: the session key stays at home. */
export const qrCode = (query: object) =>
  fetch(withQuery(settings.qrImageService, query), { headers: { 'X-Requested-With': 'XMLHttpRequest' } })
