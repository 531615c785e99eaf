import { reactive } from 'vue'
import { latest } from '@/base/latest'
import { type Task, taskLine } from '@/editor/taskLine'
import type { FilmEffect } from '@/engine/model/types'
import { NO_ANSWER, wordOf } from '@/net/reply'
import type { ExteriorDesk } from './desk'
import type { Look, NamedColor } from './look'
import { cardsOf, paintOf, surfaceOf } from './products'
import type { Shelf } from './shelf'
import { type AppearanceProduct, type ColorMixMode, MenuId, PartTypeId } from './types'
import type { ViewerTap, ViewerTaps } from './viewerTaps'

/** The node that holds the body in parts. */
const SPLIT_BODY = 'carBody_diy'

/** How a part of the body was coloured, as shares keep it. */
export interface PartPaint {
  json_file: string
  colorHex: string
  fresnel: FilmEffect | false
  title: string
}

interface Around {
  look: Look
  shelf: Shelf
  taps: ViewerTaps
  /** The car's own meshes that can be coloured too. */
  extraParts(): string[]
  cdn(path: string): string
  openFirstMenu(): void
}

/** Colours the body part by part: staff tap a part, choose a film, then its colour. */
export function useColorMix({ engine, host, ask, ui, edition }: ExteriorDesk, around: Around) {
  const { look, shelf, taps, extraParts, cdn, openFirstMenu } = around
  const line = taskLine(ui)
  /** Each part wears the surface that was loaded for it last. */
  const surfaces = new Map<string, string>()
  const choices = new Map<string, ReturnType<typeof latest>>()
  let isFlashing = false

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
    /** What a part got last. */
    color: {} as NamedColor,
    bodyPath: false as string | false,

    /** Opens the panel, and at first puts the body in parts. */
    async open() {
      Object.assign(mix, { isOn: true, isShown: true, modes: [], mode: -1 })
      const film = look.worn.get(PartTypeId.WrapFilm)?.product.id
      mix.material = Math.max(
        0,
        mix.materials.findIndex(({ id }) => id === film),
      )
      showColors()
      await line.run(async (task) => {
        task.busy('加载中')
        const answer = await ask('colorMix', { product_car_id: host.productId() }, task)
        if (!task.isCurrent()) return
        const modes = answer.ok ? (answer.data?.list ?? []) : []
        if (!modes.length) return giveUp(task, answer.ok ? '该车型暂不支持拼色模式' : wordOf(answer))
        mix.modes = modes
        await loadOwnFilms(task)
        if (!task.isCurrent()) return
        await split(task, 0)
      })
    },
    setMode(index: number) {
      if (index === mix.mode) return
      return line.run((task) => {
        task.busy('加载中')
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
    applyCard: (index: number) => paint(index),
    pickColor: (color: string) => paint(color),
    exit() {
      if (!mix.isOn) return
      look.isInParts = false
      line.end()
      engine.exitColorMix()
      forget()
      taps.listen('part')
      Object.assign(mix, { isOn: false, isShown: false, mode: -1, bodyPath: false })
    },
  })

  /** Without any the films of the whole body serve. */
  async function loadOwnFilms(task: Task) {
    if (!edition.colorMix || !edition.colorMix.hasOwnFilms || !shelf.brand) return
    const question = { brand_id: shelf.brand.id, product_car_id: '', is_diy: 1, is_series: 0 }
    const answer = await ask(edition.products.of, question, task)
    const films = answer.ok ? (answer.data?.list ?? []) : []
    if (!films.length || !task.isCurrent()) return
    mix.materials = films as AppearanceProduct[]
    mix.material = 0
    showColors()
  }

  function showColors() {
    const material = mix.materials[mix.material]
    const cards = material ? cardsOf(material) : []
    shelf.mark(
      material,
      cards,
      cards.findIndex(({ id }) => id === mix.color.card?.id),
    )
  }

  function forget() {
    for (const choice of choices.values()) choice.end()
    surfaces.clear()
    mix.painted.clear()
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
    if (look.worn.has(PartTypeId.Livery)) {
      engine.undrape()
      look.takeOff(PartTypeId.Livery)
    }
    forget()
    look.isInParts = true
    Object.assign(mix, { mode: index, bodyPath: cdn(model_path) })
    shelf.cardIndex = -1
    taps.listen('part', pick)
  }

  async function pick(tap: ViewerTap) {
    if (isFlashing || shelf.menu?.id !== MenuId.ColorChangeMenu) return
    const [hit] = engine.pick(tap, 'all')
    if (!hit || !(hit.parent === SPLIT_BODY || extraParts().includes(hit.mesh))) return
    mix.part = hit.mesh
    isFlashing = true
    await engine.flash(hit.mesh)
    isFlashing = false
  }

  /** With a card of the chosen film, or with a colour of the picker. */
  async function paint(by: number | string) {
    const { part } = mix
    const material = mix.materials[mix.material]
    if (!part) return ui.toast('请先选中部位')
    if (!material) return
    const card = typeof by === 'number' ? cardsOf(material)[by] : undefined
    const surface = surfaceOf(edition, material, card)
    if (!surface) return
    const { isIos } = host.launch()
    const { color, film } = card
      ? paintOf(card, { isIos, hasLaser: edition.hasLaser })
      : { color: String(by), film: false as const }
    const title = card?.title ?? color
    const before = shelf.cardIndex
    shelf.cardIndex = typeof by === 'number' ? by : -1

    if (!choices.has(part)) choices.set(part, latest())
    const { isCurrent } = choices.get(part)!.next()
    if (surfaces.get(part) !== surface) {
      const end = await engine.wear(part, surface)
      if (!isCurrent() || end === 'overtaken') return
      if (end === 'failed') {
        shelf.cardIndex = before
        return ui.toast(NO_ANSWER)
      }
      surfaces.set(part, surface)
    }
    engine.paint(part, color, film, title)
    mix.painted.set(part, { json_file: cdn(surface), colorHex: color, fresnel: film, title })
    mix.color = card ? { card } : { free: color }
  }

  return Object.assign(mix, { end: line.end })
}
export type ColorMix = ReturnType<typeof useColorMix>
