/*
 * Checks the list layout through its text commands, without drawing anything. One test covers the
 * total price; the other shares looks from an interior editor in three ways and compares the rows
 * of the list with the items applied in the editor.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { interiorEditions, type InteriorEdition } from '@/features/interior/editions'
import { settle, createInteriorHarness } from '../../../../tests/editorHarness'
import type { VrShareContent } from '../content'
import { layOutList } from './listPicture'

beforeEach(() => void vi.useFakeTimers())

const picture = { width: 1600, height: 900 }

/** One text per row of the list, without labels. */
function rowsOf(list: ReturnType<typeof layOutList>) {
  const rows: string[][] = []
  for (const command of list.commands) {
    // Part titles start at x = 20, left of the first column. The total price and the caption of
    // the scan code are further right, so they are recognized by their characters.
    if (command.kind !== 'text' || command.x < 160 || /[：￥]|扫码/.test(command.text)) continue
    // Comes before the check for empty text, because an empty first cell also begins a row.
    // Without it, the rest would join the row above.
    if (command.x === 160) rows.push([])
    if (command.text) rows.at(-1)!.push(command.text)
  }
  return rows.map((row) => row.join(' '))
}

test.each([
  ['1280.50', ['参考总价：￥1280.50']],
  ['0.00', []],
])('the list of an interior with the price "%s" ends with %j', (price, expected) => {
  const { commands } = layOutList({ plan_title: '行政系列', list_arr: [], price }, picture)
  const texts = commands.flatMap((command) => (command.kind === 'text' ? command.text : []))
  expect(texts.filter((text) => text.includes('￥'))).toEqual(expected)
})

const edition: InteriorEdition = {
  ...interiorEditions.main,
  menus: { ...interiorEditions.main.menus, zones: 'is_hue' },
}

test.each([
  ['a scheme', 'plans', 'bestColor'],
  ['color zones', 'zones', 'hueColor'],
  ['single parts', 'parts', 'diyColor'],
] as const)(
  'the list of a look made of %s contains every part, material and color',
  async (_, menu, type) => {
    const harness = createInteriorHarness({ edition })
    await harness.editor.start()
    if (menu !== 'plans') await harness.editor.openMenu(menu)
    if (menu === 'zones') {
      void harness.editor.zones.chooseColor(3)
      await settle()
    }
    await harness.editor.share(1)

    const { content, plan_title } = harness.openedPages[0]!.query as { content: string; plan_title: string }
    const look = JSON.parse(content) as VrShareContent
    const rows = rowsOf(layOutList({ ...look, plan_title }, picture))
    // The fields have the order of the cells in a row, and empty ones are dropped as in `rowsOf`.
    // Otherwise equal items would give different strings.
    const appliedItems = harness.editor.look.applied.map((item) =>
      [item.attr_title3, item.attr_title7, item.attr_title4, item.attr_title5].filter(Boolean).join(' '),
    )
    expect(look.type).toBe(type)
    // Two empty lists would also be equal, so the comparison below needs this minimum.
    expect(rows.length).toBeGreaterThan(10)
    // Sorted, because the list is grouped by part. Duplicates still count, since both arrays keep
    // them.
    expect(rows.sort()).toEqual(appliedItems.sort())
  },
)
