/*
 * Checks the pure functions behind the letter catalogue: building the column, finding the letter
 * in view, scrolling the letter bar, paging a curated series and choosing the first entry.
 * Expected pixels follow from row numbers times a row height, so they change if rows are added to
 * the test data.
 */
import { expect, test } from 'vitest'
import {
  letterBarScrollTop,
  curatedPages,
  firstSelection,
  letterColumn,
  letterInView,
  vrEntries,
} from './letterColumn'
import type { CatalogueBrand, CatalogueProduct } from './types'

/**
 * `letter` stays empty because `letterColumn` takes the letter from the key of the group.
 */
const brand = (title: string) => ({ id: 1, title, named: title, letter: '', cars: [] }) as CatalogueBrand
const products = (count: number) =>
  Array.from({ length: count }, (_, id) => ({ id, title: `${id}` }) as CatalogueProduct)

test('brands keep the order of the server, and keys other than A to Z are left out', () => {
  const { entries, positions } = letterColumn([{ kind: 'vans', title: '商务车方案', letter: '#' }], {
    B: [brand('b1'), brand('b2')],
    '#': [brand('odd')],
    A: [brand('a1')],
    a: [brand('small')],
  })
  expect(entries.map((entry) => entry.title)).toEqual(['商务车方案', 'b1', 'b2', 'a1'])
  // Each item is the letter, its row in the bar and its first row in the column. A is the third
  // letter, but starts at row 3 because one van row and two brands precede it.
  expect(positions.map(({ letter, letterRow, entryRow }) => [letter, letterRow, entryRow])).toEqual([
    ['#', 0, 0],
    ['B', 1, 1],
    ['A', 2, 3],
  ])
})

test('the letter in view changes one pixel before its first brand reaches the top', () => {
  const { positions } = letterColumn([{ kind: 'vans', title: '', letter: '#' }], {
    B: [brand('b1'), brand('b2')],
    A: [brand('a1')],
  })
  const at = (scroll: number) => positions[letterInView(positions, scroll, 50)]!.letter
  // With rows of 50 px, B starts at 50 and A at 150. One pixel is added to the scroll position, so
  // 49 already gives B and 149 gives A.
  expect([0, 48, 49, 148, 149, 1000].map(at)).toEqual(['#', '#', 'B', 'B', 'A', 'A'])
})

test('the letter bar scrolls to keep the current letter visible', () => {
  const letters = Object.fromEntries(
    [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => [letter, [brand(letter)]]),
  )
  // Even an empty list of leading entries adds "#" at index 0, so index 5 is E and index 18 is R.
  const { positions } = letterColumn([], letters)
  expect(letterBarScrollTop(positions, 5, 0, 1000)).toBeUndefined()
  // A row is 50 px high here. R ends at 950, beyond the limit of 920, so the bar scrolls to 900 -
  // 870 = 30.
  expect(letterBarScrollTop(positions, 18, 0, 1000)).toBeCloseTo(30)
  // E is at 250, above the visible part that starts at 400, so the bar goes back to 250.
  expect(letterBarScrollTop(positions, 5, 400, 1000)).toBeCloseTo(250)
})

test.each([
  [9, [9]],
  [10, [9, 1]],
  [18, [9, 9]],
])('a curated series of %i cars is split into pages of %j', (count, sizes) => {
  expect(curatedPages(products(count)).map((page) => page.length)).toEqual(sizes)
})

const hot = [{ id: 7, title: '热门', list: products(2) }]
test.each([
  ['the first brand, not the vans before it', { letters: { A: [brand('a')] }, is_mpv_plan: 1 }, 1],
  ['a hot series', { letters: { A: [brand('a')] }, is_mpv_plan: 1, push_hot_series: hot }, 0],
  ['the vans if there is nothing else', { letters: {}, is_mpv_plan: 1 }, 0],
])('the catalogue starts with %s', (_, catalogue, index) => {
  // 99 differs from the id of the hot series, so that series gets no pages.
  const { entries } = letterColumn(vrEntries(catalogue, 99), catalogue.letters)
  expect(firstSelection(entries)).toBe(index)
})
