/*
 * Checks how a look becomes the rows and total of a configuration list, and how the layout places
 * them on a canvas. Several tests flatten the list to plain strings with `textsOf`, so labels,
 * empty cells and their order all count. The layout tests search the drawing commands instead.
 */
import { expect, test } from 'vitest'
import { type EditorShareContent, KitType, type PartChoice } from './content'
import { editorList, type LIST_VARIANTS } from './editorLists'
import { interiorGroups } from './exteriorList'
import { INTERIOR_LIST, listRow } from './listRows'
import { canvasSizeFor, layOutEditorList } from './flow/listLayout'

/**
 * Material and color are filled in but no price, so a part counts as unpriced unless `more`, which
 * is spread last, brings one.
 */
const part = (attr_name3: string, attr_title3: string, more: PartChoice = {}): PartChoice => ({
  attr_name3,
  attr_title3,
  attr_title4: '丝圈',
  attr_title5: '黑',
  ...more,
})
const look = (more: Partial<EditorShareContent>) =>
  ({ type: 'diy', plan_title: '典藏版', price: 220, list_arr: [], ...more }) as EditorShareContent

/**
 * One real price, one "0.00" and one missing price: either of the last two is enough to turn a
 * total of the parts into "价格未定".
 */
const mats = [
  part('dc', '底层', { attr_title7: '菱格', price: '120.10' }),
  part('gb', '高边', { price: '0.00' }),
  part('pk', '拼块', { attr_title6: '条纹' }),
]
/** The rows as text, with label and value of each cell. */
const textsOf = (type: KitType, variant: keyof typeof LIST_VARIANTS, more: Partial<EditorShareContent>) => {
  const { groups, total } = editorList(look(more), type, variant)
  const rows = groups.flatMap(({ rows }) => rows)
  return {
    rows: rows.map((row) => row.map(({ label = '', value }) => label + value).join(' | ')),
    total,
  }
}

// "stored" takes its total from the look's own price of 220, the other two from the parts. A part
// without a texture keeps an empty column in "stored", while "stored2" drops the cell.
test.each([
  [
    'stored2',
    ['底层 | 底层材质：丝圈 | 底层纹理：菱格 | 底层颜色：黑 | 底层价格：￥120.10'],
    ['高边 | 高边样式：丝圈 | 高边颜色：黑 | 高边价格：￥价格未定'],
    ['拼块 | 拼块材质：丝圈 | 拼块样式：条纹 | 拼块颜色：黑'],
    '清单总价：￥价格未定',
  ],
  [
    'stored',
    ['底层 | 底层材质：丝圈 | 底层纹理：菱格 | 底层颜色：黑 | 底层价格：￥120.10'],
    ['高边 | 高边材质：丝圈 |  | 高边颜色：黑'],
    ['拼块 | 拼块材质：丝圈 |  | 拼块颜色：黑'],
    '参考价：￥220',
  ],
  [
    'preview2',
    ['脚垫底层 | 纹理菱格 | 材质丝圈 | 颜色黑 | 价格￥120.10'],
    ['脚垫高边 | 材质丝圈 | 颜色黑 |  | '],
    ['脚垫拼块 | 材质丝圈 | 颜色黑 |  | '],
    '清单总价：￥价格未定',
  ],
] as const)(
  'the list variant "%s" shows the parts of floor mats with its own labels and prices',
  (variant, first, second, third, total) => {
    expect(textsOf(KitType.floor, variant, { list_arr: mats })).toEqual({
      rows: [...first, ...second, ...third],
      total,
    })
  },
)

test('an interior part without a material has no material cell, and its color stays in the color column', () => {
  const bottom = { attr_name3: 'dc', attr_title3: '底层', attr_title7: '菱格', attr_title5: '黑' }
  const list_arr = [{ named: 'jd', title: '脚垫', child: [part('mc', '面层'), bottom] }]
  // The first group is only the heading with the plan's title and has no rows.
  const [, mats] = interiorGroups({ content_interior: { list_arr } })
  const labels = mats!.rows.map((row) => row.map(({ label }) => label))
  expect(labels).toEqual([
    [undefined, '面层材质：', '面层颜色：'],
    [undefined, '底层纹理：', '底层颜色：'],
  ])
  expect(listRow(bottom, INTERIOR_LIST).map(({ value }) => value)).toEqual(['底层', '菱格', '黑'])
})

test('the total price has no rounding errors', () => {
  // Each price is above 0, so the total is their sum, 0.10 + 0.20 + 219.70 = 220, and not "价格未定".
  const list_arr = ['0.10', '0.20', '219.70'].map((price) => part('dc', '底层', { price }))
  expect(textsOf(KitType.floor, 'preview2', { list_arr }).total).toBe('清单总价：￥220')
})

// "0.00" is a non-empty string and therefore truthy, so the last case passes the check of the
// look's price and totals its parts, which gives 80.
test.each([
  ['stored2', KitType.seat, 'diy', undefined],
  ['stored2', KitType.floor, 'plan', undefined],
  ['stored2', KitType.trunk, 'plan', undefined],
  ['preview2', KitType.seat, 'diy', undefined],
  ['preview2', KitType.trunk, 'diy', undefined],
  // The parts have prices of their own.
  ['preview2', KitType.floor, 'diy', '清单总价：￥80'],
] as const)(
  'the list variant "%s" of line %i (%s) never shows the price "0.00"',
  (variant, type, made, total) => {
    const list_arr = [part('dc', '底层', { price: '80' })]
    const shown = textsOf(type, variant, { type: made, price: '0.00', list_arr })
    expect(shown.total).toBe(total)
    expect(shown.rows.join()).not.toContain('0.00')
  },
)

test('a package is listed by product line, without the parts that it lacks', () => {
  const list_arr = [
    { named: 'zd', title: '座椅', child: [part('zt', '主体')] },
    { named: 'jd', title: '脚垫', child: [] },
    'wxd',
  ]
  // "wxd" is a bare code and the mats have no children, so both drop out. The row that is left
  // joins the group's title and the part's name.
  const { groups } = editorList(look({ list_arr }), KitType.wholeInterior, 'stored')
  expect(groups.map(({ title, rows }) => [title, rows[0]![0]!.value])).toEqual([['座椅', '座椅主体']])
})

test.each(['normal', 'small'] as const)('rows, end of the list and scan code never overlap (%s)', (size) => {
  for (const length of [0, 1, 7, 8, 14]) {
    const list_arr = Array.from({ length }, () => part('zt', '主体'))
    const { commands, height } = layOutEditorList(
      look({ list_arr }),
      KitType.seat,
      { width: 1920, height: 1080 },
      size,
    )
    // The last rule closes the list and the last picture is the scan code, so both lookups depend
    // on the order of the commands.
    const end = commands.findLast((command) => command.kind === 'rule')!.y
    const code = commands.findLast((command) => command.kind === 'picture')!
    const isRow = (text: string) => !/清单|扫码/.test(text)
    for (const command of commands)
      if (command.kind === 'text' && isRow(command.text)) expect(command.baseline).toBeLessThan(end)
    expect(code.y).toBeGreaterThan(end + 30)
    expect(height).toBeGreaterThan(code.y + code.height)
  }
})

// An "iOS" without a version number is treated like an old one.
test.each([
  ['iOS 15.6', 'small'],
  ['iOS 16', 'small'],
  ['iOS', 'small'],
  ['iOS 17.1', 'normal'],
  ['Android 15', 'normal'],
])('%s uses the canvas size "%s"', (system, size) => expect(canvasSizeFor(system)).toBe(size))

test('the price at the end of a full row is wide enough to read on a small canvas', () => {
  const picture = { width: 1920, height: 1080 }
  const { commands } = layOutEditorList(look({ list_arr: mats }), KitType.floor, picture, 'small')
  const price = commands.find((command) => command.kind === 'text' && command.text === '￥120.10')
  expect(price).toMatchObject({ sizePx: 12 })
  // The text has seven characters; at 12 px for each, 84 px hold it without squeezing. Comparing
  // `kind` first narrows the type, so that `maxWidth` can be read.
  expect(price!.kind === 'text' && price!.maxWidth).toBeGreaterThan(12 * 7)
})
