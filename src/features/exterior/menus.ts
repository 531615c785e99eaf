import { type Task, taskLine } from '@/editor/taskLine'
import { type Reply, wordOf } from '@/net/reply'
import { inTable } from '@/settings'
import type { ColorMix } from './colorMix'
import type { ExteriorDesk } from './desk'
import type { Dressing } from './dressing'
import type { Look } from './look'
import { cardsOf } from './products'
import type { Shelf } from './shelf'
import {
  type AppearanceProduct,
  type CustomMenu,
  isDecal,
  type LiverySeries,
  MenuId,
  type PartType,
  PartTypeId,
  type ProductBrand,
} from './types'

interface Around {
  look: Look
  shelf: Shelf
  dressing: Dressing
  colorMix: ColorMix
  /** The type now on offer: taps on the car place decals of it, or don't. */
  onType(type: PartType): void
  onMenu(menu: CustomMenu): void
}

/** Films and stickers fit every car. */
const FITS_ALL: readonly number[] = [PartTypeId.WrapFilm, PartTypeId.Sticker]

const REDUCED_BY: readonly number[] = [PartTypeId.RearWing, PartTypeId.BrakeCaliper]

/** From menu to type, brand and product. What a type wears is known by its product, never by a place in a list. */
export function useMenus(desk: ExteriorDesk, around: Around) {
  const { ask, ui, host, edition } = desk
  const { look, shelf, dressing, colorMix, onType, onMenu } = around
  const line = taskLine(ui)
  /** Lists are read one after the other: a later choice drops the answers of an earlier one. */
  const load = (work: (task: Task) => Promise<void>) =>
    line.run(async (task) => {
      Object.assign(shelf, { isLoading: true, isLost: false })
      await work(task)
      if (task.isCurrent()) shelf.isLoading = false
    })
  const opened = { brands: false, series: false }
  let isLiveryGuarded = false

  const isLivery = (type?: PartType) => type?.id === PartTypeId.Livery
  const showsSeries = () => edition.livery.inSeries && shelf.menu?.id === MenuId.LiveryMenu

  /** Nothing to offer: `word` says it, unless the server does. */
  function empty(task: Task, answer: Reply<unknown>, word: string) {
    shelf.isLost = !answer.ok
    shelf.products = []
    shelf.series = []
    shelf.mark()
    return task.stop(answer.ok ? word : wordOf(answer))
  }

  async function loadBrands(task: Task, type: PartType) {
    const answer = await ask('getBrands', { type_id: type.id }, task)
    if (!task.isCurrent()) return
    const brands = answer.ok ? (answer.data?.list ?? []) : []
    if (!brands.length) return empty(task, answer, '暂无搭配数据')
    const worn = look.worn.get(type.id)?.brand
    shelf.brands = edition.brands.choice === 'never' ? brands.slice(0, 1) : brands
    shelf.brandIndex = Math.max(
      0,
      shelf.brands.findIndex(({ id }) => id === worn?.id),
    )
    const { opensFirst } = edition.brands
    const opens = opensFirst === 'always' || (opensFirst === 'ifSeveral' && brands.length > 1)
    if (opens && !opened.brands) shelf.open = 'brands'
    opened.brands = true
    await loadProducts(task, type, shelf.brand!)
  }

  async function loadProducts(task: Task, type: PartType, brand: ProductBrand) {
    const question = {
      brand_id: brand.id,
      product_car_id: FITS_ALL.includes(type.id) ? '' : host.productId(),
      ...(edition.products.of === 'getProductsV2' || edition.livery.inSeries
        ? { is_diy: 0, is_series: showsSeries() ? 1 : 0 }
        : {}),
    }
    const answer = await ask(edition.products.of, question, task)
    if (!task.isCurrent()) return
    const list = answer.ok ? (answer.data?.list ?? []) : []
    if (!list.length) return empty(task, answer, '该定制项目暂无授权')
    shelf.series = []
    if (showsSeries()) {
      shelf.series = list as LiverySeries[]
      const worn = look.worn.get(type.id)?.product.id
      const index = shelf.series.findIndex((series) => series.list.some(({ id }) => id === worn))
      if (edition.livery.opensSeriesFirst && !opened.series) shelf.open = 'series'
      opened.series = true
      return void showSeries(Math.max(0, index))
    }
    shelf.products = list as AppearanceProduct[]
    if (type.id === PartTypeId.WrapFilm) colorMix.materials = shelf.products
    void markFirst(type)
  }

  /** What a list shows before anybody has tapped it. Looking at it takes nothing off the car. */
  function markFirst(type: PartType) {
    const [first] = shelf.products
    shelf.markWorn(type)
    if (type.id !== PartTypeId.WrapFilm || !first || shelf.product) return
    shelf.mark(first)
    if (!look.worn.has(type.id) && !look.worn.has(PartTypeId.Livery)) return dressing.applyCard(0)
  }

  function showSeries(index: number) {
    shelf.seriesIndex = index
    shelf.products = shelf.series[index]?.list ?? []
    const { type } = shelf
    const [first] = shelf.products
    if (!type) return
    shelf.markWorn(type)
    const isDressed = look.worn.has(type.id) && edition.livery.chosen === 'worn'
    if (first && !isDressed && !colorMix.isOn) return dressing.drape(first)
  }

  function openType(index: number) {
    shelf.typeIndex = index
    shelf.open = false
    const { type } = shelf
    if (!type) return
    onType(type)
    return load((task) => loadBrands(task, type))
  }

  function openMenu(index: number) {
    const menu = shelf.menus[index]
    if (!menu) return
    isLiveryGuarded = true
    Object.assign(shelf, { menuIndex: index, panel: 'products', isFolded: false, open: false })
    onMenu(menu)
    if (index === 0 && colorMix.isOn) return colorMix.show()
    colorMix.isShown = false
    shelf.brands = []
    shelf.products = []
    shelf.series = []
    shelf.mark()
    if (menu.types.length) return openType(0)
  }

  /** True when the menus have come, even if there are none: the car can still be lowered and stand elsewhere. */
  async function start() {
    let isKnown = false
    await line.run(async (task) => {
      const data = task.take(await ask('getMenuTypes', { product_car_id: host.productId() }, task), '')
      if (!data) return
      const { isHidden = () => false, liveryByAccount } = edition.menus
      const account = host.account()
      const hidesLivery = liveryByAccount && account && inTable('exteriorQuvrin', account.factory?.id)
      const isReduced = edition.reducedFor && account && inTable(edition.reducedFor, account.factory?.id)
      const menus = isReduced
        ? (data.list ?? []).map((menu) => ({
            ...menu,
            types: menu.types.filter(({ id }) => !REDUCED_BY.includes(id)),
          }))
        : (data.list ?? [])
      shelf.menus = menus.filter(
        (menu) =>
          menu.id !== MenuId.SuspensionMenu &&
          !((hidesLivery || isReduced) && menu.id === MenuId.LiveryMenu) &&
          !isHidden(menu),
      )
      isKnown = true
      if (!shelf.menus.length) task.stop('暂未授权定制菜单')
    })
    void openMenu(0)
    return isKnown
  }

  function tapProduct(product: AppearanceProduct) {
    const { type, brand } = shelf
    if (!type) return
    const worn = look.shown(type.id)
    const isWorn = worn?.product.id === product.id
    // Back from another one that hasn't come yet.
    const isBack = isWorn && shelf.isComing
    if (isWorn && !isBack && dressing.comesOff(type)) {
      const isForgiven = isLivery(type) && edition.livery.isGuarded && isLiveryGuarded
      if (!isForgiven) return dressing.takeOff(type)
      isLiveryGuarded = false
      return
    }
    if (isLivery(type)) return dressing.drape(product)
    const cards = cardsOf(product)
    if (isDecal(type)) {
      shelf.mark(product, [])
      if (type.id !== PartTypeId.Garland) return
      colorMix.exit()
      look.planTitle = product.title
      return
    }
    shelf.mark(product, cards, isWorn && !look.pickedColor ? worn.card : -1)
    if (!cards.length) return ui.toast('暂无颜色数据')
    // Another brand's products are looked at until a colour is chosen; so are films under a colour from the picker.
    const isBrowsing = worn && worn.brand?.id !== brand?.id
    const isPicked = type.id === PartTypeId.WrapFilm && look.pickedColor
    if (!isWorn && !isBrowsing && !isPicked) return dressing.applyCard(0)
    // So is the film below a livery put on again.
    if ((isBack || (isWorn && look.worn.has(PartTypeId.Livery))) && !isPicked)
      return dressing.applyCard(worn!.card)
  }

  return {
    start,
    openMenu,
    openType,
    openPanel(panel: 'suspension' | 'scenes') {
      Object.assign(shelf, { panel, isFolded: false, open: false })
    },
    setBrand(index: number) {
      const { type } = shelf
      const brand = shelf.brands[index]
      if (!type || !brand) return
      shelf.brandIndex = index
      shelf.open = false
      return load((task) => loadProducts(task, type, brand))
    },
    setSeries(index: number) {
      shelf.open = false
      return showSeries(index)
    },
    /** A livery that was searched for, with its series. */
    useFound(index: number, livery: AppearanceProduct) {
      shelf.seriesIndex = index
      shelf.products = shelf.series[index]?.list ?? []
      return dressing.drape(livery)
    },
    tapProduct,
    end: line.end,
  }
}
export type Menus = ReturnType<typeof useMenus>
