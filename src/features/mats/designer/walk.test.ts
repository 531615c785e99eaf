/*
 * Takes a mat designer through chance-driven taps and compares its pictures, price and list with
 * the choices that are applied. `open` sets up the designer on canned answers, either bare or with
 * the first area already opened, and `choose` turns one level of one area into a tap. The answers
 * are computed from the ids in each request, so a picture or price left over from an earlier
 * choice can show up as a mismatch in `truths`.
 */
import { expect, test, vi } from 'vitest'

vi.mock('@/features/stills/pictures', () => import('../../../../tests/stillPictures'))

import { chosenOf } from '@/editor/choices'
import { NO_LAYER } from '@/features/stills/record'
import { type Chance, walkByChance } from '../../../../tests/chance'
import { oneOf, staff, stillDesk } from '../../../../tests/stillDesk'
import { designerList } from './list'
import { type Designer, type DesignerLevels, useDesigner } from './useDesigner'

const option = (id: number, price = 0) => ({ id, named: `n${id}`, title: `${id}`, cover_path: '', price })
/**
 * Car 1 gets interiors 11 and 12 with the photos `floor11.jpg` and `floor12.jpg`. The views name
 * no seat picture, so `truths` can expect mat pictures only after the first one.
 */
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
 * Area 234 with material 21 and texture 32 costs 234 + 21 + 32 = 287. Including the area id makes
 * equal choices in two areas differ in price.
 */
const priceOf = (attrs: string) =>
  (JSON.parse(attrs) as Record<string, number>[]).reduce(
    (sum, part) => sum + part.attr_id3! + part.attr_id4! + part.attr_id7!,
    0,
  )

const open = (isDressed: boolean) => async (chance: Chance) => {
  const desk = stillDesk(
    {
      getMatData: () => [car(1), car(2)],
      getMatParts: () => ({ list: [area(234, 'dc'), area(233, 'mc')] }),
      // What is on offer depends on all that was chosen before.
      getMatAttrs({ mat_series_id, pattern, material, texture, is_color_series }) {
        // The number of choices made so far becomes the tens digit of the ids: 1 for patterns, 2
        // for materials, 3 for textures, 4 for families.
        const of = [mat_series_id, pattern, material, texture].filter(Boolean).length
        const colours = (family: number) => [option(family * 10 + 1), option(family * 10 + 2)]
        // The last choice shifts the list. Pattern 11 offers materials 21 and 22, but pattern 12
        // is divisible by 3 and offers 22 and 23. An option can therefore move to another index or
        // vanish when something above it changes.
        const first = Number(texture ?? material ?? pattern ?? mat_series_id) % 3 ? 1 : 2
        const items = [option(of * 10 + first, 100), option(of * 10 + first + 1, 200)]
        return { data: is_color_series ? items.map((item) => ({ ...item, data: colours(item.id) })) : items }
      },
      priceType: ({ attrs }) => ({ price: { price: priceOf(String(attrs)) } }),
    },
    chance,
  )
  const { ask, ui, saved, toasts, tap } = desk
  const editor = useDesigner({ ask, ui, hasFamilies: true, saved, refused: (word) => void toasts.push(word) })
  // Cars and areas must be loaded before an area can be opened by its index.
  await tap(editor.start)
  // The indexes follow the order of the list in `getMatParts`.
  const menus = { cars: () => {}, dc: () => editor.openArea(0), mc: () => editor.openArea(1) }
  if (isDressed) await tap(menus.dc)
  const names = () => editor.layers.map(({ src }) => src.split('/').at(-1)!)
  const look = () => [names(), designerList(editor.parts, editor.total)]
  return {
    ...desk,
    editor,
    names,
    staff: staff({ ...desk, menus, menu: isDressed ? 'dc' : 'cars', look }),
    look,
  }
}
type Desk = Awaited<ReturnType<ReturnType<typeof open>>>

/**
 * The entries come from the open list, while the worn entry comes from the applied one. A part
 * without a layer has nothing worn.
 */
const choose = (at: 'dc' | 'mc', level: keyof DesignerLevels) =>
  oneOf<'cars' | 'dc' | 'mc', Designer, unknown>(at, ({ part, set, setColour }) => ({
    things: part?.path[level]?.items ?? [],
    tap: (to) => (level === 'colour' ? setColour(to) : set(level, to)),
    worn: () => part?.layer && chosenOf<unknown>(part.worn[level]),
  }))
/**
 * Combined with the two areas, these give ten taps, with keys such as `mc texture`.
 */
const LEVELS = ['series', 'material', 'texture', 'family', 'colour'] as const

test('whatever staff tap, a mat that is put together has one picture, list and price', () =>
  walkByChance<Desk>({
    starts: { bare: open(false), dressed: open(true) },
    leave: ({ ui }) => ui.end(),
    taps: {
      car: oneOf('cars', (designer: Designer) => ({
        things: designer.cars,
        tap: designer.setCar,
        worn: () => designer.car,
      })),
      stock: oneOf('cars', (designer: Designer) => ({
        things: designer.car!.interior,
        tap: designer.setStock,
        worn: () => designer.stock,
      })),
      ...Object.fromEntries(
        (['dc', 'mc'] as const).flatMap((at) => LEVELS.map((level) => [`${at} ${level}`, choose(at, level)])),
      ),
    },
    look: ({ look }) => look(),
    truths({ editor, names, staff }) {
      staff.check()
      const { parts, car, stock, total } = editor
      const dressed = parts.filter(({ layer }) => layer)
      // The floor photo has to stay the bottom layer and match the original colour, also after a
      // change of car.
      expect(names()[0]).toBe(stock!.view[0]!.image_path)
      // Pictures are expected in the order of the areas, not in the order they were opened. With
      // the first car, an example is `jd-suv-n1-tyfa-zj-dc-n11-n21-n32-n411.png`.
      expect(names().slice(1)).toEqual(
        dressed.flatMap(({ area, worn, layer }) =>
          layer === NO_LAYER
            ? []
            : `jd-suv-${car!.named}-tyfa-zj-${area.named}-${(['pattern', 'material', 'texture', 'colour'] as const).map((level) => chosenOf<{ named: string }>(worn[level])!.named).join('-')}.png`,
        ),
      )
      const attrs = dressed.map(({ area, worn }) => ({
        attr_id3: area.id,
        attr_id4: chosenOf(worn.material)!.id,
        attr_id7: chosenOf(worn.texture)!.id,
      }))
      // Parts whose picture is missing are still charged. Without any dressed part the sum starts
      // and ends at 0.
      expect(total).toBe(priceOf(JSON.stringify(attrs)))
      expect(designerList(parts, total).groups[0]!.rows).toHaveLength(dressed.length)
    },
  }))
