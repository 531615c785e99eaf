/*
 * Loads the tiles once, sorts them by position and nests them into menu items whenever `menu` is
 * called. Names passed to `menu` therefore choose tiles, but don't set their order.
 */
import { join } from 'node:path'
import type { AppMenuItem } from '../src/features/home/types'
import { joinModules } from './modules'
import type { HomeTile } from './tile'

export const homeTiles = await joinModules<Record<string, HomeTile>>(join(import.meta.dirname, 'tiles'))

const sortedTiles = Object.entries(homeTiles).sort(([, a], [, b]) => a.position - b.position)

const menuItem = ([name, { title, link = '' }]: [string, HomeTile]): AppMenuItem => {
  const child = sortedTiles.filter(([, tile]) => tile.parent === name).map(menuItem)
  // With no children, `child.length` is 0 and spreading it adds nothing, so the property is absent
  // instead of an empty list.
  return { title, image_path: `appimg/menu_${name}.svg`, link, ...(child.length && { child }) }
}

/** Menu of the home page: the usual tiles, or those with the given names. */
export const menu = (names?: string[]): AppMenuItem[] =>
  sortedTiles
    .filter(([name, tile]) => (names ? names.includes(name) : !tile.parent && !tile.isRare))
    .map(menuItem)
