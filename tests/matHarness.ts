/*
 * Builds a floor mat editor on a fake shop for tests without a server. The handlers given to the
 * 2D harness answer the editor's requests with small fixed data, and the ask function it returns
 * connects them to the API and the editor. Ids, titles and image paths are derived from the
 * requested car and plan, so a test can tell from a result which request it belongs to. The
 * returned object adds the editor, its callbacks and a few shortcuts to the harness.
 */
import { vi } from 'vitest'
import type { UserInfo } from '@/net/types'
import { type EditionName, matEditions, floorMats, type MatKind } from '@/features/mats/editions'
import { buildFloorShare, type MatPrice } from '@/features/mats/shareContent'
import { floorApi } from '@/features/mats/matApi'
import type { MatCar, MatOption, MatPlan, MatScheme, MatTab } from '@/features/mats/types'
import { useFloorEditor } from '@/features/mats/useFloorEditor'
import type { RandomResponses } from './fuzz'
import { createEditor2dHarness } from './editor2dHarness'

export const car: MatCar = {
  id: 7,
  named: 'che',
  title: '车',
  cover_path: '',
  carType: { named: 'suv' },
  interior: [1, 2].map((id) => ({
    id,
    title: `内饰${id}`,
    cover_path: '',
    view: [{ image_path: `floor${id}.jpg`, image_seat_path: `seats${id}.png` }],
  })),
}
/**
 * Prices follow from the id: plan 2 costs 200, and 120 wholesale.
 */
export const plan = (id: number): MatPlan => ({
  id,
  named: `p${id}`,
  title: `方案${id}`,
  price: id * 100,
  wholesale_price: id * 60,
  cover_path: '',
})

const option = (id: number, named: string, price?: number): MatOption => ({
  id,
  named,
  title: named,
  cover_path: '',
  price,
})
/** Materials, colors, patterns and textures by attribute level. */
const OPTIONS: Record<number, MatOption[]> = {
  4: [option(14, 'rong', 380), option(15, 'pi', 980)],
  5: [option(501, 'hei'), option(502, '米 色')],
  6: [option(210, 'mrys'), option(261, 'jiaogen', 120)],
  7: [option(242, 'li', 780), option(241, 'ling', 880)],
}
/**
 * The order of these entries is also the order of the parts in a scheme and in the answer to
 * getFootPlanParts.
 */
const PARTS = { dc: 234, mc: 233, pk: 209, gb: 232 }
type Part = keyof typeof PARTS

type Named = Pick<MatCar, 'id' | 'named'>

/**
 * Describes one part of a scheme as the server would. The image path repeats the choices: for the
 * default car, part dc of plan 1 in hei ends in jd-suv-che-p1-zj-dc-mrys-pi-ling-hei.png.
 */
function choiceOf(part: Part, of: number, color: MatOption, { id, named }: Named) {
  const pattern = part === 'pk' ? 'jiaogen' : 'mrys'
  const texture = part === 'dc' ? 'ling' : 'ycw'
  return {
    attr_id2: 116,
    attr_name2: 'zj',
    attr_id3: PARTS[part],
    attr_name3: part,
    attr_id4: 15,
    attr_name4: 'pi',
    attr_id5: color.id,
    attr_name5: color.named,
    attr_id6: part === 'pk' ? 261 : 210,
    attr_name6: pattern,
    attr_id7: part === 'dc' ? 241 : 231,
    attr_name7: texture,
    image_path: `uploads/images/product/${id}/jd-suv-${named}-p${of}-zj-${part}-${pattern}-pi-${texture}-${color.named}.png`,
  }
}
/** The first scheme of each plan is beige, the second one black. */
export const scheme = (of: number, index = 0, on: Named = car): MatScheme => {
  // The second scheme of plan 2 has the title 乙2 and the id 21. Ids stay unique as long as index
  // is below 10.
  const title = `${index ? '乙' : '甲'}${of}`
  return {
    id: of * 10 + index,
    title,
    cover_path: '',
    colorGroup: (Object.keys(PARTS) as Part[]).map((part) => choiceOf(part, of, OPTIONS[5]![1 - index]!, on)),
    productColor: [
      {
        product_id: on.id,
        productColorImage: [
          { image_path: `${on.id}/${title}-base.png`, image_seat_path: `${on.id}/${title}-top.png` },
        ],
      },
    ],
  }
}

interface Options {
  cars?: MatCar[]
  tabs?: MatTab[]
  /** Id of the plan to open first, as after scanning its code. */
  first?: string
  /** Loads the shop's prices when a part is opened again. */
  prepareOptionList?: () => Promise<() => void>
  kind?: MatKind
  chance?: RandomResponses
}

/** Creates a floor mat editor. By default the fake shop has one car, one series and two plans. */
export function createMatHarness(
  of: EditionName = 'foot',
  {
    cars = [car],
    tabs,
    first,
    kind = '360jd',
    chance,
    prepareOptionList = async () => () => {},
  }: Options = {},
) {
  // Handlers are named after the endpoints they answer. They run at each request, so they see the
  // parameters the editor really sent.
  const harness = createEditor2dHarness(
    {
      getFootData: () => cars,
      getFootPlans: () => tabs ?? [{ title: '360', child: [{ title: '皮', plans: [plan(1), plan(2)] }] }],
      // Ids may arrive as text or numbers and are converted first. The schemes are made for the
      // requested car, so with several cars the image paths differ.
      getFootColors: ({ plan_id, product_id, product_named }) => {
        const on = { id: Number(product_id), named: String(product_named) }
        return [0, 1].map((index) => scheme(Number(plan_id), index, on))
      },
      getFootPlanParts: () =>
        Object.entries(PARTS).map(([named, attr_id]) => ({ attr_id, named, title: named })),
      getFootAttrs: ({ need_attr_type }) => ({
        data: OPTIONS[Number(need_attr_type)],
        attr_type_id: Number(need_attr_type),
        attr_type_title: '',
      }),
      showBlock: () => 1,
      showHighSide: () => 1,
      // The price depends on the number of attributes in the JSON list: four of them cost 400.
      priceType: ({ attrs }) => ({ price: { price: JSON.parse(String(attrs)).length * 100 } }),
    },
    chance,
  )
  const { ask, ui, downloadImage, toasts, tap } = harness
  const onOriginalColor = vi.fn()
  const onLookChange = vi.fn()
  const edition = matEditions[of]
  // Only option 241 has a shop price at first. The map is returned and read at each lookup, so a
  // test can change prices after the editor is created.
  const shopPrices = new Map([[241, { price: '999', id: 33 }]])
  const editor = useFloorEditor({
    edition,
    generation: edition.generation,
    product: floorMats,
    ask,
    api: floorApi(ask, { edition, kind, firmId: () => 7, firstPlan: first }),
    ui,
    downloadImage,
    // Refusals end up in the harness's list of toasts, where a test can read them.
    onRefused: (word) => void toasts.push(word),
    onOriginalColor,
    onLookChange,
    preparePlanList: async () => () => {},
    // Looks for the category whose first plan has the given id, so first must name a plan at the
    // head of its category. With the default tabs, 1 gives category 0 and plan 0.
    initialPlan: (categories) =>
      first
        ? { category: categories.findIndex(({ plans }) => String(plans?.[0]?.id) === first), plan: 0 }
        : undefined,
    prepareOptionList,
    shopPriceOf: (_look, _part, option) => shopPrices.get(option),
  })
  return {
    ...harness,
    editor,
    onOriginalColor,
    onLookChange,
    shopPrices,
    /** Returns the share content of the current look, or the message that says why there is none. */
    share(price: MatPrice = {}) {
      const current = editor.look()
      return current.ok ? buildFloorShare(current.look, { id: 1 } as UserInfo, price) : current.text
    },
    // Goes from the car to the plans and on to the parts, waiting for each tap before the next.
    async dress() {
      await tap(editor.car.start)
      await tap(editor.plans.open)
      await tap(editor.parts.enter)
    },
    // Needs the list of parts, so the parts must have been entered before, for example with dress.
    // An unknown name gives -1.
    partAt: (named: string) => editor.parts.list!.findIndex((part) => part.named === named),
  }
}
