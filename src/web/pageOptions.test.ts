/*
 * Checks the parser on its own and together with `buildLaunchAddress`. The table fixes how
 * irregular queries are split, without decoding; the other tests cover titles whose special
 * characters must survive the way through the address.
 */
import { expect, test } from 'vitest'
import { buildLaunchAddress } from '@/net/launchAddress'
import { decodeOption, getPageOptions } from './pageOptions'

// In "a=x=y&b=c=d" only the first pair keeps its second "=", so `b` is "c". Of duplicate keys the
// last value wins, and a piece without "=" gives undefined.
test.each([
  [
    'https://app/static/x?product_id=208&brand_named=benchi&year_named=&image_type=2',
    { product_id: '208', brand_named: 'benchi', year_named: '', image_type: '2' },
  ],
  ['x?a=x=y&b=c=d', { a: 'x=y', b: 'c' }],
  ['x?t=A&B&x=1', { t: 'A', B: undefined, x: '1' }],
  ['x?x=1&y=2?z=3', { x: '1', y: '2' }],
  ['x?x=1&&y=2&', { x: '1', '': undefined, y: '2' }],
  ['x?x=1&y=2&x=3', { x: '3', y: '2' }],
  ['x?title=%E5%A5%94+1#top', { title: '%E5%A5%94+1#top' }],
  ['x', {}],
])('%s', (address, options) => {
  expect(getPageOptions(address)).toEqual(options)
})

test('a title with special characters and the keys after it are read unchanged', () => {
  const title = '奔驰 A&B=C? 100% #1'
  const address = buildLaunchAddress('lchn', [
    ['product_id', 208],
    ['brand_title', title],
    ['bar_img', 'https://cdn/图/a.jpg'],
    ['safe_left', '0.00upx'],
  ])
  // The browser escapes characters that aren't allowed in an address.
  const options = getPageOptions(new URL(address, 'https://app').href)
  expect(decodeOption(options.brand_title)).toBe(title)
  expect(options).toMatchObject({ product_id: '208', safe_left: '0.00upx' })
  expect(address).toContain('&bar_img=https://cdn/图/a.jpg&')
})

test('a title with a single percent sign is returned unchanged', () => {
  // `decodeURIComponent` throws on a "%" without two hex digits, and the text is then returned as
  // it was.
  expect(decodeOption('100%')).toBe('100%')
})
