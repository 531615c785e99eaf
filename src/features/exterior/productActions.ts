import { type Commit, type Task, createTaskRunner, type TaskRunner } from '@/editor/taskRunner'
import type { LoadResult } from '@/engine/core/loadTasks'
import { isOnWheels } from '@/engine/model/accessories'
import { NO_ANSWER } from '@/net/apiResult'
import type { ExteriorContext } from './editorContext'
import type { Look, AppliedProduct } from './look'
import { debounceColorPicker } from './debounceColorPicker'
import { paintOf, stickerOf, surfaceOf } from './products'
import type { MenuState } from './menuState'
import { PART_SLOTS } from './slots'
import type { Suspension } from './suspension'
import { type ColorCard, type PartType, PartTypeId } from './types'

const BODY = 'carBody'

const hasPartColors = (card?: ColorCard) => Number(card?.product_part_count) > 0

interface ProductActionsDeps {
  look: Look
  menuState: MenuState
  stance: Suspension
  /** False when staff would rather keep the colours of the body's parts; true at once where there are none. */
  mayLeaveColorMix(): Promise<boolean> | boolean
  /** Ends the colour-mix, if the body is in parts. */
  makeWhole(): void
}

/**
 * Puts products on the car and takes them off. Of each type the last tap counts; what can't be loaded leaves car,
 * record and marks as they were.
 *
 * The body is dressed in the order of the taps: a livery, a free colour and the colour-mix lie on its film, and wait for
 * one that is on its way. A film that is tapped after them waits for nothing, and covers them when it comes; one without
 * a surface of its own leaves the livery on.
 */
export function useProductActions(
  { engine, host, ask, ui, edition }: ExteriorContext,
  deps: ProductActionsDeps,
) {
  const { look, menuState, stance, mayLeaveColorMix, makeWhole } = deps
  const lines = new Map<number, TaskRunner>()
  const runnerOf = (type: number) => {
    if (!lines.has(type)) lines.set(type, createTaskRunner(ui))
    return lines.get(type)!
  }
  const freeColors = createTaskRunner(ui)
  /** Ends when the film that was tapped last has come, or can't. */
  let film: Promise<unknown> | undefined

  const materialFile = ({ product, cards, card }: AppliedProduct) => surfaceOf(edition, product, cards[card])
  const isOther = ({ type, product }: AppliedProduct) =>
    edition.products.loadFor === 'everyCard' || look.applied.get(type.id)?.product.id !== product.id
  const needsFiles = (what: AppliedProduct) =>
    isOther(what) || materialFile(what) !== materialFile(look.applied.get(what.type.id)!)

  function loadAndApply(what: AppliedProduct, work: (task: Task) => Promise<Commit | undefined>) {
    const { type, product } = what
    menuState.pending.set(type.id, what)
    menuState.selectCurrent(type)
    return runnerOf(type.id).run(async (task) => {
      const commit = await work(task)
      if (!task.isCurrent()) return
      menuState.pending.delete(type.id)
      if (!commit && menuState.productId === product.id) menuState.selectCurrent(type)
      return (
        commit &&
        (() => {
          commit()
          look.apply(what)
        })
      )
    })
  }
  async function isShown(task: Task, loading: Promise<LoadResult>) {
    const end = await loading
    if (end === 'failed') task.stop(NO_ANSWER)
    return end === 'shown' && task.isCurrent()
  }

  function applyFilm(what: AppliedProduct) {
    const surface = materialFile(what)
    const covers = !!surface && (needsFiles(what) || !!menuState.pendingOrApplied(PartTypeId.Livery))
    return (film = loadAndApply(what, async (task) => {
      if (covers && !(await isShown(task, engine.applyMaterial(BODY, surface)))) return
      return () => {
        // A livery that was tapped later is still to come.
        const hidden = covers && look.applied.get(PartTypeId.Livery)
        if (hidden) {
          look.takeOff(PartTypeId.Livery)
          menuState.selectCurrent(hidden.type)
        }
        const { color, film } = paintFor(what)
        engine.paint(BODY, color, film)
        look.pickedColor = false
      }
    }))
  }
  const paintFor = ({ cards, card }: AppliedProduct) =>
    paintOf(cards[card]!, { isIos: host.launch().isIos, hasLaser: edition.hasLaser })

  function applyLivery(what: AppliedProduct) {
    const below = film
    const sticker = stickerOf(what.product)
    engine.cancelLivery()
    return loadAndApply(what, async (task) => {
      await below
      if (!task.isCurrent()) return
      if (!sticker) engine.removeLivery()
      else if (!(await isShown(task, engine.applyLivery(sticker)))) return
      return makeWhole
    })
  }

  function applyAccessory(what: AppliedProduct) {
    const { type, product, cards, card } = what
    const chosen = cards[card]!
    // One that is still loading would replace this one on arrival, unless this one is loaded again.
    const overtakes = menuState.pending.has(type.id)
    return loadAndApply(what, async (task) => {
      const question = { product_id: product.id, product_color_id: chosen.id }
      const answer = hasPartColors(chosen) && (await ask('productParts', question, task))
      if (!task.isCurrent()) return
      const straightens = isOther(what)
      const applied = look.applied.get(type.id)
      // Parts that got a colour each would keep it below the next one.
      const isFitted = overtakes || needsFiles(what) || hasPartColors(applied?.cards[applied.card])
      const accessory = { id: product.id, type_id: type.id, model_path: product.model_path ?? '' }
      if (isFitted && !(await isShown(task, engine.applyAccessory(accessory, materialFile(what))))) return
      return () => {
        if (straightens) stance.straightenWheels()
        if (!isOnWheels(type.id)) makeWhole()
        const parts = answer && answer.ok ? answer.data?.list : undefined
        if (parts?.length) engine.paintParts(parts)
        else if (!PART_SLOTS[type.id]?.isUncolored)
          engine.paint(product.change_mesh_name ?? '', paintFor(what).color)
        if (type.id === PartTypeId.BodyKit) drop(PartTypeId.AirKnife)
      }
    })
  }

  /** Takes off what the car wears of a type, and what is on its way. */
  function drop(type: number) {
    const slot = PART_SLOTS[type]
    const wanted = menuState.pending.get(type) ?? look.applied.get(type)
    if (!wanted || !(slot || type === PartTypeId.Livery)) return
    runnerOf(type).end()
    menuState.pending.delete(type)
    if (slot) engine.takeOff(type)
    else engine.removeLivery()
    look.takeOff(type)
    menuState.selectCurrent(wanted.type)
  }

  return {
    /** Puts a product on, in one of its colours. */
    async put(what: AppliedProduct) {
      const { type } = what
      if (type.id === PartTypeId.WrapFilm) return applyFilm(what)
      const may = isOnWheels(type.id) || mayLeaveColorMix()
      if (may !== true && !(await may)) return
      return type.id === PartTypeId.Livery ? applyLivery(what) : applyAccessory(what)
    },
    drop,
    takeOff(type: PartType) {
      drop(type.id)
      if (isOnWheels(type.id)) stance.straightenWheels()
    },
    /** Whether a second tap takes products of a type off again. */
    comesOff: (type: PartType) => type.id === PartTypeId.Livery || !!PART_SLOTS[type.id],

    /** A free colour for the whole body. Of a drag over the picker only the last one counts. */
    pickColor(color: string) {
      const below = film
      return freeColors.run(async () => {
        await debounceColorPicker()
        await below
        // Another film has been tapped meanwhile.
        if (film !== below) return
        return () => {
          engine.paint(BODY, color, false)
          look.pickedColor = color
          if (menuState.type?.id === PartTypeId.WrapFilm) menuState.cardIndex = -1
        }
      })
    },

    /** Staff go on with the body's parts: what is on its way and would make it whole stays away. */
    stayInParts() {
      for (const type of menuState.pending.keys()) {
        if (type === PartTypeId.Livery) drop(type)
        else if (type !== PartTypeId.WrapFilm && !isOnWheels(type)) {
          runnerOf(type).end()
          menuState.pending.delete(type)
        }
      }
    },
    /** Waits for all that is on its way; a livery needn't be waited for where the body won't keep it. */
    async settled({ withLivery = true } = {}) {
      for (const [type, taskRunner] of lines)
        if (withLivery || type !== PartTypeId.Livery) await taskRunner.settled()
      await freeColors.settled()
    },
  }
}
export type ProductActions = ReturnType<typeof useProductActions>
