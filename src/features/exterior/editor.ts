/*
 * Builds the exterior editor from its parts and joins them into one reactive object for the
 * components. The parts share the look, the menu state and the canvas taps, and several reach each
 * other through callbacks because they need one that is created later. start() loads the product,
 * then the scene, then the car, and only then the menus. Color choices go to the color-mix while
 * it is shown, otherwise to the menus or the product actions. Price list and share receive
 * settled() to wait for pending products.
 */
import { computed, reactive, shallowRef } from 'vue'
import { useSearch } from '@/editor/search'
import { createTaskRunner } from '@/editor/taskRunner'
import { LEAVE_CONFIRMATION } from '@/editor/ui'
import { PartTypeId } from '@/engine/model/partTypes'
import { cdnAddress } from '@/net/address'
import { NETWORK_ERROR } from '@/net/apiResult'
import { type FirmTable, inTable } from '@/settings'
import { useColorMix } from './colorMix'
import { useDecals } from './decals'
import type { ExteriorContext } from './editorContext'
import { useProductActions } from './productActions'
import { useFormula } from './formula'
import { type NamedColor, useExteriorLook } from './look'
import { useMenus } from './menus'
import { usePhotos } from './photos'
import { usePriceList } from './prices'
import { useScenes } from './scenes'
import { useExteriorShare } from './share'
import { useMenuState } from './menuState'
import { useSuspension } from './suspension'
import type { ExteriorCarProduct } from './types'
import { useCanvasTaps } from './canvasTaps'

/**
 * Null, undefined and '' all give an empty list, and empty names are dropped: 'door,,lip' becomes
 * ['door', 'lip'].
 */
const splitNames = (text?: string | null) => text?.split(',').filter(Boolean) ?? []

/** State and actions of the exterior editor, without its components. */
export function useExteriorEditor(editorContext: ExteriorContext) {
  const { engine, host, ask, ui, edition } = editorContext
  const car = shallowRef<ExteriorCarProduct>()
  const logo = shallowRef<string | false>(false)
  const canvasTaps = useCanvasTaps()
  const taskRunner = createTaskRunner(ui)
  const look = useExteriorLook()
  // The callback names colorMix before its declaration below, so it must not be called during
  // setup: reading a const that early throws a ReferenceError.
  const menuState = useMenuState(look, () => (colorMix.isShown ? colorMix.marks : undefined))
  const suspension = useSuspension(editorContext, () => car.value)
  const scenes = useScenes(editorContext)
  // menus and productActions don't exist yet at this point, so the options wrap them in functions
  // that look them up when called.
  const colorMix = useColorMix(editorContext, {
    look,
    menuState,
    canvasTaps,
    extraParts: () => splitNames(car.value?.diy_part),
    openFirstMenu: () => void menus.openMenu(0),
    async waitForBody() {
      await menus.settled()
      await productActions.settled({ withLivery: false })
    },
    removeLivery: () => productActions.clearType(PartTypeId.Livery),
    keepBodySplit: () => productActions.keepBodySplit(),
  })
  // Reads isShown before exit(), so the answer dates from before leaving. Menu 0 opens only in
  // place of a visible color-mix; otherwise the open menu stays.
  function leaveColorMix() {
    const { isShown } = colorMix
    colorMix.exit()
    if (isShown) void menus.openMenu(0)
  }
  // Must come after colorMix, whose mayLeave is read right here, while colorMix reaches
  // productActions only in later calls.
  const productActions = useProductActions(editorContext, {
    look,
    menuState,
    suspension,
    mayLeaveColorMix: colorMix.mayLeave,
    /** Doesn't exit a color-mix that is still loading its parts, because the body isn't split yet. */
    restoreWholeBody: () => look.isBodySplit && leaveColorMix(),
  })
  const decals = useDecals(editorContext, menuState, canvasTaps)
  const menus = useMenus(editorContext, {
    look,
    menuState,
    productActions,
    colorMix,
    onType(type) {
      decals.listenForTaps(type)
      // Types without a pose in the edition leave the camera where it is.
      const pose = edition.camera?.types[type.id]
      if (pose) engine.pose(pose)
    },
    onMenu({ id }) {
      decals.listenForTaps()
      if (edition.decals.removedByMenus?.includes(id)) decals.removeAll()
    },
  })
  /**
   * Waits until all pending products are applied. Menus come first, because a list may apply its first film or livery.
   */
  async function settled() {
    // Awaits one part after the other; Promise.all would ask productActions before the menus had
    // handed over their last product.
    for (const part of [menus, productActions, colorMix]) await part.settled()
  }
  const prices = usePriceList(editorContext, { look, isMixing: () => colorMix.isOn, settled })
  // car and logo are passed as functions because start() fills them only after this setup has run.
  const source = { look, colorMix, scenes, prices, car: () => car.value, logo: () => logo.value, settled }
  const share = useExteriorShare(editorContext, source)
  /** The current color: of the selected product, or of the part that was colored last in the color-mix. */
  const color = computed<NamedColor>(() => {
    if (colorMix.isShown) return colorMix.color
    const pickedColor = look.pickedColor
    // A picked color hides the card, so photos and formula then get undefined as their card.
    return pickedColor ? { pickedColor } : { card: menuState.card }
  })
  const photos = usePhotos(editorContext, () => color.value.card)
  const formula = useFormula(editorContext, () => color.value.card)

  // index is the position in menuState.series, not among the results: if only the second of two
  // series has a match, its entry has index 1. Liveries without a title never match.
  const liverySearch = useSearch(
    (text) =>
      menuState.series.flatMap(({ title, list }, index) => {
        const found = list.filter((livery) => livery.title?.includes(text))
        return found.length ? [{ index, title, list: found }] : []
      }),
    ui.toast,
  )
  const colorSearch = useSearch(
    (text) => menuState.cards.flatMap((card, index) => (card.title?.includes(text) ? [{ index, card }] : [])),
    ui.toast,
  )

  const view = reactive({ isClear: false, isRotating: false, accuracy: 1 })
  // Undefined without an account. The 'byFirm' checks for service and suspension then compare NaN
  // with 1 and fail, while a flag sent as 1 or '1' passes.
  const firm = computed(() => {
    const account = host.account()
    return account ? account.factory : undefined
  })
  // The tables work in both directions: the price list needs the firm to be in 'exteriorTest', but
  // a 'byFirm' picker is withheld from firms in 'exteriorNoPicker'.
  const isFirmIn = (table: FirmTable) => inTable(table, firm.value?.id)
  const isReduced = computed(() => !!edition.reducedFor && isFirmIn(edition.reducedFor))
  /** Features that the account may use. */
  const allowed = computed(() => ({
    service:
      !isReduced.value &&
      (edition.tools.service === 'always' ||
        (edition.tools.service === 'byFirm' && Number(firm.value?.show_service) === 1)),
    scenes: !edition.scenes.isHidden && !isReduced.value,
    films: !isReduced.value,
    suspension:
      !isReduced.value &&
      (edition.menus.suspension === 'always' ||
        (edition.menus.suspension === 'byFirm' && Number(firm.value?.show_suspension) === 1)),
    priceList: edition.prices !== 'none' && isFirmIn('exteriorTest'),
    pickColors:
      edition.colors.picker === 'always' ||
      (edition.colors.picker === 'byFirm' && !isFirmIn('exteriorNoPicker')),
  }))

  // Set once the engine has shown the car, so that a repeated start() doesn't load it again.
  let isCarShown = false
  /** True if the listed colors are for the body or its parts, not for an accessory. */
  const isPainting = computed(() => colorMix.isShown || menuState.type?.id === PartTypeId.WrapFilm)

  // reactive() unwraps the refs and computed values, so callers read editor.car without .value.
  // Copying a property into a variable takes its current value and loses later updates.
  return reactive({
    edition,
    launch: host.launch(),
    car,
    logo,
    look,
    menuState,
    suspension,
    scenes,
    colorMix,
    decals,
    menus,
    prices,
    photos,
    formula,
    liverySearch,
    colorSearch,
    canvasTaps,
    view,
    allowed,
    isPainting,
    color,
    /** Loads the car, its scene and the menus. Returns true if the editor can be used. */
    async start(): Promise<boolean> {
      // The car has loaded before, so only the menus failed.
      if (isCarShown) return menus.start()
      await taskRunner.run(async (task) => {
        const params = { product_id: host.productId() }
        const data = task.dataOrStop(await ask('getVrPartsAndOthers', params, task))
        if (!data) return
        const { product, appearance_logo_path: logoPath } = data
        car.value = product
        logo.value = cdnAddress(logoPath) || false
        // Has to finish before engine.start(), which receives scenes.config.
        if (!(await scenes.load(task))) return
        const { local } = host.launch()
        // Files saved on the tablet win over the CDN. A missing or non-numeric model_size becomes
        // 0 instead of NaN.
        const result = await engine.start({
          model: local ? local.model : cdnAddress(product.model_path),
          modelSize: Number(product.model_size) || 0,
          materials: local ? local.materials : cdnAddress(product.json_file_path),
          scene: scenes.config,
          logo: logo.value,
        })
        // engine.start() doesn't receive the task, so it can finish after the task is no longer
        // current. Such a late result must neither move the camera nor report an error.
        if (!task.isCurrent()) return
        if (result !== 'shown') return task.stop(NETWORK_ERROR)
        if (edition.camera) {
          engine.pose(edition.camera.start)
          engine.offset(edition.camera.offset, 0, 0)
        }
        isCarShown = true
      })
      // Each early return above leaves isCarShown false, so the menus don't start without a car
      // and the caller gets false.
      return isCarShown && menus.start()
    },
    applyCard: (index: number) => (colorMix.isShown ? colorMix : menus).applyCard(index),
    pickColor: (color: string) => (colorMix.isShown ? colorMix : productActions).pickColor(color),
    // The call inside reaches the function declared above, not this method, because a method's
    // name is no variable in its own body. It runs only after mayLeave() agrees.
    async leaveColorMix() {
      if (await colorMix.mayLeave()) leaveColorMix()
    },
    goShare: (type: 0 | 1) => (host.share ? host.share(type) : share.goShare(type)),
    takeSnapshot: share.takeSnapshot,
    planId: share.planId,
    toListPage: share.toListPage,
    async back() {
      // Zero sizes and no picked color count as unchanged. If the host has no hasInteriorLook, the
      // optional call gives undefined, and an unchanged editor closes without a question.
      const isChanged = look.applied.size || look.pickedColor || decals.placed.size
      // Without a look there is nothing to lose, so don't ask.
      if (!isChanged && !host.hasInteriorLook?.()) return host.leave()
      if (await ui.confirm(LEAVE_CONFIRMATION)) host.leave()
    },
    setRotate() {
      view.isRotating = !view.isRotating
      engine.rotate(view.isRotating)
    },
    setAccuracy(factor: number) {
      view.accuracy = factor
      engine.setAccuracy(factor)
    },
  })
}
export type ExteriorEditor = ReturnType<typeof useExteriorEditor>
