/*
 * Checks how the trunk mat value is joined to menu links, and which links are opened at all.
 * `navigateTo` is replaced by a spy.
 */
import { expect, test, vi } from 'vitest'
import { menuLink, openMenuLink } from './menuLink'

/**
 * Vitest moves `vi.mock` above the imports, so the spy must be hoisted too.
 */
const navigateTo = vi.hoisted(() => vi.fn())
vi.mock('@/kit', () => ({ navigateTo }))

test.each([
  ['/pages/v2/footSort', 1, '/pages/v2/footSort?trunkShow=1'],
  ['/pages/v2/footSort', 0, '/pages/v2/footSort?trunkShow=0'],
  ['/pages/v2/foot?footName=pmjd', 1, '/pages/v2/foot?footName=pmjd&trunkShow=1'],
  ['/pages/v2/foot?footName=pmjd&', 1, '/pages/v2/foot?footName=pmjd&trunkShow=1'],
  ['/pages/v2/foot', undefined, '/pages/v2/foot'],
  ['/pages/v2/vrInterior?a=1', 1, '/pages/v2/vrInterior?a=1'],
])('%s with trunk mats %s opens %s', (link, trunkShow, opened) => {
  expect(menuLink(link, trunkShow)).toBe(opened)
})

test('a menu link opens app pages and nothing else', () => {
  for (const link of ['https://example.com/pages/x', 'javascript:alert(1)', '//pages/v2/x'])
    openMenuLink(link)
  // Must precede the valid link, since the spy counts calls across the whole test.
  expect(navigateTo).not.toHaveBeenCalled()
  openMenuLink('pages/v2/vrInterior')
  expect(navigateTo).toHaveBeenCalledOnce()
})
