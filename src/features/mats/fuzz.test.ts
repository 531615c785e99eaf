/*
 * Fires random taps at the floor mat editor and checks that everything it shows and shares
 * describes one look. `open` loads a car and its plans and then enters the plans or the parts
 * menu, while `choose` supplies the taps for the levels of the current part. The invariants take
 * the shared record as the reference and compare the pictures, titles and price with it. They
 * branch on whether there is a record at all and whether separate parts are shown, because
 * different pictures are expected in each case.
 */
import { expect, test, vi } from 'vitest'

vi.mock('@/features/editor2d/pictures', () => import('../../../tests/fakeImages'))

import { selectedItem } from '@/editor/cascade'
import { NO_LAYER } from '@/features/editor2d/schemeLayers'
import { type RandomResponses, runFuzzTest } from '../../../tests/fuzz'
import { car, createMatHarness, plan } from '../../../tests/matHarness'
import { oneOf, planTaps, createTapCheck } from '../../../tests/editor2dHarness'
import type { Plan, Shape } from '@/features/editor2d/types'
import { priceParams } from './partChoices'
import type { MatChoice, MatOriginalColor } from './types'

const series = [1, 2].map((id) => ({ title: `系列${id}`, plans: [plan(id * 10), plan(id * 10 + 1)] }))
/**
 * The second car has the same original colors in reverse order, so an index carried over from the
 * first car points to a different color.
 */
const cars = [car, { ...car, id: 8, named: 'jia', interior: car.interior.toReversed() }]
/**
 * Material 14 with texture 242 adds 256. The sum depends on the request alone, so the expected
 * price can be computed again in the invariants.
 */
const priceOf = (attrs: string) =>
  (JSON.parse(attrs) as Record<string, number>[]).reduce(
    (sum, part) => sum + part.attr_id4! + part.attr_id7!,
    0,
  )

const open = (menu: 'plans' | 'parts') => async (chance: RandomResponses) => {
  const harness = createMatHarness('foot', { cars, tabs: [{ title: '360', child: series }], chance })
  // Some parts can't be combined with others.
  Object.assign(harness.answers, {
    // Answers 0 for material 14 and 1 for any other. The comparison is strict, so an id sent as
    // text would also give 1.
    showBlock: ({ material }: Record<string, unknown>) => Number(material !== 14),
    showHighSide: ({ texture }: Record<string, unknown>) => Number(texture !== 242),
    priceType: ({ attrs }: Record<string, unknown>) => ({ price: { price: priceOf(String(attrs)) } }),
  })
  const { car, plans, parts } = harness.editor
  await harness.tap(car.start)
  // Both starts need a car first and then its plans. Starting in the plans menu therefore opens it
  // twice.
  await harness.tap(plans.open)
  const menus = { cars: () => {}, plans: plans.open, parts: parts.enter }
  await harness.tap<unknown>(menus[menu])
  // The last folder is kept because it holds the product id, which the file name lacks. Decoding
  // lets names be compared with plain titles.
  const names = () =>
    harness.editor.layers.map(({ src }) => decodeURIComponent(src).split('/').slice(-2).join('/'))
  const look = () => [names(), harness.share()]
  return { ...harness, names, look, tapCheck: createTapCheck({ ...harness, menus, menu, look }) }
}
type Harness = Awaited<ReturnType<ReturnType<typeof open>>>

const choose = (level: 'option' | 'texture' | 'color') =>
  oneOf('parts', ({ parts }: Harness['editor']) => {
    const part = parts.current
    // Without a current part, or with one that isn't offered, there is nothing to tap.
    return {
      things: (part?.isOffered && part.path[level]?.items) || [],
      tap: (at) => (level === 'color' ? parts.setColor(at) : parts.setLevel(level, at)),
      applied: () => selectedItem(part!.applied[level]),
    }
  })

/**
 * This is the order of the attributes in the file name, which is not their numeric order.
 */
const LEVELS = ['attr_name3', 'attr_name6', 'attr_name4', 'attr_name7', 'attr_name5'] as const
/** File name of a listed part. */
const pictureOf = (row: MatChoice, { id, named }: Shape, plan: Plan) =>
  `${id}/jd-suv-${named}-${plan.named}-zj-${LEVELS.map((level) => row[level]).join('-')}.png`

test('after random taps, the marked entry, picture, name, list and price of a floor belong to the same look', () =>
  runFuzzTest<Harness>({
    starts: { plans: open('plans'), parts: open('parts') },
    leave: ({ ui }) => ui.dispose(),
    taps: {
      ...planTaps,
      part: oneOf('parts', ({ parts }) => {
        // Only offered parts can be tapped, so a tap's index counts these alone.
        const things = (parts.list ?? []).filter(({ isOffered }) => isOffered)
        return {
          things,
          // Converts back to an index in the full list. If the second of three parts isn't
          // offered, tap 1 means the third part and calls `setPart(2)`.
          tap: (at) => parts.setPart(parts.list!.indexOf(things[at]!)),
          applied: () => parts.current,
        }
      }),
      option: choose('option'),
      texture: choose('texture'),
      color: choose('color'),
    },
    look: ({ look }) => look(),
    invariants({ editor: { car, plans, parts }, names, failed, tapCheck, share }) {
      tapCheck.check()
      const isPhoto = (name: string) => /^(floor|seats)/.test(name)
      // A photo that stayed behind from another original color fails here.
      for (const photo of names().filter(isPhoto))
        expect(photo).toContain((car.originalColor as MatOriginalColor).id)

      const record = share()
      // A string instead of a record means that there is no look to share, so no plan may be
      // marked or titled either.
      if (typeof record === 'string') {
        expect([plans.markedPlan, plans.schemeTitle]).toEqual([-1, undefined])
        return
      }
      const [shape, plan] = [car.shape!, plans.plan!]
      expect([record.product_id, record.plan_title]).toEqual([
        shape.id,
        `${plans.category!.title} ${plan.title}`,
      ])
      const pictures = names().filter((name) => !isPhoto(name))
      // Until separate parts are shown, the pictures belong to the scheme as a whole and carry its
      // title. The checks on single parts below don't apply then.
      if (!parts.arePartsShown) {
        const own = `${shape.id}/${plans.scheme!.title}-`
        expect(record.back_img).toContain(own)
        // One of its two layers may be missing.
        expect(pictures.filter((name) => !name.startsWith(own))).toEqual([])
        return
      }
      // A row can be listed without being drawn, if its picture is missing or the part is hidden.
      const isDrawn = ({ attr_id3 }: MatChoice) =>
        parts.list!.some(
          ({ attr_id, layer, isHidden }) => attr_id === attr_id3 && layer !== NO_LAYER && !isHidden,
        )
      // A part that is no longer offered must have lost its layer.
      expect(parts.list!.filter(({ isOffered, layer }) => layer && !isOffered)).toEqual([])
      const rows = record.list_arr as MatChoice[]
      // The order counts too: pictures are stacked in the order of the shared rows.
      expect(pictures).toEqual(rows.filter(isDrawn).map((row) => pictureOf(row, shape, plan)))
      // A missing price is accepted only if some request has failed. A price that is shown must be
      // right even then.
      if (parts.price !== undefined || !failed.times)
        expect(parts.price).toBe(
          priceOf(priceParams(parts.partsWithPrices()!.flatMap(({ listEntry }) => listEntry ?? [])).attrs),
        )
    },
  }))
