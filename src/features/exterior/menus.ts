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
  function load(work: (task: Task) => Promise<void>) {
    Object.assign(shelf, { isLoading: true, isLost: false })
    // The colours that lie open belong to another type or brand.
    shelf.mark()
    return line.run(async (task) => {
      try {
        await work(task)
      } catch (error) {
        if (task.isCurrent()) clear({ isLost: true })
        throw error
      } finally {
        if (task.isCurrent()) shelf.isLoading = false
      }
    })
  }
  const opened = { brands: false, series: false }
  let isLiveryGuarded = false

  const isLivery = (type?: PartType) => type?.id === PartTypeId.Livery
  const showsSeries = () => edition.livery.inSeries && shelf.menu?.id === MenuId.LiveryMenu

  function clear({ isLost = false } = {}) {
    Object.assign(shelf, { isLost, products: [], series: [] })
    shelf.mark()
  }
  /** Nothing to offer: `word` says it, unless the server does. */
  function empty(task: Task, answer: Reply<unknown>, word: string) {
    clear({ isLost: !answer.ok })
    return task.stop(answer.ok ? word : wordOf(answer))
  }

  async function loadBrands(task: Task, type: PartType) {
    const answer = await ask('getBrands', { type_id: type.id }, task)
    if (!task.isCurrent()) return
    const brands = answer.ok ? (answer.data?.list ?? []) : []
    if (!brands.length) return empty(task, answer, '暂无搭配数据')
    const { brand } = shelf.coming.get(type.id) ?? look.worn.get(type.id) ?? {}
    shelf.brands = edition.brands.choice === 'never' ? brands.slice(0, 1) : brands
    shelf.brandIndex = Math.max(
      0,
      shelf.brands.findIndex(({ id }) => id === brand?.id),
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
      shelf.series = (list as LiverySeries[]).map((one) => ({ ...one, list: one.list ?? [] }))
      const wanted = shelf.wanted(type.id)?.product.id
      const index = shelf.series.findIndex((series) => series.list.some(({ id }) => id === wanted))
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
    shelf.markWanted(type)
    if (type.id !== PartTypeId.WrapFilm || !first || shelf.product) return
    const isBare = !look.pickedColor && !shelf.wanted(type.id) && !shelf.wanted(PartTypeId.Livery)
    if (isBare && cardsOf(first).length) void choose(first, 0)
    else shelf.mark(first)
  }

  function showSeries(index: number) {
    shelf.seriesIndex = index
    shelf.products = shelf.series[index]?.list ?? []
    const { type } = shelf
    const [first] = shelf.products
    if (!type) return
    shelf.markWanted(type)
    const isDressed = shelf.wanted(type.id) && edition.livery.chosen === 'worn'
    if (first && !isDressed && !colorMix.isOn) void choose(first)
  }

  function openType(index: number) {
    Object.assign(shelf, { typeIndex: index, open: false, brands: [] })
    const { type } = shelf
    if (!type) return
    onType(type)
    return load((task) => loadBrands(task, type))
  }

  function openMenu(index: number) {
    const menu = shelf.menus[index]
    if (!menu) return
    isLiveryGuarded = true
    // Lists of the menu before don't come any more.
    line.end()
    const closed = { isFolded: false, open: false, isLoading: false, isLost: false }
    Object.assign(shelf, { menuIndex: index, panel: 'products', ...closed })
    onMenu(menu)
    if (index === 0 && colorMix.isOn) return colorMix.show()
    colorMix.isShown = false
    Object.assign(shelf, { brands: [], products: [], series: [] })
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

  function setBrand(index: number) {
    const { type } = shelf
    const brand = shelf.brands[index]
    if (!type || !brand) return
    shelf.brandIndex = index
    shelf.open = false
    return load((task) => loadProducts(task, type, brand))
  }

  /** Puts something on that is on offer, in one of its colours if it has any. */
  function choose(product: AppearanceProduct, card = -1) {
    const { type, brand, series, seriesIndex } = shelf
    if (type)
      return dressing.put({
        type,
        product,
        brand,
        series: series[seriesIndex],
        cards: cardsOf(product),
        card,
      })
  }

  async function tapProduct(product: AppearanceProduct) {
    const { type, brand } = shelf
    if (!type) return
    const worn = look.shown(type.id)
    const isWorn = worn?.product.id === product.id
    const coming = shelf.coming.get(type.id)
    const isBack = isWorn && coming && coming.product.id !== product.id
    if (isWorn && !isBack && dressing.comesOff(type)) {
      const isForgiven = isLivery(type) && edition.livery.isGuarded && isLiveryGuarded
      if (!isForgiven) return dressing.takeOff(type)
      isLiveryGuarded = false
      return
    }
    if (isLivery(type)) return choose(product)
    if (isDecal(type)) {
      // They stick on the whole body only.
      if (!(await colorMix.mayLeave())) return
      colorMix.exit()
      return shelf.mark(product, [])
    }
    // Another brand's products are looked at until a colour is chosen; so are films under a colour from the picker.
    const isPicked = type.id === PartTypeId.WrapFilm && look.pickedColor
    const isBrowsing = isPicked || (worn && worn.brand?.id !== brand?.id)
    const cards = cardsOf(product)
    if (cards.length && !isWorn && !isBrowsing) return choose(product, 0)
    // Back from another one that hasn't come yet, or out from under the livery that lies on it.
    const isHidden = !coming && look.worn.has(PartTypeId.Livery)
    if (isWorn && !isPicked && (isBack || isHidden)) return choose(product, worn.card)
    if (shelf.wanted(type.id)?.product.id === product.id) shelf.markWanted(type)
    else shelf.mark(product)
    if (!cards.length) ui.toast('暂无颜色数据')
  }

  return {
    start,
    openMenu,
    openType,
    openPanel(panel: 'suspension' | 'scenes') {
      Object.assign(shelf, { panel, isFolded: false, open: false })
    },
    setBrand,
    /** Asks once more for the list that didn't come. */
    again: () => (shelf.brand ? setBrand(shelf.brandIndex) : openType(shelf.typeIndex)),
    setSeries(index: number) {
      shelf.open = false
      return showSeries(index)
    },
    /** A livery that was searched for, with its series. */
    useFound(index: number, livery: AppearanceProduct) {
      shelf.seriesIndex = index
      shelf.products = shelf.series[index]?.list ?? []
      return choose(livery)
    },
    tapProduct,
    /** Gives the product that lies open a colour of its cards. */
    applyCard: (index: number) => shelf.product && choose(shelf.product, index),
    settled: line.settled,
  }
}
export type Menus = ReturnType<typeof useMenus>
