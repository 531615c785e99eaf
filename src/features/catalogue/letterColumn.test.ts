import { expect, test } from 'vitest'
import {
  barFollows,
  curatedPages,
  firstSelection,
  letterColumn,
  letterInView,
  vrEntries,
} from './letterColumn'
import type { CatalogueBrand, CatalogueProduct } from './types'

const brand = (title: string) => ({ id: 1, title, named: title, letter: '', cars: [] }) as CatalogueBrand
const products = (count: number) =>
  Array.from({ length: count }, (_, id) => ({ id, title: `${id}` }) as CatalogueProduct)

test('brands keep the order of the server and odd letters are left out', () => {
  const { entries, places } = letterColumn([{ kind: 'vans', title: '商务车方案', letter: '#' }], {
    B: [brand('b1'), brand('b2')],
    '#': [brand('odd')],
    A: [brand('a1')],
    a: [brand('small')],
  })
  expect(entries.map((entry) => entry.title)).toEqual(['商务车方案', 'b1', 'b2', 'a1'])
  expect(places.map(({ letter, letterRow, entryRow }) => [letter, letterRow, entryRow])).toEqual([
    ['#', 0, 0],
    ['B', 1, 1],
    ['A', 2, 3],
  ])
})

test('the letter in view changes one pixel before its first brand reaches the top', () => {
  const { places } = letterColumn([{ kind: 'vans', title: '', letter: '#' }], {
    B: [brand('b1'), brand('b2')],
    A: [brand('a1')],
  })
  const at = (scroll: number) => places[letterInView(places, scroll, 50)]!.letter
  expect([0, 48, 49, 148, 149, 1000].map(at)).toEqual(['#', '#', 'B', 'B', 'A', 'A'])
})

test('the letter bar follows the current letter', () => {
  const letters = Object.fromEntries(
    [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => [letter, [brand(letter)]]),
  )
  const { places } = letterColumn([], letters)
  expect(barFollows(places, 5, 0, 1000)).toBeUndefined()
  expect(barFollows(places, 18, 0, 1000)).toBeCloseTo(30)
  expect(barFollows(places, 5, 400, 1000)).toBeCloseTo(250)
})

test.each([
  [9, [9]],
  [10, [9, 1]],
  [18, [9, 9]],
])('a curated series of %i cars has pages of %j', (count, sizes) => {
  expect(curatedPages(products(count)).map((page) => page.length)).toEqual(sizes)
})

const hot = [{ id: 7, title: '热门', list: products(2) }]
test.each([
  ['the first brand, past the vans', { letters: { A: [brand('a')] }, is_mpv_plan: 1 }, 1],
  ['a hot series', { letters: { A: [brand('a')] }, is_mpv_plan: 1, push_hot_series: hot }, 0],
  ['the vans where there is nothing else', { letters: {}, is_mpv_plan: 1 }, 0],
])('the catalogue opens on %s', (_, catalogue, index) => {
  const { entries } = letterColumn(vrEntries(catalogue, 99), catalogue.letters)
  expect(firstSelection(entries)).toBe(index)
})
