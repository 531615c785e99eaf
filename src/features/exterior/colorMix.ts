import { reactive } from 'vue'
import { type Task, createTaskRunner, type TaskRunner } from '@/editor/taskRunner'
import type { FilmEffect } from '@/engine/model/types'
import { NO_ANSWER, errorMessage } from '@/net/apiResult'
import { isOnDecal } from './decals'
import type { ExteriorContext } from './editorContext'
import type { Look, NamedColor } from './look'
import { debounceColorPicker } from './debounceColorPicker'
import { cardsOf, paintOf, surfaceOf } from './products'
import type { Marks, MenuState } from './menuState'
import { type AppearanceProduct, type ColorMixMode, MenuId, PartTypeId } from './types'
import type { ViewerTap, CanvasTaps } from './canvasTaps'

/** The node that holds the body in parts. */
const SPLIT_BODY = 'carBody_diy'
const NOT_FOR_PARTS = '该材质暂不支持拼色'

/** How a part of the body was coloured, as shares keep it. */
export interface PartPaint {
  json_file: string
  colorHex: string
  fresnel: FilmEffect | false
  title: string
}

/** A colour for a part, as it was tapped. */
interface Painting {
  part: string
  surface: string
  color: string
  film: FilmEffect | false
  title: string
  named: NamedColor
}

interface ColorMixDeps {
  look: Look
  menuState: MenuState
  canvasTaps: CanvasTaps
  /** The car's own meshes that can be coloured too. */
  extraParts(): string[]
  cdn(path: string): string
  openFirstMenu(): void
  /** Settles when films and body are as staff last tapped them. */
  bodyIsReady(): Promise<void>
  /** A livery can't lie on a body in parts. */
  dropLivery(): void
  /** Whatever is on its way and would make the body whole stays away. */
  stayInParts(): void
}

/** Colours the body part by part: staff tap a part, choose a film, then its colour. */
export function useColorMix({ engine, host, ask, ui, edition }: ExteriorContext, deps: ColorMixDeps) {
  const { look, menuState, canvasTaps, extraParts, cdn, openFirstMenu } = deps
  const taskRunner = createTaskRunner(ui)
  const picker = createTaskRunner(ui)
  /** Each part wears the surface that was loaded for it last. */
  const surfaces = new Map<string, string>()
  const lines = new Map<string, TaskRunner>()
  /** The part that was tapped shows itself. */
  let flashing: Promise<void> | undefined

  const mix = reactive({
    isOn: false,
    /** Its panel lies over the films; the colours stay while another menu is open. */
    isShown: false,
    modes: [] as ColorMixMode[],
    mode: -1,
    materials: [] as AppearanceProduct[],
    material: 0,
    part: undefined as string | undefined,
    painted: new Map<string, PartPaint>(),
    /** Colours on their way to parts. */
    pending: new Map<string, NamedColor>(),
    /** What a part got last. */
    color: {} as NamedColor,
    bodyPath: false as string | false,

    get marks(): Marks {
      const placeOf = (color?: NamedColor) =>
        color?.card ? menuState.cards.findIndex(({ id }) => id === color.card!.id) : -1
      const card = placeOf(mix.color)
      const loadingCard = placeOf(mix.part === undefined ? undefined : mix.pending.get(mix.part))
      return { productId: menuState.productId, card, loadingCard: loadingCard === card ? -1 : loadingCard }
    },

    /** Opens the panel, and at first puts the body in parts. */
    async open() {
      Object.assign(mix, { isOn: true, isShown: true, modes: [], mode: -1 })
      await taskRunner.run(async (task) => {
        task.showLoading('加载中')
        const question = { product_car_id: host.productId() }
        const [answer] = await Promise.all([ask('colorMix', question, task), deps.bodyIsReady()])
        if (!task.isCurrent()) return
        const film = look.applied.get(PartTypeId.WrapFilm)?.product.id
        mix.material = Math.max(
          0,
          mix.materials.findIndex(({ id }) => id === film),
        )
        showColors()
        const modes = answer.ok ? (answer.data?.list ?? []) : []
        if (!modes.length) return giveUp(task, answer.ok ? '该车型暂不支持拼色模式' : errorMessage(answer))
        mix.modes = modes
        await loadOwnFilms(task)
        if (!task.isCurrent()) return
        // The body would come apart, and lose its livery, for nothing.
        if (!mix.materials.some(liesOnParts)) return giveUp(task, NOT_FOR_PARTS)
        await split(task, 0)
      })
    },
    async setMode(index: number) {
      if (index === mix.mode) return
      if (!(await mix.mayLeave())) return
      deps.stayInParts()
      await taskRunner.run((task) => {
        task.showLoading('加载中')
        return split(task, index)
      })
    },
    setMaterial(index: number) {
      mix.material = index
      showColors()
    },
    /** Back to the panel as it was left. */
    show() {
      mix.isShown = true
      showColors()
    },
    applyCard(index: number) {
      const how = paintBy(index)
      return how && paint(how)
    },
    /** The colour before goes on coming until the finger rests: a part never waits bare for the next one. */
    pickColor(color: string) {
      const how = paintBy(color)
      if (!how) return
      return picker.run(async () => {
        await debounceColorPicker()
        return () => void paint(how)
      })
    },
    /** False when staff would rather keep the colours of the parts; true at once where there are none. */
    mayLeave(): Promise<boolean> | boolean {
      if (!edition.colorMix || !(mix.painted.size || mix.pending.size)) return true
      const content = '继续后当前拼色效果将消失，是否继续'
      return ui.confirm({ title: edition.colorMix.title, content, enter: '继续' })
    },
    exit() {
      if (!mix.isOn) return
      look.isInParts = false
      taskRunner.end()
      engine.exitColorMix()
      forget()
      canvasTaps.listen('part')
      Object.assign(mix, { isOn: false, isShown: false, mode: -1, bodyPath: false })
    },
    /** Waits for the colours that are on their way, and until no part flashes. */
    async settled() {
      await Promise.all([flashing, picker.settled()])
      for (const part of lines.values()) await part.settled()
    },
  })

  /** Without any the films of the whole body serve. */
  async function loadOwnFilms(task: Task) {
    if (!edition.colorMix || !edition.colorMix.hasOwnFilms || !menuState.brand) return
    const question = { brand_id: menuState.brand.id, product_car_id: '', is_diy: 1, is_series: 0 }
    const answer = await ask(edition.products.of, question, task)
    const films = answer.ok ? (answer.data?.list ?? []) : []
    if (!films.length || !task.isCurrent()) return
    mix.materials = films as AppearanceProduct[]
    mix.material = 0
    showColors()
  }

  const liesOnParts = (film: AppearanceProduct) =>
    cardsOf(film).some((card) => surfaceOf(edition, film, card))
  const showColors = () => menuState.mark(mix.materials[mix.material])

  function forget() {
    for (const own of [picker, ...lines.values()]) own.end()
    surfaces.clear()
    mix.painted.clear()
    mix.pending.clear()
    Object.assign(mix, { part: undefined, color: {} })
  }

  function giveUp(task: Task, word: string) {
    task.stop(word)
    mix.exit()
    openFirstMenu()
  }

  async function split(task: Task, index: number) {
    const { model_path } = mix.modes[index]!
    const end = await engine.enterColorMix(model_path, extraParts())
    if (!task.isCurrent() || end === 'overtaken') return
    if (end === 'failed') return mix.mode < 0 ? giveUp(task, NO_ANSWER) : task.stop(NO_ANSWER)
    deps.dropLivery()
    forget()
    look.isInParts = true
    Object.assign(mix, { mode: index, bodyPath: cdn(model_path) })
    canvasTaps.listen('part', pick)
  }

  async function pick(tap: ViewerTap) {
    if (menuState.menu?.id !== MenuId.ColorChangeMenu) return
    // A decal lies exactly on the part below it.
    const hit = engine.pick(tap, 'all').find((one) => !isOnDecal(one))
    if (!hit || !(hit.parent === SPLIT_BODY || extraParts().includes(hit.mesh))) return
    mix.part = hit.mesh
    const own = (flashing = engine.flash(hit.mesh))
    await own
    if (flashing === own) flashing = undefined
  }

  /** What a card of the chosen film, or a colour of the picker, makes of the part that was tapped. */
  function paintBy(by: number | string): Painting | undefined {
    const { part } = mix
    const material = mix.materials[mix.material]
    if (!part) ui.toast('请先选中部位')
    if (!part || !material) return
    const card = typeof by === 'number' ? cardsOf(material)[by] : undefined
    const surface = surfaceOf(edition, material, card)
    if (!surface) return void ui.toast(card ? NOT_FOR_PARTS : '该材质暂不支持自选颜色')
    const { isIos } = host.launch()
    const { color, film } = card
      ? paintOf(card, { isIos, hasLaser: edition.hasLaser })
      : { color: String(by), film: false as const }
    return {
      part,
      surface,
      color,
      film,
      title: card?.title ?? color,
      named: card ? { card } : { free: color },
    }
  }

  function paint({ part, surface, color, film, title, named }: Painting) {
    picker.end()
    deps.stayInParts()
    mix.pending.set(part, named)
    if (!lines.has(part)) lines.set(part, createTaskRunner(ui))
    return lines.get(part)!.run(async (task) => {
      const isWorn = surfaces.get(part) === surface
      // Should another colour be tapped meanwhile, nobody knows which surface the part has.
      if (!isWorn) surfaces.delete(part)
      const end = isWorn ? 'shown' : await engine.applyMaterial(part, surface)
      if (!task.isCurrent()) return
      mix.pending.delete(part)
      if (end === 'failed') task.stop(NO_ANSWER)
      if (end !== 'shown') return
      return () => {
        surfaces.set(part, surface)
        engine.paint(part, color, film, title)
        mix.painted.set(part, { json_file: cdn(surface), colorHex: color, fresnel: film, title })
        mix.color = named
      }
    })
  }

  return mix
}
export type ColorMix = ReturnType<typeof useColorMix>
