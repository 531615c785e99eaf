/*
 * Checks which addresses a web view may open, whether they count as own or foreign, and what the
 * iframe gets.
 */
import { expect, test } from 'vitest'
import { frameAddress } from './address'

const base = 'https://app.example/'

// `%2526` must stay encoded twice, and `.html` goes before the query. `/static/../saved/x.html`
// resolves to `/saved/x.html` before its path is checked.
test.each([
  ['/static/x?title=%2526&a=1', 'own', 'https://app.example/static/x.html?title=%2526&a=1'],
  ['https://app.example/static/x.html', 'own', 'https://app.example/static/x.html'],
  ['https://album.example/static/book?id=1', 'foreign', 'https://album.example/static/book?id=1'],
  // The app itself and saved files must not open in a web view.
  ['/', undefined, undefined],
  ['/static/../saved/x.html', undefined, undefined],
  ['javascript:alert(1)', undefined, undefined],
  ['data:text/html,x', undefined, undefined],
  ['blob:https://app.example/1', undefined, undefined],
  ['', undefined, undefined],
])('the address %j opens as %s', (src, kind, href) => {
  const address = frameAddress(src, base)
  expect([address?.kind, address?.href]).toEqual([kind, href])
})
