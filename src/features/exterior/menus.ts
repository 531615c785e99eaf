import { type Task, createTaskRunner } from '@/editor/taskRunner'
import { type ApiResult, errorMessage } from '@/net/apiResult'
import { inTable } from '@/settings'
import type { ColorMix } from './colorMix'
import type { ExteriorContext } from './editorContext'
import type { ProductActions } from './productActions'
import type { Look } from './look'
import { cardsOf } from './products'
import type { MenuState } from './menuState'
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

interface MenusDeps {
  look: Look
  menuState: MenuState
  dressing: ProductActions
  colorMix: ColorMix
  /** The type now on offer: taps on the car place decals of it, or don't. */
  onType(type: PartType): void
  onMenu(menu: CustomMenu): void
}

/** Films and stickers fit every car. */
const FITS_ALL: readonly number[] = [PartTypeId.WrapFilm, PartTypeId.Sticker]

const REDUCED_BY: readonly number[] = [PartTypeId.RearWing, PartTypeId.BrakeCaliper]

/** From menu to type, brand and product. What a type wears is known by its product, never by a place in a list. */
export function useMenus(editorContext: ExteriorContext, deps: MenusDeps) {
  const { ask, ui, host, edition } = editorContext
  const { look, menuState, dressing, colorMix, onType, onMenu } = deps
  const taskRunner = createTaskRunner(ui)
  /** Lists are read one after the other: a later choice drops the answers of an earlier one. */
  function load(work: (task: Task) => Promise<void>) {
    Object.assign(menuState, { isLoading: true, hasFailed: false })
    // The colours that lie open belong to another type or brand.
    menuState.mark()
    return taskRunner.run(async (task) => {
      try {
        await work(task)
      } catch (error) {
        if (task.isCurrent()) clear({ hasFailed: true })
        throw error
      } finally {
        if (task.isCurrent()) menuState.isLoading = false
      }
    })
  }
  const opened = { brands: false, series: false }
  let isLiveryGuarded = false

  const isLivery = (type?: PartType) => type?.id === PartTypeId.Livery
  const showsSeries = () => edition.livery.inSeries && menuState.menu?.id === MenuId.LiveryMenu

  function clear({ hasFailed = false } = {}) {
    Object.assign(menuState, { hasFailed, products: [], series: [] })
    menuState.mark()
  }
  /** Nothing to offer: `word` says it, unless the server does. */
  function empty(task: Task, answer: ApiResult<unknown>, word: string) {
    clear({ hasFailed: !answer.ok })
    return task.stop(answer.ok ? word : errorMessage(answer))
  }

  async function loadBrands(task: Task, type: PartType) {
    const answer = await ask('getBrands', { type_id: type.id }, task)
    if (!task.isCurrent()) return
    const brands = answer.ok ? (answer.data?.list ?? []) : []
    if (!brands.length) return empty(task, answer, '暂无搭配数据')
    const { brand } = menuState.pending.get(type.id) ?? look.applied.get(type.id) ?? {}
    menuState.brands = edition.brands.choice === 'never' ? brands.slice(0, 1) : brands
    menuState.brandIndex = Math.max(
      0,
      menuState.brands.findIndex(({ id }) => id === brand?.id),
    )
    const { opensFirst } = edition.brands
    const opens = opensFirst === 'always' || (opensFirst === 'ifSeveral' && brands.length > 1)
    if (opens && !opened.brands) menuState.open = 'brands'
    opened.brands = true
    await loadProducts(task, type, menuState.brand!)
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
    menuState.series = []
    if (showsSeries()) {
      menuState.series = (list as LiverySeries[]).map((one) => ({ ...one, list: one.list ?? [] }))
      const wanted = menuState.pendingOrApplied(type.id)?.product.id
      const index = menuState.series.findIndex((series) => series.list.some(({ id }) => id === wanted))
      if (edition.livery.opensSeriesFirst && !opened.series) menuState.open = 'series'
      opened.series = true
      return void showSeries(Math.max(0, index))
    }
    menuState.products = list as AppearanceProduct[]
    if (type.id === PartTypeId.WrapFilm) colorMix.materials = menuState.products
    void markFirst(type)
  }

  /** What a list shows before anybody has tapped it. Looking at it takes nothing off the car. */
  function markFirst(type: PartType) {
    const [first] = menuState.products
    menuState.selectCurrent(type)
    if (type.id !== PartTypeId.WrapFilm || !first || menuState.product) return
    const isBare =
      !look.pickedColor &&
      !menuState.pendingOrApplied(type.id) &&
      !menuState.pendingOrApplied(PartTypeId.Livery)
    if (isBare && cardsOf(first).length) void choose(first, 0)
    else menuState.mark(first)
  }

  function showSeries(index: number) {
    menuState.seriesIndex = index
    menuState.products = menuState.series[index]?.list ?? []
    const { type } = menuState
    const [first] = menuState.products
    if (!type) return
    menuState.selectCurrent(type)
    const isDressed = menuState.pendingOrApplied(type.id) && edition.livery.chosen === 'worn'
    if (first && !isDressed && !colorMix.isOn) void choose(first)
  }

  function openType(index: number) {
    Object.assign(menuState, { typeIndex: index, open: false, brands: [] })
    const { type } = menuState
    if (!type) return
    onType(type)
    return load((task) => loadBrands(task, type))
  }

  function openMenu(index: number) {
    const menu = menuState.menus[index]
    if (!menu) return
    isLiveryGuarded = true
    // Lists of the menu before don't come any more.
    taskRunner.end()
    const closed = { isFolded: false, open: false, isLoading: false, hasFailed: false }
    Object.assign(menuState, { menuIndex: index, panel: 'products', ...closed })
    onMenu(menu)
    if (index === 0 && colorMix.isOn) return colorMix.show()
    colorMix.isShown = false
    Object.assign(menuState, { brands: [], products: [], series: [] })
    menuState.mark()
    if (menu.types.length) return openType(0)
  }

  /** True when the menus have come, even if there are none: the car can still be lowered and stand elsewhere. */
  async function start() {
    let isKnown = false
    await taskRunner.run(async (task) => {
      const data = task.dataOrStop(await ask('getMenuTypes', { product_car_id: host.productId() }, task), '')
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
      menuState.menus = menus.filter(
        (menu) =>
          menu.id !== MenuId.SuspensionMenu &&
          !((hidesLivery || isReduced) && menu.id === MenuId.LiveryMenu) &&
          !isHidden(menu),
      )
      isKnown = true
      if (!menuState.menus.length) task.stop('暂未授权定制菜单')
    })
    void openMenu(0)
    return isKnown
  }

  function setBrand(index: number) {
    const { type } = menuState
    const brand = menuState.brands[index]
    if (!type || !brand) return
    menuState.brandIndex = index
    menuState.open = false
    return load((task) => loadProducts(task, type, brand))
  }

  /** Puts something on that is on offer, in one of its colours if it has any. */
  function choose(product: AppearanceProduct, card = -1) {
    const { type, brand, series, seriesIndex } = menuState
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
    const { type, brand } = menuState
    if (!type) return
    const applied = look.shown(type.id)
    const isWorn = applied?.product.id === product.id
    const coming = menuState.pending.get(type.id)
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
      return menuState.mark(product, [])
    }
    // Another brand's products are looked at until a colour is chosen; so are films under a colour from the picker.
    const isPicked = type.id === PartTypeId.WrapFilm && look.pickedColor
    const isBrowsing = isPicked || (applied && applied.brand?.id !== brand?.id)
    const cards = cardsOf(product)
    if (cards.length && !isWorn && !isBrowsing) return choose(product, 0)
    // Back from another one that hasn't come yet, or out from under the livery that lies on it.
    const isHidden = !coming && look.applied.has(PartTypeId.Livery)
    if (isWorn && !isPicked && (isBack || isHidden)) return choose(product, applied.card)
    if (menuState.pendingOrApplied(type.id)?.product.id === product.id) menuState.selectCurrent(type)
    else menuState.mark(product)
    if (!cards.length) ui.toast('暂无颜色数据')
  }

  return {
    start,
    openMenu,
    openType,
    openPanel(panel: 'suspension' | 'scenes') {
      Object.assign(menuState, { panel, isFolded: false, open: false })
    },
    setBrand,
    /** Asks once more for the list that didn't come. */
    again: () => (menuState.brand ? setBrand(menuState.brandIndex) : openType(menuState.typeIndex)),
    setSeries(index: number) {
      menuState.open = false
      return showSeries(index)
    },
    /** A livery that was searched for, with its series. */
    useFound(index: number, livery: AppearanceProduct) {
      menuState.seriesIndex = index
      menuState.products = menuState.series[index]?.list ?? []
      return choose(livery)
    },
    tapProduct,
    /** Gives the product that lies open a colour of its cards. */
    applyCard: (index: number) => menuState.product && choose(menuState.product, index),
    settled: taskRunner.settled,
  }
}
export type Menus = ReturnType<typeof useMenus>
