/*
 * Builds a whole-interior editor on top of the general 2D editor harness, with fixed answers in
 * place of the shop. The same small tables of zones, parts and colors feed the plan, scheme, zone
 * and attribute answers, so ids and names agree between requests. `createPackageHarness` passes
 * the harness's request, download and message functions to `usePackageEditor` and returns both
 * together. Tests call `start` to reach the plans, and then read the result through `names` and
 * `share`.
 */
import { vi } from 'vitest'
import type { HueGroupItem } from '@/features/interior/types'
import { wholeInteriors } from '@/features/wholeInterior/editorContext'
import { buildPackageShare } from '@/features/wholeInterior/shareContent'
import { packageApi } from '@/features/wholeInterior/packageApi'
import { usePackageEditor } from '@/features/wholeInterior/usePackageEditor'
import type { ImageLayer } from '@/features/editor2d/pictures'
import type { UserInfo } from '@/net/types'
import type { RandomResponses } from './fuzz'
import { createEditor2dHarness } from './editor2dHarness'

/**
 * Picture names depend on the interior's position and not on the car: both cars have `car0` for 黑
 * and `car1` for 米.
 */
const cars = [7, 8].map((id) => ({
  id,
  named: `car-qp-${id}`,
  title: `车${id}`,
  interior: ['黑', '米'].map((title, i) => ({
    title,
    view: [{ image_path: `car${i}`, image_seat_path: `carSeats${i}`, image_cover_path: `cover${i}` }],
  })),
}))
/**
 * The position of a name gives its id: `ybt` at index 3 has id 4, in the parts of a scheme as well
 * as in `type_id` of an item.
 */
const LINES = ['zd', 'jd', 'bt', 'ybt', 'mb']
const plan = (id: number) => ({ id, named: `p${id}`, title: `方案${id}`, price: 100, is_hue: 1, is_diy: 1 })
/** The second scheme has the second color in every zone. */
export const scheme = (id: number, more = {}) => ({
  id,
  title: `配色${id}`,
  hue: [1, 2, 3, 9, 12].map((type) => ({ hue_type_id: type, hue_id: type * 10 + Number(id === 2) })),
  part: LINES.map((named, i) => ({ id: i + 1, named, title: named })),
  productColor: [
    {
      productColorImage: [
        { image_path: `in${id}`, image_surface_path: `top${id}`, image_seat_path: `seats${id}` },
        { image_path: `trunk${id}` },
      ],
    },
  ],
  ...more,
})

/**
 * `named` of the second color becomes part of picture names: zone 1 has `zone1` and `zone1红`. Zone
 * 9 has `zone9` for both colors and differs in its second picture, `mat0` or `mat1`.
 */
const COLORS = [
  { id: 1, named: '黑 1', title: '黑' },
  { id: 2, named: '红', title: '红' },
]
/** Creates an item of a zone. Seats exist in both rows. */
const item = (line: string, part: string, view = 'qp') => ({
  type_named: line,
  type_id: LINES.indexOf(line) + 1,
  attr_id2: view === 'qp' ? 1 : 2,
  attr_name2: view,
  attr_id3: line === 'ybt' || line === 'mb' ? 50 : part.charCodeAt(0),
  attr_name3: part,
  attr_title3: part,
  attr_id4: 4,
  attr_name4: 'pi',
})
/**
 * The keys are zone ids. Zone 1 has the same part in both rows, with the `hp` entry first, and
 * zone 2 has one part in two lines.
 */
const ITEMS: Record<number, ReturnType<typeof item>[]> = {
  1: [item('zd', 'a', 'hp'), item('zd', 'a')],
  2: [item('ybt', 'sb'), item('mb', 'sb')],
  3: [item('bt', 'b')],
  9: [item('jd', 'dc'), item('jd', 'mc')],
}
const all = Object.values(ITEMS).flat()
/** All colors of the mats have the same picture of the interior, but different ones of the boot. */
export const zone = (type: number) => ({
  hue_type_id: type,
  title: `区${type}`,
  data: COLORS.map(({ named }, n) => ({
    hue_id: type * 10 + n,
    title: `色${type}${n}`,
    hueGroup: ITEMS[type]!.map((entry) => ({ ...entry, attr_name5: named })) as HueGroupItem[],
    productHueImage: [
      { image_path: `zone${type}${n && type !== 9 ? named : ''}` },
      ...(type === 9 ? [{ image_path: `mat${n}` }] : []),
    ],
  })),
})
/**
 * The set removes repeated ids. The items give 97, 97, 50, 50, 98, 100 and 109, which leaves five
 * parts.
 */
export const parts = [...new Set(all.map(({ attr_id3 }) => attr_id3))].map((id) => ({ id }))

const ATTRS: Record<number, (line: number) => object> = {
  3: (line) => ({
    data: all
      .filter(({ type_id, attr_name2 }) => type_id === line && attr_name2 === 'qp')
      .map(({ attr_name3 }) => ({ named: attr_name3, next_attr_type_id: 4 })),
  }),
  // `pi` gets id 4 here, the same as `attr_id4` of the items.
  4: () => ({
    attr_type_title: '材质',
    data: ['rong', 'pi'].map((named, i) => ({ id: i + 3, named, title: named })),
  }),
  // The ids continue across the two groups: 1 and 2 are the colors of the zones, 3 and 4 exist
  // only here.
  5: () => ({
    data: [
      { title: '深', data: COLORS },
      { title: '浅', data: ['白', '灰'].map((named, i) => ({ id: i + 3, named, title: named })) },
    ],
  }),
}

/**
 * `category` replaces id and title of the category that has plans. `chance` is handed to the 2D
 * harness unchanged.
 */
interface Options {
  category?: { id: number; title: string }
  chance?: RandomResponses
}

/** Creates a whole-interior editor. The fake shop has two cars and a category with two plans. */
export function createPackageHarness({ category = { id: 1, title: '整车' }, chance }: Options = {}) {
  const harness = createEditor2dHarness(
    {
      getShopData: () => cars,
      // The category without plans comes first, so taking the first entry blindly gives no plan.
      getShopPlans: () => [
        { id: 5, title: '空', plans: [] },
        { ...category, plans: [plan(1), plan(2)] },
      ],
      // The third scheme has no pictures, because the empty `productColor` is spread over the
      // default one.
      getShopColors: () => [scheme(1), scheme(2), scheme(3, { productColor: [] })],
      // The zones don't arrive in the order of their ids. The schemes also name a zone 12 that
      // isn't in this answer.
      getPlanHue: () => [zone(3), zone(1), zone(9), zone(2)],
      getVrPartsAndOthers: () => ({ parts, views: [{ view: { id: 1 } }] }),
      // Only the types 3, 4 and 5 have an answer. Another type makes the lookup fail with an
      // exception.
      getShopAttrs: ({ need_attr_type, type_id }) => ATTRS[Number(need_attr_type)]!(Number(type_id)),
    },
    chance,
  )
  const { ask, ui, downloadImage, toasts, tap } = harness
  const onLookChange = vi.fn()
  const onShape = vi.fn()
  const editor = usePackageEditor({
    generation: 1,
    product: wholeInteriors,
    api: packageApi(ask),
    ask,
    ui,
    downloadImage,
    // Refusals land in the same list as the other messages, so a test finds both in `toasts`.
    onRefused: (word) => void toasts.push(word),
    onOriginalColor: () => {},
    onShape,
    onLookChange,
    preparePlanList: async () => () => {},
  })
  return {
    ...harness,
    editor,
    onLookChange,
    onShape,
    /** Returns the share content of the current look with file names in place of addresses, or the message that says why there is none. */
    share(inventory?: string) {
      // A look that can't be shared gives its text at once, so callers get either a string or a
      // record.
      const current = editor.look()
      if (!current.ok) return current.text
      const record = buildPackageShare(current.look, {} as UserInfo, inventory)
      // The pattern runs to the last slash but can't cross a quotation mark, so each address
      // shrinks to its file name and the JSON stays valid.
      return JSON.parse(JSON.stringify(record).replace(/https?:[^"]*\//g, ''))
    },
    // The default is evaluated at every call, so `names()` describes the stack of that moment, in
    // the order of its layers.
    names: (layers: ImageLayer[] = editor.stack) =>
      layers.map(({ src }) => src.replace(/.*\//, '')).join(' '),
    // The car step has to be finished before the plans are entered, so both taps are awaited in
    // turn.
    async start() {
      await tap(editor.car.start)
      await tap(editor.enterPlans)
    },
  }
}
