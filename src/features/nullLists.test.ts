/*
 * Puts null and then an empty array into several list fields of server data and requires the same
 * outcome for both. Every row of the table has a function that builds the data around the list and
 * returns what came of it. The catalogue rows call the code directly, while the other rows drive
 * an editor harness with one response replaced.
 */
import { beforeEach, expect, test, vi } from 'vitest'

vi.mock('@/features/editor2d/pictures', () => import('../../tests/fakeImages'))

import { DATA_ERROR } from '@/net/apiResult'
import { createInteriorHarness } from '../../tests/editorHarness'
import { createPackageHarness, scheme, zone } from '../../tests/packageHarness'
import { letterColumn, vrEntries } from './catalogue/letterColumn'
import { interiorEditions } from './interior/editions'

beforeEach(() => void vi.useFakeTimers())

type List = [] | null

/** Opens a menu of the interior editor after replacing one response. */
async function openInterior(menu: 'plans' | 'parts' | 'zones', name: string, data: unknown) {
  // `start` already loads the plans, so their response must be replaced before it. For the other
  // menus the editor starts with the harness's usual responses, and the replaced one is meant for
  // `openMenu`.
  const { main } = interiorEditions
  const edition = { ...main, menus: { ...main.menus, zones: 'is_hue' as const } }
  const { editor, next, toasts } = createInteriorHarness({ edition })
  if (menu !== 'plans') await editor.start()
  next[name] = () => ({ code: 1, msg: '', data })
  await (menu === 'plans' ? editor.start() : editor.openMenu(menu))
  return [toasts, editor.pageState.menu, editor.tree.failure, editor.parts.subParts.items]
}

/** Opens the zones of a whole interior, and then its parts. */
async function openPackage(name: string, data: unknown) {
  const { editor, answers, toasts, tap, start } = createPackageHarness()
  answers[name] = () => data
  await start()
  await tap(editor.enterZones)
  await tap(editor.enterParts)
  return [toasts, editor.kind, editor.parts.lines?.length]
}

test.each<[place: string, open: (list: List) => unknown]>([
  ['brands of a letter', (list) => letterColumn(undefined, { B: list })],
  [
    'cars of a hot series',
    (list) => {
      const series = { id: 1, title: '精选', list }
      const [entry] = vrEntries({ letters: {}, push_hot_series: [series] }, 1)
      return entry?.kind === 'series' && entry.pages
    },
  ],
  [
    'series of a tab',
    (child) => openInterior('plans', 'getVrPlan', [{ id: 1, title: '', show: true, child }]),
  ],
  ['color schemes', (list) => openInterior('plans', 'getVrColors', list)],
  ['zones', (list) => openInterior('zones', 'getPlanHue2', { list })],
  ['response with zones', (list) => openInterior('zones', 'getPlanHue2', list)],
  ['colors of a zone', (data) => openPackage('getPlanHue', [{ ...zone(1), data }])],
  ['product lines of a scheme', (part) => openPackage('getShopColors', [scheme(1, { part })])],
  [
    'photos of a car',
    (view) => openPackage('getShopData', [{ id: 7, title: '车', interior: [{ title: '黑', view }] }]),
  ],
])('null counts as an empty list: %s', async (_, open) => {
  // Equal results could also mean that both runs failed alike, so the error text is excluded as
  // well. `JSON.stringify` finds it at any depth, whether in a toast or in a failure.
  const shown = await open(null)
  expect(shown).toEqual(await open([]))
  expect(JSON.stringify(shown)).not.toContain(DATA_ERROR)
})
