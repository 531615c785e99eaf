/*
 * Feeds listRows four parts in mixed order and checks the order of the groups, the position of
 * each row and the end.
 */
import { expect, test } from 'vitest'
import { listRows } from './lookPictures'

test('a list shows mats before seats and leaves no space for missing groups', () => {
  const part = (type_named: string, attr_title3: string) => ({ type_named, attr_title3, attr_title4: '皮' })
  const { groups, end } = listRows(
    [part('zd', '前排'), part('jd', '底层'), part('zd', '后排'), part('mb', '门')],
    1000,
  )
  expect(
    groups.map(({ title, y, rows }) => [title, y, rows.map((row) => [row.part.attr_title3, row.y])]),
  ).toEqual([
    ['脚垫', 1040, [['底层', 1040]]],
    [
      '坐垫',
      1200,
      [
        ['前排', 1200],
        ['后排', 1320],
      ],
    ],
  ])
  // 1000 + 40 + 120 ends the mats at 1160, and 40 + 2 × 120 more ends the seats at 1440.
  expect(end).toBe(1440)
})
