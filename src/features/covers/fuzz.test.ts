/*
 * Taps at random through the seat and wheel editors and checks that what they show stays
 * consistent. `open` brings an editor to one of two menus and adds readers for the drawn file
 * names and the share record. `runFuzzTest` receives these starts, the possible taps and the
 * invariants, which rebuild the expected picture from the share record and compare it with the
 * editor's layers.
 */
import { expect, test, vi } from 'vitest'

vi.mock('@/features/editor2d/pictures', () => import('../../../tests/fakeImages'))

import { NO_LAYER } from '@/features/editor2d/schemeLayers'
import type { SchemeChoice } from '@/features/editor2d/types'
import { type RandomResponses, runFuzzTest } from '../../../tests/fuzz'
import { createCoverHarness, plan, scheme } from '../../../tests/coverHarness'
import { oneOf, planTaps, createTapCheck } from '../../../tests/editor2dHarness'
import { type ProductName, products } from './products'

/**
 * Plans are numbered across categories: index 0 gets 1 and 2, index 1 gets 3 and 4, so no two
 * plans share a number.
 */
const categories = ['皮', '绒'].map((title, i) => ({ title, plans: [plan(2 * i + 1), plan(2 * i + 2)] }))

const open = (of: ProductName, menu: 'plans' | 'parts') => async (chance: RandomResponses) => {
  const harness = createCoverHarness(of, { categories, chance })
  const { answers, editor, share } = harness
  // Titles carry both ids, so plan 3 of product 1 gives 甲13 and 乙13. A layer left over from
  // another plan is then noticed.
  answers.getSeatColors = answers.getSteeringWheelColors = ({ product_id, plan_id }) =>
    ['甲', '乙'].map((title) => scheme(`${title}${product_id}${plan_id}`))
  await harness.tap(editor.car.start)
  await harness.tap(editor.plans.open)
  const menus = { cars: () => {}, plans: editor.plans.open, parts: editor.parts.enter }
  await harness.tap<unknown>(menus[menu])
  const names = () => editor.layers.map(({ src }) => src.split('/').at(-1)!)
  const look = () => [names(), share()]
  return { ...harness, names, look, tapCheck: createTapCheck({ ...harness, menus, menu, look }) }
}
type Harness = Awaited<ReturnType<ReturnType<typeof open>>>

test.each(['seat', 'wheel'] as const)(
  'after random taps, the marked entry, picture, name and list of a %s cover belong to the same look',
  (of) =>
    runFuzzTest<Harness>({
      starts: { plans: open(of, 'plans'), parts: open(of, 'parts') },
      leave: ({ ui }) => ui.dispose(),
      taps: {
        ...planTaps,
        part: oneOf('parts', ({ parts }) => ({
          things: parts.list ?? [],
          tap: parts.setPart,
          applied: () => parts.current,
        })),
        color: oneOf('parts', ({ parts }) => {
          const part = parts.current
          return {
            things: part?.colors ?? [],
            tap: parts.setColor,
            // While no color is marked the index is -1, which gives undefined here.
            applied: () => part!.colors[part!.color],
          }
        }),
      },
      look: ({ look }) => look(),
      invariants({ editor: { car, plans, parts }, names, tapCheck, share }) {
        tapCheck.check()
        const { hasRows } = products[of]
        const originalColor = `${car.shape!.id}${car.originalColorIndex}`
        const photos = [`car${originalColor}.jpg`, ...(hasRows ? [`seats${originalColor}.png`] : [])]
        const record = share()
        // A string is a message in place of a record: there is no look to share, so only the car's
        // own photos may be drawn and no plan marked.
        if (typeof record === 'string') {
          expect([names(), plans.markedPlan]).toEqual([photos, -1])
          return
        }
        expect(record.plan_title).toBe(`${plans.category!.title} ${plans.plan!.title}`)
        const [back, front] = [record.back_img, record.front_img].map((pictures) =>
          [pictures ?? []].flat().filter((picture) => picture && picture !== NO_LAYER),
        )
        // Layers from bottom to top: car photo, back pictures, seat photo, front pictures. A wheel
        // has no second photo, so its two groups follow each other directly.
        const drawn = [photos[0], ...back!, ...photos.slice(1), ...front!]
        expect(names()).toEqual(drawn.map((picture) => String(picture).split('/').at(-1)))
        if (!parts.list) expect(back).toEqual([expect.stringContaining(plans.scheme!.title)])
        // The list contains the colors that the picture shows.
        parts.list?.forEach(({ layer }, index) => {
          const { attr_name3, attr_id5 } = record.list_arr[index] as SchemeChoice
          // For part zt in color 2 the address must end in -zt-c2.png or -zt-pi-c2.png.
          if (layer !== NO_LAYER) expect(layer).toMatch(new RegExp(`-${attr_name3}-(pi-)?c${attr_id5}.png$`))
        })
      },
    }),
)
