/*
 * Taps through the mat designer at random and checks that its picture, list and price describe the
 * same choices. A fake server derives ids, names and prices from what was asked, so an outdated
 * answer can show up in a file name or in the total. Each start builds a harness with its own
 * designer, the table of taps drives it, and the invariants rebuild the expected layers and price
 * from the applied choices.
 */
import { expect, test, vi } from 'vitest'

// Vitest moves this call above the imports, so the designer gets the fake pictures from the start.
vi.mock('@/features/editor2d/pictures', () => import('../../../../tests/fakeImages'))

import { selectedItem } from '@/editor/cascade'
import { NO_LAYER } from '@/features/editor2d/schemeLayers'
import { type RandomResponses, runFuzzTest } from '../../../../tests/fuzz'
import { oneOf, createTapCheck, createEditor2dHarness } from '../../../../tests/editor2dHarness'
import { designerList } from './list'
import { type Designer, type DesignerLevels, useDesigner } from './useDesigner'

const option = (id: number, price = 0) => ({ id, named: `n${id}`, title: `${id}`, cover_path: '', price })
const car = (id: number) => ({
  ...option(id),
  carType: { named: 'suv' },
  interior: [1, 2].map((n) => ({
    id: id * 10 + n,
    title: '',
    cover_path: '',
    view: [{ image_path: `floor${id}${n}.jpg` }],
  })),
})
const area = (id: number, named: string) => ({
  id,
  named,
  title: named,
  mat_series: [1, 2].map((n) => ({ id: id * 10 + n, title: `${n}` })),
})
/**
 * Adds up ids instead of money, so the total shows which parts were priced: area 234 with material
 * 21 and texture 31 costs 286. The invariants use the same function, and an empty list gives 0,
 * the total of a bare floor.
 */
const priceOf = (attrs: string) =>
  (JSON.parse(attrs) as Record<string, number>[]).reduce(
    (sum, part) => sum + part.attr_id3! + part.attr_id4! + part.attr_id7!,
    0,
  )

const open = (hasOpenArea: boolean) => async (chance: RandomResponses) => {
  const harness = createEditor2dHarness(
    {
      getMatData: () => [car(1), car(2)],
      getMatParts: () => ({ list: [area(234, 'dc'), area(233, 'mc')] }),
      // Each list depends on all choices above it.
      getMatAttrs({ mat_series_id, pattern, material, texture, is_color_series }) {
        // The number of chosen levels gives the tens of the new ids, the deepest choice their
        // start. After pattern 11 the list is 21 and 22, after pattern 12 it is 22 and 23, so an
        // earlier choice may or may not exist in the next list.
        const of = [mat_series_id, pattern, material, texture].filter(Boolean).length
        const colors = (family: number) => [option(family * 10 + 1), option(family * 10 + 2)]
        const first = Number(texture ?? material ?? pattern ?? mat_series_id) % 3 ? 1 : 2
        const items = [option(of * 10 + first, 100), option(of * 10 + first + 1, 200)]
        return { data: is_color_series ? items.map((item) => ({ ...item, data: colors(item.id) })) : items }
      },
      priceType: ({ attrs }) => ({ price: { price: priceOf(String(attrs)) } }),
    },
    chance,
  )
  const { ask, ui, downloadImage, toasts, tap } = harness
  const editor = useDesigner({
    ask,
    ui,
    hasFamilies: true,
    downloadImage,
    onRefused: (message) => void toasts.push(message),
  })
  await tap(editor.start)
  const menus = { cars: () => {}, dc: () => editor.openArea(0), mc: () => editor.openArea(1) }
  if (hasOpenArea) await tap(menus.dc)
  // Only the file name is compared, without the folders before it.
  const names = () => editor.layers.map(({ src }) => src.split('/').at(-1)!)
  const look = () => [names(), designerList(editor.parts, editor.total)]
  return {
    ...harness,
    editor,
    names,
    tapCheck: createTapCheck({ ...harness, menus, menu: hasOpenArea ? 'dc' : 'cars', look }),
    look,
  }
}
type Harness = Awaited<ReturnType<ReturnType<typeof open>>>

const choose = (at: 'dc' | 'mc', level: keyof DesignerLevels) =>
  oneOf<'cars' | 'dc' | 'mc', Designer, unknown>(at, ({ part, set, setColor }) => ({
    things: part?.path[level]?.items ?? [],
    tap: (to) => (level === 'color' ? setColor(to) : set(level, to)),
    // Nothing counts as applied until the part has a layer, since designerList skips a part
    // without one.
    applied: () => part?.layer && selectedItem<unknown>(part.applied[level]),
  }))
const LEVELS = ['series', 'material', 'texture', 'family', 'color'] as const

test('after random taps, the picture, list and price of a designed mat belong together', () =>
  runFuzzTest<Harness>({
    starts: { 'no area': open(false), 'open area': open(true) },
    leave: ({ ui }) => ui.dispose(),
    taps: {
      car: oneOf('cars', (designer: Designer) => ({
        things: designer.cars,
        tap: designer.setCar,
        applied: () => designer.car,
      })),
      originalColor: oneOf('cars', (designer: Designer) => ({
        things: designer.car!.interior,
        tap: designer.setOriginalColor,
        applied: () => designer.originalColor,
      })),
      ...Object.fromEntries(
        (['dc', 'mc'] as const).flatMap((at) => LEVELS.map((level) => [`${at} ${level}`, choose(at, level)])),
      ),
    },
    look: ({ look }) => look(),
    invariants({ editor, names, tapCheck }) {
      tapCheck.check()
      const { parts, car, originalColor, total } = editor
      // NO_LAYER passes this filter: such a part has no picture, but it still counts for the list
      // and the price.
      const dressed = parts.filter(({ layer }) => layer)
      expect(names()[0]).toBe(originalColor!.view![0]!.image_path)
      expect(names().slice(1)).toEqual(
        dressed.flatMap(({ area, applied, layer }) =>
          layer === NO_LAYER
            ? []
            : `jd-suv-${car!.named}-tyfa-zj-${area.named}-${(['pattern', 'material', 'texture', 'color'] as const).map((level) => selectedItem<{ named: string }>(applied[level])!.named).join('-')}.png`,
        ),
      )
      const attrs = dressed.map(({ area, applied }) => ({
        attr_id3: area.id,
        attr_id4: selectedItem(applied.material)!.id,
        attr_id7: selectedItem(applied.texture)!.id,
      }))
      expect(total).toBe(priceOf(JSON.stringify(attrs)))
      expect(designerList(parts, total).groups[0]!.rows).toHaveLength(dressed.length)
    },
  }))
