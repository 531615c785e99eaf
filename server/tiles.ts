import { join } from 'node:path'
import type { AppMenuItem } from '../src/features/home/types'
import { joinModules } from './modules'
import type { HomeTile } from './tile'

export const tiles = await joinModules<Record<string, HomeTile>>(join(import.meta.dirname, 'tiles'))

const inOrder = Object.entries(tiles).sort(([, a], [, b]) => a.position - b.position)

const itemOf = ([name, { title, link = '' }]: [string, HomeTile]): AppMenuItem => {
  const child = inOrder.filter(([, tile]) => tile.parent === name).map(itemOf)
  return { title, image_path: `appimg/menu_${name}.svg`, link, ...(child.length && { child }) }
}

/** The home's menu: the shop's own tiles, or those that an account names. */
export const menu = (named?: string[]): AppMenuItem[] =>
  inOrder.filter(([name, tile]) => (named ? named.includes(name) : !tile.parent && !tile.isRare)).map(itemOf)
