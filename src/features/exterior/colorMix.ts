import { reactive } from 'vue'
import { type Task, createTaskRunner, type TaskRunner } from '@/editor/taskRunner'
import { PartTypeId } from '@/engine/model/partTypes'
import type { FilmEffect } from '@/engine/model/types'
import { cdnAddress } from '@/net/address'
import { NETWORK_ERROR, errorMessage } from '@/net/apiResult'
import { isOnDecal } from './decals'
import type { ExteriorContext } from './editorContext'
import type { Look, NamedColor } from './look'
import { debounceColorPicker } from './debounceColorPicker'
import { colorCardsOf, paintOf, materialFileOf } from './products'
import type { Marks, MenuState } from './menuState'
import { type AppearanceProduct, type ColorMixMode, MenuId } from './types'
import type { CanvasTap, CanvasTaps } from './canvasTaps'

/** Name of the node that contains the parts of the split body. */
const SPLIT_BODY = 'carBody_diy'
const NO_MODES = '该车型暂不支持拼色模式'
const NOT_FOR_PARTS = '该材质暂不支持拼色'

/** Material and color of a part, as stored in shares. */
export interface PartPaint {
  json_file: string
  colorHex: string
  fresnel: FilmEffect | false
  title: string
}

/** A part with the material and color that were chosen for it. */
interface PartPaintChoice {
  part: string
  materialFile: string
  color: string
  film: FilmEffect | false
  title: string
  namedColor: NamedColor
}

interface ColorMixDeps {
  look: Look
  menuState: MenuState
  canvasTaps: CanvasTaps
  /** Names of further meshes of the car that can be colored. */
  extraParts(): string[]
  openFirstMenu(): void
  /** Waits for all pending products except liveries, which the color-mix removes. */
  waitForBody(): Promise<void>
  /** Called when the body is split, because liveries need the whole body. */
  removeLivery(): void
  /** Cancels pending products that would restore the whole body. */
  keepBodySplit(): void
}

/** The color-mix: staff tap a part of the body, then choose its film and color. */
export function useColorMix({ engine, host, ask, ui, edition }: ExteriorContext, deps: ColorMixDeps) {
  const { look, menuState, canvasTaps, extraParts, openFirstMenu } = deps
  const taskRunner = createTaskRunner(ui)
  const pickerTaskRunner = createTaskRunner(ui)
  /** Material file that is applied to each part. */
  const materialFiles = new Map<string, string>()
  const runnersByPart = new Map<string, TaskRunner>()
  /** Resolves when the tapped part has stopped flashing. */
  let flashing: Promise<void> | undefined

  const mix = reactive({
    isOn: false,
    /** True while its panel is open. The colors of the parts also stay while another menu is open. */
    isShown: false,
    modes: [] as ColorMixMode[],
    mode: -1,
    materials: [] as AppearanceProduct[],
    material: 0,
    part: undefined as string | undefined,
    painted: new Map<string, PartPaint>(),
    /** Colors that are still loading, by part. */
    pending: new Map<string, NamedColor>(),
    /** The color that was applied last. */
    color: {} as NamedColor,
    bodyPath: false as string | false,

    get marks(): Marks {
      const cardIndexOf = (color?: NamedColor) =>
        color?.card ? menuState.cards.findIndex(({ id }) => id === color.card!.id) : -1
      const card = cardIndexOf(mix.color)
      const loadingCard = cardIndexOf(mix.part === undefined ? undefined : mix.pending.get(mix.part))
      return { productId: menuState.productId, card, loadingCard: loadingCard === card ? -1 : loadingCard }
    },

    /** Opens the panel and splits the body. */
    async open() {
      Object.assign(mix, { isOn: true, isShown: true, modes: [], mode: -1 })
      const load = async (task: Task) => {
        task.showLoading('加载中')
        const params = { product_car_id: host.productId() }
        const [answer] = await Promise.all([ask('colorMix', params, task), deps.waitForBody()])
        if (!task.isCurrent()) return
        const film = look.applied.get(PartTypeId.WrapFilm)?.product.id
        mix.material = Math.max(
          0,
          mix.materials.findIndex(({ id }) => id === film),
        )
        showColors()
        const modes = answer.ok ? (answer.data?.list ?? []) : []
        if (!modes.length) return exitWithMessage(task, answer.ok ? NO_MODES : errorMessage(answer, NO_MODES))
        mix.modes = modes
        await loadPartFilms(task)
        if (!task.isCurrent()) return
        // Check this before splitting the body, because that removes the livery.
        if (!mix.materials.some(isForParts)) return exitWithMessage(task, NOT_FOR_PARTS)
        await split(task, 0)
      }
      await taskRunner.runCancellable(load, () => mix.isOn && leave())
    },
    async setMode(index: number) {
      if (index === mix.mode) return
      if (!(await mix.mayLeave())) return
      deps.keepBodySplit()
      await taskRunner.run((task) => split(task, index))
    },
    setMaterial(index: number) {
      mix.material = index
      showColors()
    },
    /** Opens the panel again, with the films and parts as before. */
    show() {
      mix.isShown = true
      showColors()
    },
    applyCard(index: number) {
      const choice = choosePaint(index)
      return choice && paint(choice)
    },
    /** The previous color continues to load until the debounce ends, so that the part always gets a color. */
    pickColor(color: string) {
      const choice = choosePaint(color)
      if (!choice) return
      return pickerTaskRunner.run(async () => {
        await debounceColorPicker()
        return () => void paint(choice)
      })
    },
    /** Asks whether the colors of the parts may be lost. Returns true without asking if there are none. */
    mayLeave(): Promise<boolean> | boolean {
      if (!edition.colorMix || !(mix.painted.size || mix.pending.size)) return true
      const content = '继续后当前拼色效果将消失，是否继续'
      return ui.confirm({ title: edition.colorMix.title, content, enter: '继续' })
    },
    exit() {
      if (!mix.isOn) return
      look.isBodySplit = false
      taskRunner.cancel()
      engine.exitColorMix()
      resetParts()
      canvasTaps.listen('part')
      Object.assign(mix, { isOn: false, isShown: false, mode: -1, bodyPath: false })
    },
    /** Waits until all pending colors are applied and no part is flashing. */
    async settled() {
      await Promise.all([flashing, pickerTaskRunner.settled()])
      for (const part of runnersByPart.values()) await part.settled()
    },
  })

  /** Loads the films for parts if this page has a separate list. If that is empty, the films of the whole body stay. */
  async function loadPartFilms(task: Task) {
    if (!edition.colorMix || !edition.colorMix.hasOwnFilms || !menuState.brand) return
    const params = { brand_id: menuState.brand.id, product_car_id: '', is_diy: 1 }
    const answer = await ask(edition.products.endpoint, params, task)
    const films = answer.ok ? (answer.data?.list ?? []) : []
    if (!films.length || !task.isCurrent()) return
    mix.materials = films as AppearanceProduct[]
    mix.material = 0
    showColors()
  }

  const isForParts = (film: AppearanceProduct) =>
    colorCardsOf(film).some((card) => materialFileOf(edition, film, card))
  const showColors = () => menuState.select(mix.materials[mix.material])

  function resetParts() {
    for (const runner of [pickerTaskRunner, ...runnersByPart.values()]) runner.cancel()
    materialFiles.clear()
    mix.painted.clear()
    mix.pending.clear()
    Object.assign(mix, { part: undefined, color: {} })
  }

  function exitWithMessage(task: Task, message: string) {
    task.stop(message)
    leave()
  }
  function leave() {
    mix.exit()
    openFirstMenu()
  }

  async function split(task: Task, index: number) {
    const { model_path } = mix.modes[index]!
    const loading = engine.enterColorMix(model_path, extraParts())
    // The engine has opened its own loading overlay.
    task.closeLoading()
    const result = await loading
    if (!task.isCurrent()) return
    if (result !== 'shown') {
      // Otherwise the back key has ended the loading.
      const message = result === 'failed' ? NETWORK_ERROR : ''
      return mix.mode < 0 ? exitWithMessage(task, message) : task.stop(message)
    }
    deps.removeLivery()
    resetParts()
    look.isBodySplit = true
    Object.assign(mix, { mode: index, bodyPath: cdnAddress(model_path) })
    canvasTaps.listen('part', selectPart)
  }

  async function selectPart(tap: CanvasTap) {
    if (menuState.menu?.id !== MenuId.ColorChangeMenu) return
    // Ignore decals: the tap is for the part below.
    const hit = engine.pick(tap, 'all').find((one) => !isOnDecal(one))
    if (!hit || !(hit.parent === SPLIT_BODY || extraParts().includes(hit.mesh))) return
    mix.part = hit.mesh
    const flash = (flashing = engine.flash(hit.mesh))
    await flash
    if (flashing === flash) flashing = undefined
  }

  /**
   * Combines the tapped part with a color: the index of a card or a hex value. Returns undefined, after a message, if
   * that isn't possible.
   */
  function choosePaint(cardOrColor: number | string): PartPaintChoice | undefined {
    const { part } = mix
    const material = mix.materials[mix.material]
    if (!part) ui.toast('请先选中部位')
    if (!part || !material) return
    const card = typeof cardOrColor === 'number' ? colorCardsOf(material)[cardOrColor] : undefined
    const materialFile = materialFileOf(edition, material, card)
    if (!materialFile) return void ui.toast(card ? NOT_FOR_PARTS : '该材质暂不支持自选颜色')
    const { isIos } = host.launch()
    const { color, film } = card
      ? paintOf(card, { isIos, hasLaser: edition.hasLaser })
      : { color: String(cardOrColor), film: false as const }
    return {
      part,
      materialFile,
      color,
      film,
      title: card?.title ?? color,
      namedColor: card ? { card } : { pickedColor: color },
    }
  }

  function paint({ part, materialFile, color, film, title, namedColor }: PartPaintChoice) {
    pickerTaskRunner.cancel()
    deps.keepBodySplit()
    mix.pending.set(part, namedColor)
    if (!runnersByPart.has(part)) runnersByPart.set(part, createTaskRunner(ui))
    return runnersByPart.get(part)!.run(async (task) => {
      const isApplied = materialFiles.get(part) === materialFile
      // Forget the applied file now. If another color is tapped while this one loads, it isn't known which one is
      // applied.
      if (!isApplied) materialFiles.delete(part)
      const result = isApplied ? 'shown' : await engine.applyMaterial(part, materialFile)
      if (!task.isCurrent()) return
      mix.pending.delete(part)
      if (result === 'failed') task.stop(NETWORK_ERROR)
      if (result !== 'shown') return
      return () => {
        materialFiles.set(part, materialFile)
        engine.paint(part, color, film, title)
        mix.painted.set(part, { json_file: cdnAddress(materialFile), colorHex: color, fresnel: film, title })
        mix.color = namedColor
      }
    })
  }

  return mix
}
export type ColorMix = ReturnType<typeof useColorMix>
