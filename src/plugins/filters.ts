/*
 * Display helpers for templates that reuse `common`, adding a default date format and an empty
 * string for a missing phone number.
 */
import { common } from './common'

export const filters = {
  date: (value: number | string | Date, format = 'Y-m-d H:i:s') => common.date(format, value),
  empty: <T, F = ''>(value: T, fallback?: F) => value || (fallback ?? ''),
  ceil: Math.ceil,
  stripTags: common.stripTags,
  formatPhone: (phone?: string | null) => (phone ? common.formatPhone(phone) : ''),
}
