/*
 * Runs the real cover editor against fake shop answers, so that tests can tap through it without a
 * server. Small builders make shapes, plans and schemes, which are handed as endpoint answers to
 * the shared 2D harness. Its ask function is then wrapped by coverApis for the requested product
 * and given to useCoverEditor. Both products get the same data, and refusals land in the harness's
 * toast list next to the other messages.
 */
import { vi } from 'vitest'
import { type ProductName, products } from '@/features/covers/products'
import { buildCoverShare } from '@/features/covers/shareContent'
import { coverApis } from '@/features/covers/coverApi'
import { useCoverEditor } from '@/features/covers/useCoverEditor'
import type { Category, Scheme, SchemeChoice, Shape } from '@/features/editor2d/types'
import type { UserInfo } from '@/net/types'
import type { RandomResponses } from './fuzz'
import { createEditor2dHarness } from './editor2dHarness'

/**
 * Both interiors carry the shape's own id as product_id, and picture names join the id and the
 * index: the second interior of shape 2 has car21.jpg and seats21.png.
 */
const shape = (id: number): Shape => ({
  id,
  named: `s${id}`,
  title: `版型${id}`,
  cover_path: '',
  interior: ['黑', '米'].map((title, i) => ({
    title,
    cover_path: '',
    product_id: id,
    view: [{ image_path: `car${id}${i}.jpg`, image_seat_path: `seats${id}${i}.png` }],
  })),
})
export const plan = (id: number) => ({
  id,
  named: `p${id}`,
  title: `方案${id}`,
  price: 100 + id,
  cover_path: '',
})
const choice = (part: string, view: string) =>
  ({
    attr_name2: view,
    attr_name3: part,
    attr_name4: 'pi',
    attr_id5: 1,
    image_path: `${view}-${part}-c1.png`,
  }) as SchemeChoice
/**
 * Has eight choices, a qp and then an hp picture for each of four parts. Fields in more replace
 * whole defaults and aren't merged, so colorGroup: [] leaves no choices at all.
 */
export const scheme = (title: string, more: Partial<Scheme> = {}): Scheme => ({
  title,
  cover_path: '',
  colorGroup: ['am', 'bm', 'zt', 'zk'].flatMap((part) => [choice(part, 'qp'), choice(part, 'hp')]),
  productColor: [
    { productColorImage: [{ image_path: `${title}-back.png`, image_seat_path: `${title}-front.png` }] },
  ],
  ...more,
})

interface Options {
  categories?: Category[]
  chance?: RandomResponses
}

/** Creates an editor for seat covers or steering-wheel covers. The fake shop has two shapes, one category and two plans. */
export function createCoverHarness(of: ProductName, { categories, chance }: Options = {}) {
  // An empty list passed by a test stays empty, because ?? falls back only on null or undefined.
  const offered = categories ?? [{ title: '皮', plans: [plan(1), plan(2)] }]
  const shapes = () => [1, 2].map(shape)
  const schemes = () => ['甲', '乙'].map((title) => scheme(title))
  const colors = () => ({
    data: [1, 2].map((id) => ({ id, named: `c${id}`, title: `色${id}`, cover_path: '' })),
  })
  const harness = createEditor2dHarness(
    {
      getSeatData: shapes,
      getSeatPlans: () => offered,
      getSeatColors: schemes,
      getSeatAttrs: colors,
      getSteeringWheel: shapes,
      // This endpoint names the list of a category plan, where getSeatPlans has plans. The content
      // is the same.
      getSteeringWheelPlans2: () => offered.map(({ title, plans }) => ({ title, plan: plans })),
      getSteeringWheelColors: schemes,
      getSteeringWheelAttrs: colors,
    },
    chance,
  )
  const { ask, ui, downloadImage, toasts } = harness
  const onRefused = vi.fn((word: string) => void toasts.push(word))
  const onLookChange = vi.fn()
  const editor = useCoverEditor({
    product: products[of],
    generation: 1,
    api: coverApis(ask)[of],
    ui,
    downloadImage,
    onRefused,
    onOriginalColor: () => {},
    onLookChange,
    preparePlanList: async () => () => {},
  })
  return {
    ...harness,
    editor,
    onRefused,
    onLookChange,
    /** Returns the share content of the current look, or the message that says why there is none. */
    share() {
      // The look is read when share is called, so call it after the taps whose result is wanted.
      const current = editor.look()
      return current.ok ? buildCoverShare(products[of], current.look, {} as UserInfo) : current.text
    },
  }
}
