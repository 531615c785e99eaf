import { computed, reactive, shallowRef } from 'vue'
import { useSearch } from '@/editor/search'
import { createTaskRunner } from '@/editor/taskRunner'
import { LEAVING } from '@/editor/ui'
import { NO_ANSWER } from '@/net/apiResult'
import { type AccountTable, inTable } from '@/settings'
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
import { type ExteriorCarProduct, PartTypeId } from './types'
import { useCanvasTaps } from './canvasTaps'

interface Options extends ExteriorContext {
  /** The full address of a file on the CDN. */
  cdn(path: string): string
}

const namesOf = (text?: string | null) => text?.split(',').filter(Boolean) ?? []

/** The exterior editor without its looks: everything that staff can do, and what there is to show. */
export function useExteriorEditor({ cdn, ...editorContext }: Options) {
  const { engine, host, ask, ui, edition } = editorContext
  const car = shallowRef<ExteriorCarProduct>()
  const logo = shallowRef<string | false>(false)
  const canvasTaps = useCanvasTaps()
  const taskRunner = createTaskRunner(ui)
  const look = useExteriorLook()
  const menuState = useMenuState(look, () => (colorMix.isShown ? colorMix.marks : undefined))
  const stance = useSuspension(editorContext, () => car.value)
  const scenes = useScenes(editorContext, cdn)
  const colorMix = useColorMix(editorContext, {
    look,
    menuState,
    canvasTaps,
    cdn,
    extraParts: () => namesOf(car.value?.diy_part),
    openFirstMenu: () => void menus.openMenu(0),
    async bodyIsReady() {
      await menus.settled()
      await dressing.settled({ withLivery: false })
    },
    dropLivery: () => dressing.drop(PartTypeId.Livery),
    stayInParts: () => dressing.stayInParts(),
  })
  function leaveColorMix() {
    const { isShown } = colorMix
    colorMix.exit()
    if (isShown) void menus.openMenu(0)
  }
  const dressing = useProductActions(editorContext, {
    look,
    menuState,
    stance,
    mayLeaveColorMix: colorMix.mayLeave,
    /** A colour-mix that was opened since and has no parts yet goes on. */
    makeWhole: () => look.isInParts && leaveColorMix(),
  })
  const decals = useDecals(editorContext, menuState, canvasTaps)
  const menus = useMenus(editorContext, {
    look,
    menuState,
    dressing,
    colorMix,
    onType(type) {
      decals.arm(type)
      const pose = edition.camera?.types[type.id]
      if (pose) engine.pose(pose)
    },
    onMenu({ id }) {
      decals.arm()
      if (edition.decals.leftBy?.includes(id)) decals.removeAll()
    },
  })
  /** Waits for all that is on its way to the car: lists may bring their first film or livery. */
  async function settled() {
    for (const part of [menus, dressing, colorMix]) await part.settled()
  }
  const prices = usePriceList(editorContext, { look, isMixing: () => colorMix.isOn, settled })
  const shown = { look, colorMix, scenes, prices, car: () => car.value, logo: () => logo.value, settled }
  const share = useExteriorShare(editorContext, shown)
  /** The colour on offer that the car wears, or in the colour-mix a part of it. */
  const color = computed<NamedColor>(() => {
    if (colorMix.isShown) return colorMix.color
    const free = look.pickedColor
    return free ? { free } : { card: menuState.card }
  })
  const photos = usePhotos(editorContext, () => color.value.card)
  const formula = useFormula(editorContext, () => color.value.card)

  const liverySearch = useSearch(
    (text) =>
      menuState.series.flatMap(({ title, list }, index) => {
        const found = list.filter((livery) => livery.title.includes(text))
        return found.length ? [{ index, title, list: found }] : []
      }),
    ui.toast,
  )
  const colorSearch = useSearch(
    (text) => menuState.cards.flatMap((card, index) => (card.title.includes(text) ? [{ index, card }] : [])),
    ui.toast,
  )

  const view = reactive({ isClear: false, isRotating: false, quality: 1 })
  const firm = computed(() => {
    const account = host.account()
    return account ? account.factory : undefined
  })
  const isIn = (table: AccountTable) => inTable(table, firm.value?.id)
  const isReduced = computed(() => !!edition.reducedFor && isIn(edition.reducedFor))
  /** What the account may see. */
  const may = computed(() => ({
    service:
      !isReduced.value &&
      (edition.tools.service === 'always' ||
        (edition.tools.service === 'byAccount' && Number(firm.value?.show_service) === 1)),
    scenes: !edition.scenes.isHidden && !isReduced.value,
    films: !isReduced.value,
    suspension:
      !isReduced.value &&
      (edition.menus.suspension === 'always' ||
        (edition.menus.suspension === 'byAccount' && Number(firm.value?.show_suspension) === 1)),
    priceList: edition.prices !== 'none' && isIn('exteriorTest'),
    pickColors:
      edition.colors.picker === 'always' ||
      (edition.colors.picker === 'byAccount' && !isIn('exteriorNoPicker')),
  }))

  let isCarShown = false
  /** Whether the colours on offer are for the body, or for parts of it. */
  const isPainting = computed(() => colorMix.isShown || menuState.type?.id === PartTypeId.WrapFilm)

  return reactive({
    edition,
    launch: host.launch(),
    car,
    logo,
    look,
    menuState,
    stance,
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
    may,
    isPainting,
    color,
    /** From the account's car to the first colour on it. True when staff can begin. */
    async start(): Promise<boolean> {
      // What failed after the car had come is tried again below it.
      if (isCarShown) return menus.start()
      await taskRunner.run(async (task) => {
        const question = { product_id: host.productId() }
        const data = task.dataOrStop(await ask('getVrPartsAndOthers', question, task))
        if (!data) return
        const { product, appearance_logo_path: badge } = data
        car.value = product
        logo.value = badge ? cdn(badge) : false
        if (!(await scenes.load(task))) return
        const { local } = host.launch()
        const end = await engine.start({
          model: local ? local.model : cdn(product.model_path ?? ''),
          modelSize: Number(product.model_size) || 0,
          materials: local ? local.materials : cdn(product.json_file_path ?? ''),
          scene: scenes.config,
          logo: logo.value,
        })
        if (!task.isCurrent()) return
        if (end !== 'shown') return task.stop(NO_ANSWER)
        if (edition.camera) {
          engine.pose(edition.camera.start)
          engine.offset(edition.camera.aside, 0, 0)
        }
        isCarShown = true
      })
      return isCarShown && menus.start()
    },
    applyCard: (index: number) => (colorMix.isShown ? colorMix : menus).applyCard(index),
    pickColor: (color: string) => (colorMix.isShown ? colorMix : dressing).pickColor(color),
    async leaveColorMix() {
      if (await colorMix.mayLeave()) leaveColorMix()
    },
    goShare: (type: 0 | 1) => (host.share ? host.share(type) : share.goShare(type)),
    photograph: share.takeSnapshot,
    planId: share.planId,
    toListPage: share.toListPage,
    async back() {
      // A car that staff have put nothing on has nothing to lose.
      if (!look.applied.size && !look.pickedColor && !decals.placed.size) return host.leave()
      if (await ui.confirm(LEAVING)) host.leave()
    },
    setRotate() {
      view.isRotating = !view.isRotating
      engine.rotate(view.isRotating)
    },
    setAccuracy(share: number) {
      view.quality = share
      engine.setAccuracy(share)
    },
  })
}
export type ExteriorEditor = ReturnType<typeof useExteriorEditor>
