/**
 * What the shop sells for each car: plans in groups and series, colour schemes, colour zones, inventory lists. The
 * offer is written once and priced for every car; ids are made of the car's id, so that an address alone tells which
 * look it shows: a plan is `car * 100 + n`, a scheme `plan * 100 + n`, a zone colour `plan * 10000 + zone * 100 + n`.
 */
import { OUTSIDE, PLATE } from './exterior'
import {
  type HueGroupItem,
  interiorId,
  itemsOf,
  partsOf,
  piecesOf,
  type View,
  VIEWS,
  viewsOf,
} from './attributes'
import { type CarRecord, carOf, VAN_CARS } from './cars'
import {
  allSystems,
  type ColourSystem,
  colourOf,
  type Cover,
  type Look,
  PIECES,
  type PieceKey,
} from './parts'

/** Zone types: 1 main colour, 2 second colour, 8 front and last seats, 9 second-row seats; the rest are ours. */
type ZoneType = 1 | 2 | 3 | 4 | 8 | 9
interface Zone {
  type: ZoneType
  title: string
  level: number
  /** Pieces with their materials. */
  pieces: Partial<Record<PieceKey, string>>
  /** Ids of the colour systems on offer; their titles are shown when `grouped`. */
  systems: number[]
  grouped: boolean
}

const SEATS = 'linggexian'
const LEATHER = [31, 32, 33, 34, 35]

const TWO_TONE: Zone[] = [
  {
    type: 1,
    title: '主色',
    level: 3,
    pieces: { ybt_sb: 'mlnappa', mb_sb: 'mlnappa', zk_fsx: 'mlnappa', bt_am: 'mlnappa' },
    systems: LEATHER,
    grouped: true,
  },
  {
    type: 2,
    title: '辅色',
    level: 2,
    pieces: { ybt_xb: 'mlnappa', mb_xb: 'mlnappa', mb_fs: 'mlnappa', bt_bm: 'mlnappa' },
    systems: LEATHER,
    grouped: true,
  },
  {
    type: 9,
    title: '二排座椅',
    level: 1,
    pieces: { zd_ez: 'mlnappa', zd_ex: 'mlnappa' },
    systems: LEATHER,
    grouped: true,
  },
  {
    type: 8,
    title: '前后排座椅',
    level: 4,
    pieces: { zd_qz: 'mlnappa', zd_qx: 'mlnappa', zd_sz: 'mlnappa', zd_sx: 'mlnappa' },
    systems: LEATHER,
    grouped: true,
  },
  {
    type: 3,
    title: '饰板',
    level: 5,
    pieces: { ybt_sp: 'tanxian', mb_sp: 'tanxian' },
    systems: [41, 42],
    grouped: false,
  },
  {
    type: 4,
    title: '脚垫',
    level: 6,
    pieces: { jd_dc: 'lingwen', jd_mc: 'siquan', jd_bb: 'mlnappa' },
    systems: [51, 52],
    grouped: false,
  },
]
const ONE_TONE: Zone[] = [
  {
    type: 1,
    title: '整车颜色',
    level: 1,
    pieces: Object.fromEntries(
      PIECES.filter(({ part }) => part.named !== 'jd' && part.named !== 'wxd').map(({ key }) => [
        key,
        'nappa',
      ]),
    ),
    systems: LEATHER,
    grouped: true,
  },
]

interface Offer {
  n: number
  named: string
  title: string
  price: number
  zones: Zone[]
  is_diy: 0 | 1
  /** Title, then the colour of each zone in the order of `zones`; without zones a look of its own. */
  schemes: { title: string; colours: string[]; look?: Look; tiles?: false }[]
  inventory?: { title: string; rows: [part: string, what: string, count: string][] }[]
}

const LUXURY: Offer['schemes'] = [
  {
    title: '焦糖棕 · 曜石黑',
    colours: ['yaoshihei', 'jiaotangzong', 'jiaotangzong', 'jiaotangzong', 'hutaomu', 'shenkonghei'],
  },
  {
    title: '酒红 · 曜石黑',
    colours: ['yaoshihei', 'jiuhong', 'jiuhong', 'jiuhong', 'lianghei', 'shenkonghei'],
  },
  {
    title: '象牙白 · 午夜蓝',
    colours: ['wuyelan', 'xiangyabai', 'xiangyabai', 'xiangyabai', 'yinhui', 'tanhui'],
  },
  {
    title: '落日橙 · 石墨灰',
    colours: ['shimohui', 'luoricheng', 'luoricheng', 'luoricheng', 'lianghei', 'tanhui'],
  },
  {
    title: '松针绿 · 燕麦米',
    colours: ['songzhenlv', 'yanmaimi', 'yanmaimi', 'songzhenlv', 'heitanmu', 'kekezong'],
  },
  {
    title: '云雾白 · 新品预告',
    colours: ['yueyinghui', 'yunwubai', 'yunwubai', 'yunwubai', 'baifengmu', 'tuose'],
    tiles: false,
  },
]

const dashboardIn = (colour: string, trim: string): Look => ({
  ybt_sb: { material: 'fanmaopi', colour: 'yaoshihei' },
  ybt_xb: { material: 'fanmaopi', colour },
  ybt_sp: { material: 'tanxian', colour: trim },
  mb_xb: { material: 'fanmaopi', colour },
  mb_sp: { material: 'tanxian', colour: trim },
  zk_fsx: { material: 'fanmaopi', colour },
  bt_am: { material: 'fanmaopi', colour: 'yaoshihei' },
  bt_bm: { material: 'tanxian', colour: trim },
})
const floorIn = (top: string, edge: string): Look => ({
  jd_dc: { material: 'lingwen', colour: edge },
  jd_mc: { material: 'siquan', colour: top },
  jd_bb: { material: 'mlnappa', colour: edge },
  wxd_wd: { material: 'nappa', colour: edge },
})

const OFFERS = {
  luxury: {
    n: 1,
    named: 'xingmu',
    title: '星幕 NAPPA全包',
    price: 18800,
    zones: TWO_TONE,
    is_diy: 1,
    schemes: LUXURY,
  },
  sport: {
    n: 2,
    named: 'jifeng',
    title: '疾风 运动双拼',
    price: 15800,
    zones: TWO_TONE,
    is_diy: 1,
    schemes: [
      {
        title: '赤霞红 · 赛道',
        colours: ['yaoshihei', 'yaoshihei', 'chixiahong', 'chixiahong', 'anhong', 'shenkonghei'],
      },
      {
        title: '雾霾蓝 · 都市',
        colours: ['shimohui', 'wumailan', 'wumailan', 'wumailan', 'yinhui', 'tanhui'],
      },
    ],
  },
  single: {
    n: 3,
    named: 'chunse',
    title: '纯色 NAPPA焕新',
    price: 12800,
    zones: ONE_TONE,
    is_diy: 1,
    schemes: [
      { title: '奶茶褐', colours: ['naichahe'] },
      { title: '岩板灰', colours: ['yanbanhui'] },
      { title: '摩卡棕', colours: ['mokazong'] },
    ],
  },
  touch: {
    n: 4,
    named: 'weigai',
    title: '翻毛皮微改套装',
    price: 3980,
    zones: [],
    is_diy: 0,
    schemes: [
      { title: '石墨灰翻毛', colours: [], look: dashboardIn('shimohui', 'lianghei') },
      { title: '酒红翻毛', colours: [], look: dashboardIn('jiuhong', 'anhong') },
    ],
    inventory: [
      {
        title: '翻毛皮',
        rows: [
          ['仪表台', '进口翻毛皮包覆，同色缝线', '1 套'],
          ['门板中段', '进口翻毛皮包覆', '4 片'],
          ['扶手箱', '翻毛皮 + 5 mm 海绵', '1 件'],
          ['方向盘', '翻毛皮手缝', '1 件'],
        ],
      },
      {
        title: '超纤皮',
        rows: [
          ['仪表台', '超纤皮包覆，双针明线', '1 套'],
          ['门板中段', '超纤皮包覆', '4 片'],
          ['扶手箱', '超纤皮 + 5 mm 海绵', '1 件'],
        ],
      },
    ],
  },
  floor: {
    n: 5,
    named: 'ditan',
    title: '全包围脚垫',
    price: 1680,
    zones: [],
    is_diy: 0,
    schemes: [
      { title: '深空黑 + 焦糖边', colours: [], look: floorIn('shenkonghei', 'jiaotangzong') },
      { title: '可可棕', colours: [], look: floorIn('kekezong', 'mokazong') },
    ],
    inventory: [
      {
        title: '丝圈双层',
        rows: [
          ['底层', '菱格纹皮革，环保基材', '1 套'],
          ['面层', '15 mm 丝圈，可拆洗', '1 套'],
          ['尾箱垫', '同色皮革', '1 件'],
        ],
      },
    ],
  },
  cabin: {
    n: 6,
    named: 'yunduan',
    title: '云端 商务座舱',
    price: 36800,
    zones: TWO_TONE,
    is_diy: 1,
    schemes: [
      {
        title: '琥珀棕 · 头等舱',
        colours: ['mokazong', 'hupozong', 'hupozong', 'hupozong', 'hutaomu', 'kekezong'],
      },
      {
        title: '象牙白 · 会客厅',
        colours: ['yaoshihei', 'xiangyabai', 'xiangyabai', 'xiangyabai', 'heitanmu', 'tuose'],
      },
    ],
  },
  family: {
    n: 7,
    named: 'hejia',
    title: '合家 六座焕新',
    price: 22800,
    zones: TWO_TONE,
    is_diy: 1,
    schemes: [
      {
        title: '燕麦米 · 暖阳',
        colours: ['shimohui', 'yanmaimi', 'yanmaimi', 'yanmaimi', 'baifengmu', 'mise'],
      },
      {
        title: '雾霾蓝 · 晴空',
        colours: ['wuyelan', 'wumailan', 'wumailan', 'wumailan', 'yinhui', 'tanhui'],
      },
    ],
  },
} satisfies Record<string, Offer>
const offers: Offer[] = Object.values(OFFERS)

interface Group {
  id: number
  title: string
  series: { title: string; offers: Offer[] }[]
}
const GROUPS: Group[] = [
  {
    id: 51,
    title: '内饰改色',
    series: [
      { title: '全车定制', offers: [OFFERS.luxury, OFFERS.sport] },
      { title: '纯色焕新', offers: [OFFERS.single] },
    ],
  },
  {
    id: 52,
    title: '微改',
    series: [{ title: '局部升级', offers: [OFFERS.touch, OFFERS.floor] }],
  },
]
const VAN_GROUP: Group = {
  id: 53,
  title: '商务定制',
  series: [{ title: '商务车方案', offers: [OFFERS.cabin, OFFERS.family] }],
}
const isVan = (productId: number) => VAN_CARS.some((car) => car.id === productId)
const groupsOf = (productId: number) => (isVan(productId) ? [...GROUPS, VAN_GROUP] : GROUPS)

/** The maker's own trial car: schemes whose pictures are still to come stand in no car that visitors open. */
const TRIAL_CAR = 191
const schemesFor = (car: CarRecord, offer: Offer) =>
  offer.schemes.filter(({ tiles }) => tiles !== false || car.id === TRIAL_CAR)

const planId = (productId: number, offer: Offer) => productId * 100 + offer.n

export interface PlanRecord {
  id: number
  named: string
  title: string
  cover_path: string
  price: number
  is_hue: 0 | 1
  is_diy: 0 | 1
  plan_series_id: number
}
export interface PlanGroup {
  id: number
  title: string
  show: boolean
  child: { id: number; title: string; plans: PlanRecord[] }[]
}

/** Groups, series and plans of a car. */
export function planTree(productId: number): PlanGroup[] {
  if (!carOf(productId)) return []
  return groupsOf(productId).map(({ id, title, series }) => ({
    id,
    title,
    show: true,
    child: series.map((s, i) => {
      const seriesId = id * 10 + i
      return {
        id: seriesId,
        title: s.title,
        plans: s.offers.map((offer) => planRecord(productId, offer, seriesId)),
      }
    }),
  }))
}
const planRecord = (productId: number, offer: Offer, plan_series_id: number): PlanRecord => ({
  id: planId(productId, offer),
  named: offer.named,
  title: offer.title,
  cover_path: `uploads/images/cover/plan/${planId(productId, offer)}.jpg`,
  price: offer.price,
  is_hue: offer.zones.length ? 1 : 0,
  is_diy: offer.is_diy,
  plan_series_id,
})

interface Found {
  car: CarRecord
  offer: Offer
}
/** The car and the offer behind a plan's id. */
export function findPlan(id: number | string): Found | undefined {
  const car = carOf(Math.floor(Number(id) / 100))?.record
  const offer = offers.find((o) => o.n === Number(id) % 100)
  const isSold = car && offer && groupsOf(car.id).some((g) => g.series.some((s) => s.offers.includes(offer)))
  return isSold ? { car, offer } : undefined
}
/** The plan record with its group and series, for lists and saved plans. */
export function planOf(id: number | string) {
  const found = findPlan(id)
  if (!found) return undefined
  for (const group of planTree(found.car.id))
    for (const series of group.child) {
      const plan = series.plans.find((p) => p.id === Number(id))
      if (plan) return { plan, series, group }
    }
  return undefined
}

/** Zones of a plan without the pieces that this car lacks. */
function zonesOf({ car, offer }: Found): Zone[] {
  const has = new Set(piecesOf(car).map(({ key }) => key))
  return offer.zones.map((zone) => ({
    ...zone,
    pieces: Object.fromEntries(Object.entries(zone.pieces).filter(([key]) => has.has(key as PieceKey))),
  }))
}
const systemsOf = (zone: Zone): ColourSystem[] =>
  zone.systems.flatMap((id) => allSystems.find((system) => system.id === id) ?? [])
const zoneColours = (zone: Zone) =>
  systemsOf(zone).flatMap((s) => s.colours.map((colour) => ({ system: s.id, colour })))

/** Leather pieces of a zone whose colours are those of carpets or trims take the nearest leather colour. */
const LEATHER_FOR: Record<string, string> = {
  shenkonghei: 'yaoshihei',
  tanhui: 'shimohui',
  kekezong: 'mokazong',
  tuose: 'naichahe',
  mise: 'yanmaimi',
  meiguihong: 'jiuhong',
}

function zoneLook(zone: Zone, colour: string): Look {
  const isFloor = zone.systems.includes(51)
  return Object.fromEntries(
    Object.entries(zone.pieces).map(([key, material]): [string, Cover] => [
      key,
      {
        material: material === 'tanxian' && isWood(colour) ? 'muwen' : material!,
        colour: isFloor && material !== 'siquan' ? (LEATHER_FOR[colour] ?? colour) : colour,
        ...(/^zd_.x$/.test(key) && { pattern: SEATS }),
      },
    ]),
  )
}
const isWood = (colour: string) =>
  allSystems.find((s) => s.id === 42)!.colours.some((c) => c.named === colour)

const hueId = (plan: number, zone: Zone, index: number) => plan * 10000 + zone.type * 100 + index + 1

/** What a zone colour covers. */
export function findHue(
  id: number | string,
): { car: CarRecord; plan: number; look: Look; zones: number } | undefined {
  const plan = Math.floor(Number(id) / 10000)
  const found = findPlan(plan)
  if (!found) return undefined
  const zones = zonesOf(found)
  const zone = zones.find((z) => z.type === Math.floor((Number(id) % 10000) / 100))
  const entry = zone && zoneColours(zone)[(Number(id) % 100) - 1]
  return entry && { car: found.car, plan, look: zoneLook(zone, entry.colour.named), zones: zones.length }
}

const schemeId = (plan: number, index: number) => plan * 100 + index + 1

/** The whole look of a colour scheme: what its panorama shows. */
export function findScheme(id: number | string) {
  const plan = Math.floor(Number(id) / 100)
  const found = findPlan(plan)
  const scheme = found && schemesFor(found.car, found.offer)[(Number(id) % 100) - 1]
  if (!found || !scheme) return undefined
  const look: Look = Object.assign(
    {},
    scheme.look,
    ...zonesOf(found).map((zone, i) => zoneLook(zone, scheme.colours[i] ?? 'yaoshihei')),
  )
  return { car: found.car, plan, look, title: scheme.title, hasTiles: scheme.tiles !== false }
}

/** Colour schemes of a plan, as `getVrColors` answers them. `cut` were drawn without tiles and have some since. */
export function schemesOf(plan: number, cut: number[] = []) {
  const found = findPlan(plan)
  if (!found) return []
  const zones = zonesOf(found)
  return schemesFor(found.car, found.offer).map((scheme, i) => {
    const id = schemeId(plan, i)
    const folder = `uploads/images/product/${found.car.id}/${plan}/${id}/`
    const hasTiles = scheme.tiles !== false || cut.includes(id)
    return {
      id,
      title: scheme.title,
      cover_path: `uploads/images/cover/scheme/${id}.jpg`,
      list_image_path: `uploads/images/cover/scheme/${id}.jpg`,
      hue: zones.map((zone, z) => ({
        hue_type_id: zone.type,
        hue_id: hueId(
          plan,
          zone,
          zoneColours(zone).findIndex(({ colour }) => colour.named === scheme.colours[z]),
        ),
      })),
      colorGroup: itemsOf(findScheme(id)!.look),
      productColor: [
        {
          product_id: found.car.id,
          cube_zip: hasTiles ? 1 : 0,
          is_cube: hasTiles ? 1 : 0,
          productColorImage: viewsOf(found.car.id).map((view, v) => ({
            view_title: VIEWS[view].title,
            image: `${id}_${v}`,
            image_path: `${folder}view_${v}.jpg`,
            image_seat_path: '',
            vr_image_path: `${folder}vr_${v}.png`,
            vr_image_seat_path: `${folder}vr_seat_${v}.png`,
          })),
        },
      ],
    }
  })
}

export interface HueColor {
  hue_id: number
  plan_id: number
  hue_type_id: number
  title: string
  image_path: string
  cube_zip: number | string
  is_cube: 0 | 1
  color_series_id: number
  hueGroup: HueGroupItem[]
}

/** Colour zones of a plan, as `getPlanHue2` answers them. `grouped` forces colour systems, as `getPlanHue` asks. */
export function planHues(plan: number, grouped = false) {
  const found = findPlan(plan)
  if (!found) return []
  return zonesOf(found).map((zone) => {
    const colours: HueColor[] = zoneColours(zone).map(({ system, colour }, i) => {
      const hueGroup = itemsOf(zoneLook(zone, colour.named))
      return {
        hue_id: hueId(plan, zone, i),
        plan_id: plan,
        hue_type_id: zone.type,
        title: colour.title,
        image_path: hueGroup[0]!.cover_path5,
        cube_zip: 0,
        is_cube: 1,
        color_series_id: system,
        hueGroup,
      }
    })
    const inSystems = grouped || zone.grouped
    return {
      hue_type_id: zone.type,
      title: zone.title,
      image_path: colours[0]!.image_path,
      level: zone.level,
      is_color_series: inSystems ? 1 : 0,
      data: inSystems
        ? systemsOf(zone).map(({ id, title }) => ({
            id,
            title,
            data: colours.filter((colour) => colour.color_series_id === id),
          }))
        : colours,
    }
  })
}

/** A camera pose: at distance 1 from the target (1, -1, 0), looking at it. Angles in degrees, right and down. */
function pose(right: number, down: number, fov: number): string {
  const [a, b] = [(right * Math.PI) / 180, (down * Math.PI) / 180]
  const look = [Math.sin(a) * Math.cos(b), -Math.sin(b), -Math.cos(a) * Math.cos(b)] as const
  const at = (target: number, part: number) => Number((target - part).toFixed(5))
  return JSON.stringify({ position: { x: at(1, look[0]), y: at(-1, look[1]), z: at(0, look[2]) }, fov })
}
const POSES: Record<string, string> = {
  zd: pose(106, 25, 102),
  jd: pose(180, 67, 52),
  bt: pose(-35, 25, 60),
  ybt: pose(0, 18, 80),
  mb: pose(75, 25, 80),
  zk: pose(0, 60, 70),
}

/** Parts, attributes, viewpoints and the product record, as `getVrPartsAndOthers` answers them. */
export function partsAndOthers(productId: number, plan: number) {
  const car = carOf(productId)?.record
  if (!car) return undefined
  // Dressing part by part is done from the driver's seat, where the trunk mat can't be seen.
  const isDiy = findPlan(plan)?.offer.is_diy === 1
  const parts = partsOf(car).filter(({ named }) => !isDiy || named !== 'wxd')
  const views: { view: View; interior_id: number }[] = viewsOf(car.id).map((name, i) => ({
    view: VIEWS[name],
    interior_id: interiorId(car.id, i),
  }))
  const attributes = new Map(
    piecesOf(car).map(({ subPart: { id, named, title } }) => [id, { id, named, title }]),
  )
  return {
    types: parts.map(({ id, named, title }) => ({ id, named, title })),
    parts: [...attributes.values()],
    views,
    appearance_logo_path: PLATE,
    product: {
      ...car,
      ...OUTSIDE,
      origin_mask_path: isVan(car.id) ? `uploads/images/product/${car.id}/mask/` : '',
      productCoord: parts.flatMap(({ id, named }) =>
        POSES[named] ? { type_id: id, coord: POSES[named] } : [],
      ),
    },
  }
}

/** Inventory lists of a plan without DIY, as `inventory/get` answers them. */
export function inventoryOf(plan: number, scheme: number): { title: string; content: string }[] {
  const found = findPlan(plan)
  const colour = findScheme(scheme)?.title ?? ''
  return (found?.offer.inventory ?? []).map(({ title, rows }) => ({
    title,
    content: `<table><thead><tr><th>部位</th><th>配置</th><th>数量</th></tr></thead><tbody>${rows
      .map((row) => `<tr>${row.map((cell) => `<td>${cell}</td>`).join('')}</tr>`)
      .join('')}</tbody></table><p>配色：${colour}。施工约 1 个工作日，质保 3 年。</p>`,
  }))
}

/** Plans of a business van, as `getMpvPlans` answers them. */
export const vanPlans = (productId: number) =>
  isVan(productId)
    ? VAN_GROUP.series[0]!.offers.map((offer) => planRecord(productId, offer, VAN_GROUP.id * 10)).map(
        ({ id, named, title, cover_path }) => ({ id, named, title, cover_path }),
      )
    : []

/** Colours that stand for a look on small covers: its largest pieces first. */
export const leadColours = (look: Look): string[] => {
  const lead = (['zd_qz', 'ybt_sb', 'ybt_xb', 'jd_dc', 'jd_mc'] as const).flatMap(
    (key) => look[key]?.colour ?? [],
  )
  return [...new Set(lead)].flatMap((named) => colourOf(named)?.hex ?? [])
}
