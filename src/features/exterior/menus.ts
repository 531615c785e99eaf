import { type Task, createTaskRunner } from '@/editor/taskRunner'
import { PartTypeId } from '@/engine/model/partTypes'
import { type ApiResult, errorMessage } from '@/net/apiResult'
import { inTable } from '@/settings'
import type { ColorMix } from './colorMix'
import type { ExteriorContext } from './editorContext'
import type { ProductActions } from './productActions'
import type { Look } from './look'
import { colorCardsOf } from './products'
import type { MenuState } from './menuState'
import {
  type AppearanceProduct,
  type CustomMenu,
  isDecal,
  type LiverySeries,
  MenuId,
  type PartType,
  type ProductBrand,
} from './types'

interface MenusDeps {
  look: Look
  menuState: MenuState
  productActions: ProductActions
  colorMix: ColorMix
  /** Called when a product type is opened. */
  onType(type: PartType): void
  onMenu(menu: CustomMenu): void
}

/** Types whose products are the same for all cars. */
const FOR_ALL_CARS: readonly number[] = [PartTypeId.WrapFilm, PartTypeId.Sticker]

const NOT_OFFERED = '该定制项目暂无授权'

const HIDDEN_IF_REDUCED: readonly number[] = [PartTypeId.RearWing, PartTypeId.BrakeCaliper]

/** Loads the lists of the product menu (types, brands, series, products) and handles taps on their entries. */
export function useMenus(editorContext: ExteriorContext, deps: MenusDeps) {
  const { ask, ui, host, edition } = editorContext
  const { look, menuState, productActions, colorMix, onType, onMenu } = deps
  const taskRunner = createTaskRunner(ui)
  /** Runs a task that loads lists. It aborts the previous one. */
  function load(work: (task: Task) => Promise<void>) {
    Object.assign(menuState, { isLoading: true, hasFailed: false })
    // Clear the colors, because they belong to another type or brand.
    menuState.select()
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
  const wasOpened = { brands: false, series: false }
  let isFirstLiveryTap = false

  const isLivery = (type?: PartType) => type?.id === PartTypeId.Livery
  const showsSeries = () => edition.livery.inSeries && menuState.menu?.id === MenuId.LiveryMenu

  function clear({ hasFailed = false } = {}) {
    Object.assign(menuState, { hasFailed, products: [], series: [] })
    menuState.select()
  }
  /** Clears the lists and shows the server's error, or `message` if the list was empty. */
  function showEmpty(task: Task, answer: ApiResult<unknown>, message: string) {
    clear({ hasFailed: !answer.ok })
    return task.stop(answer.ok ? message : errorMessage(answer))
  }

  async function loadBrands(task: Task, type: PartType) {
    const answer = await ask('getBrands', { type_id: type.id }, task)
    if (!task.isCurrent()) return
    const brands = answer.ok ? (answer.data?.list ?? []) : []
    if (!brands.length) return showEmpty(task, answer, '暂无搭配数据')
    const { brand } = menuState.pending.get(type.id) ?? look.applied.get(type.id) ?? {}
    menuState.brands = edition.brands.choice === 'never' ? brands.slice(0, 1) : brands
    menuState.brandIndex = Math.max(
      0,
      menuState.brands.findIndex(({ id }) => id === brand?.id),
    )
    const { opensFirst } = edition.brands
    const opens = opensFirst === 'always' || (opensFirst === 'ifSeveral' && brands.length > 1)
    if (opens && !wasOpened.brands) menuState.open = 'brands'
    wasOpened.brands = true
    await loadProducts(task, type, menuState.brand!)
  }

  async function loadProducts(task: Task, type: PartType, brand: ProductBrand) {
    const hasSeries = edition.livery.inSeries
    const hasOwnFilms = edition.colorMix && edition.colorMix.hasOwnFilms
    const params = {
      brand_id: brand.id,
      product_car_id: FOR_ALL_CARS.includes(type.id) ? '' : host.productId(),
      ...((hasSeries || hasOwnFilms) && { is_diy: 0 }),
      ...(hasSeries && { is_series: showsSeries() ? 1 : 0 }),
    }
    const answer = await ask(edition.products.endpoint, params, task)
    if (!task.isCurrent()) return
    const list = answer.ok ? (answer.data?.list ?? []) : []
    if (!list.length) return showEmpty(task, answer, NOT_OFFERED)
    menuState.series = []
    if (showsSeries()) {
      menuState.series = (list as LiverySeries[]).map((one) => ({ ...one, list: one.list ?? [] }))
      const currentId = menuState.pendingOrApplied(type.id)?.product.id
      const index = menuState.series.findIndex((series) => series.list.some(({ id }) => id === currentId))
      if (edition.livery.opensSeriesFirst && !wasOpened.series) menuState.open = 'series'
      wasOpened.series = true
      return void showSeries(Math.max(0, index))
    }
    menuState.products = list as AppearanceProduct[]
    if (type.id === PartTypeId.WrapFilm) colorMix.materials = menuState.products
    void selectFirst(type)
  }

  /** Selects an entry in a new list. Applies the first film only if the body has no film, color or livery yet. */
  function selectFirst(type: PartType) {
    const [first] = menuState.products
    menuState.selectCurrent(type)
    if (type.id !== PartTypeId.WrapFilm || !first || menuState.product) return
    const isUnchanged =
      !look.pickedColor &&
      !menuState.pendingOrApplied(type.id) &&
      !menuState.pendingOrApplied(PartTypeId.Livery)
    if (isUnchanged && colorCardsOf(first).length) void choose(first, 0)
    else menuState.select(first)
  }

  function showSeries(index: number, isTapped = false) {
    menuState.seriesIndex = index
    menuState.products = menuState.series[index]?.list ?? []
    const { type } = menuState
    const [first] = menuState.products
    if (!type) return
    menuState.selectCurrent(type)
    const { chosen } = edition.livery
    const keepsLivery =
      menuState.pendingOrApplied(type.id) &&
      (chosen === 'applied' || (chosen === 'firstOfTapped' && (!isTapped || !!menuState.product)))
    if (first && !keepsLivery && !colorMix.isOn) void choose(first)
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
    isFirstLiveryTap = true
    // Cancel the loading lists of the previous menu.
    taskRunner.cancel()
    const closed = { isFolded: false, open: false, isLoading: false, hasFailed: false }
    Object.assign(menuState, { menuIndex: index, panel: 'products', ...closed })
    onMenu(menu)
    if (index === 0 && colorMix.isOn) return colorMix.show()
    colorMix.isShown = false
    Object.assign(menuState, { brands: [], products: [], series: [] })
    menuState.select()
    if (menu.types.length) return openType(0)
    ui.toast(NOT_OFFERED)
  }

  /** Loads the menus. Returns true even if there are none, because suspension and scenes can still be changed. */
  async function start() {
    let hasMenus = false
    await taskRunner.run(async (task) => {
      const data = task.dataOrStop(await ask('getMenuTypes', { product_car_id: host.productId() }, task), '')
      if (!data) return
      const { isHidden = () => false, hidesLiveryByFirm } = edition.menus
      const account = host.account()
      const hidesLivery = hidesLiveryByFirm && account && inTable('exteriorQuvrin', account.factory?.id)
      const isReduced = edition.reducedFor && account && inTable(edition.reducedFor, account.factory?.id)
      const menus = isReduced
        ? (data.list ?? []).map((menu) => ({
            ...menu,
            types: menu.types.filter(({ id }) => !HIDDEN_IF_REDUCED.includes(id)),
          }))
        : (data.list ?? [])
      menuState.menus = menus.filter(
        (menu) =>
          menu.id !== MenuId.SuspensionMenu &&
          !((hidesLivery || isReduced) && menu.id === MenuId.LiveryMenu) &&
          !isHidden(menu),
      )
      hasMenus = true
      if (!menuState.menus.length) task.stop('暂未授权定制菜单')
    })
    void openMenu(0)
    return hasMenus
  }

  function setBrand(index: number) {
    const { type } = menuState
    const brand = menuState.brands[index]
    if (!type || !brand) return
    menuState.brandIndex = index
    menuState.open = false
    return load((task) => loadProducts(task, type, brand))
  }

  /** Applies a product of the current list. `card` is the index of its color, or -1 if it has none. */
  function choose(product: AppearanceProduct, card = -1) {
    const { type, brand, series, seriesIndex } = menuState
    if (type)
      return productActions.apply({
        type,
        product,
        brand,
        series: series[seriesIndex],
        cards: isLivery(type) ? [] : colorCardsOf(product),
        card,
      })
  }

  async function tapProduct(product: AppearanceProduct) {
    const { type, brand } = menuState
    if (!type) return
    const applied = look.visibleProduct(type.id)
    const isApplied = applied?.product.id === product.id
    const pending = menuState.pending.get(type.id)
    const cancelsPending = isApplied && pending && pending.product.id !== product.id
    if (isApplied && !cancelsPending && productActions.isRemovable(type)) {
      const isIgnored = isLivery(type) && edition.livery.ignoresFirstTap && isFirstLiveryTap
      if (!isIgnored) return productActions.remove(type)
      isFirstLiveryTap = false
      return
    }
    if (isLivery(type)) return choose(product)
    if (isDecal(type)) {
      // Decals need the whole body.
      if (!(await colorMix.mayLeave())) return
      colorMix.exit()
      return menuState.select(product, [])
    }
    // Only list the colors, and apply nothing yet, if another brand is applied or the body has a color from the
    // picker.
    const hasPickedColor = type.id === PartTypeId.WrapFilm && look.pickedColor
    const isBrowsing = hasPickedColor || (applied && applied.brand?.id !== brand?.id)
    const cards = colorCardsOf(product)
    if (cards.length && !isApplied && !isBrowsing) return choose(product, 0)
    // Apply the current product again: another one is pending, or a livery covers this film. Pages that load the files
    // of a film only once just paint the body below the livery then.
    const isCovered = !pending && look.applied.has(PartTypeId.Livery)
    if (isApplied && !hasPickedColor && (cancelsPending || isCovered)) return choose(product, applied.card)
    if (menuState.pendingOrApplied(type.id)?.product.id === product.id) menuState.selectCurrent(type)
    else menuState.select(product)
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
    /** Loads the failed list again. */
    retry: () => (menuState.brand ? setBrand(menuState.brandIndex) : openType(menuState.typeIndex)),
    setSeries(index: number) {
      menuState.open = false
      return showSeries(index, true)
    },
    /** Applies a livery from the search results and selects its series. */
    chooseFound(index: number, livery: AppearanceProduct) {
      menuState.seriesIndex = index
      menuState.products = menuState.series[index]?.list ?? []
      return choose(livery)
    },
    tapProduct,
    /** Applies a color of the selected product. */
    applyCard: (index: number) => menuState.product && choose(menuState.product, index),
    settled: taskRunner.settled,
  }
}
export type Menus = ReturnType<typeof useMenus>
