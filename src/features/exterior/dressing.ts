import { type PutOn, type Task, taskLine, type TaskLine } from '@/editor/taskLine'
import type { LoadEnd } from '@/engine/core/tasks'
import { isOnWheels } from '@/engine/model/accessories'
import { NO_ANSWER } from '@/net/reply'
import type { ExteriorDesk } from './desk'
import type { Look, Worn } from './look'
import { pickerRests } from './picker'
import { paintOf, stickerOf, surfaceOf } from './products'
import type { Shelf } from './shelf'
import { PART_SLOTS } from './slots'
import type { Stance } from './stance'
import { type ColorCard, type PartType, PartTypeId } from './types'

const BODY = 'carBody'

const hasPartColors = (card?: ColorCard) => Number(card?.product_part_count) > 0

interface Around {
  look: Look
  shelf: Shelf
  stance: Stance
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
export function useDressing({ engine, host, ask, ui, edition }: ExteriorDesk, around: Around) {
  const { look, shelf, stance, mayLeaveColorMix, makeWhole } = around
  const lines = new Map<number, TaskLine>()
  const lineOf = (type: number) => {
    if (!lines.has(type)) lines.set(type, taskLine(ui))
    return lines.get(type)!
  }
  const freeColors = taskLine(ui)
  /** Ends when the film that was tapped last has come, or can't. */
  let film: Promise<unknown> | undefined

  const materialFile = ({ product, cards, card }: Worn) => surfaceOf(edition, product, cards[card])
  const isOther = ({ type, product }: Worn) =>
    edition.products.loadFor === 'everyCard' || look.worn.get(type.id)?.product.id !== product.id
  const needsFiles = (what: Worn) =>
    isOther(what) || materialFile(what) !== materialFile(look.worn.get(what.type.id)!)

  function bring(what: Worn, work: (task: Task) => Promise<PutOn | undefined>) {
    const { type, product } = what
    shelf.coming.set(type.id, what)
    shelf.markWanted(type)
    return lineOf(type.id).run(async (task) => {
      const putOn = await work(task)
      if (!task.isCurrent()) return
      shelf.coming.delete(type.id)
      if (!putOn && shelf.productId === product.id) shelf.markWanted(type)
      return (
        putOn &&
        (() => {
          putOn()
          look.wear(what)
        })
      )
    })
  }
  async function isShown(task: Task, loading: Promise<LoadEnd>) {
    const end = await loading
    if (end === 'failed') task.stop(NO_ANSWER)
    return end === 'shown' && task.isCurrent()
  }

  function wrap(what: Worn) {
    const surface = materialFile(what)
    const covers = !!surface && (needsFiles(what) || !!shelf.wanted(PartTypeId.Livery))
    return (film = bring(what, async (task) => {
      if (covers && !(await isShown(task, engine.wear(BODY, surface)))) return
      return () => {
        // A livery that was tapped later is still to come.
        const hidden = covers && look.worn.get(PartTypeId.Livery)
        if (hidden) {
          look.takeOff(PartTypeId.Livery)
          shelf.markWanted(hidden.type)
        }
        const { color, film } = paintFor(what)
        engine.paint(BODY, color, film)
        look.pickedColor = false
      }
    }))
  }
  const paintFor = ({ cards, card }: Worn) =>
    paintOf(cards[card]!, { isIos: host.launch().isIos, hasLaser: edition.hasLaser })

  function drape(what: Worn) {
    const below = film
    const sticker = stickerOf(what.product)
    engine.stopDraping()
    return bring(what, async (task) => {
      await below
      if (!task.isCurrent()) return
      if (!sticker) engine.undrape()
      else if (!(await isShown(task, engine.drape(sticker)))) return
      return makeWhole
    })
  }

  function fit(what: Worn) {
    const { type, product, cards, card } = what
    const chosen = cards[card]!
    // One that is still loading would replace this one on arrival, unless this one is loaded again.
    const overtakes = shelf.coming.has(type.id)
    return bring(what, async (task) => {
      const question = { product_id: product.id, product_color_id: chosen.id }
      const answer = hasPartColors(chosen) && (await ask('productParts', question, task))
      if (!task.isCurrent()) return
      const straightens = isOther(what)
      const worn = look.worn.get(type.id)
      // Parts that got a colour each would keep it below the next one.
      const isFitted = overtakes || needsFiles(what) || hasPartColors(worn?.cards[worn.card])
      const accessory = { id: product.id, type_id: type.id, model_path: product.model_path ?? '' }
      if (isFitted && !(await isShown(task, engine.fit(accessory, materialFile(what))))) return
      return () => {
        if (straightens) stance.straightenWheels()
        if (!isOnWheels(type.id)) makeWhole()
        const parts = answer && answer.ok ? answer.data?.list : undefined
        if (parts?.length) engine.paintParts(parts)
        else if (!PART_SLOTS[type.id]?.isUncoloured)
          engine.paint(product.change_mesh_name ?? '', paintFor(what).color)
        if (type.id === PartTypeId.BodyKit) drop(PartTypeId.AirKnife)
      }
    })
  }

  /** Takes off what the car wears of a type, and what is on its way. */
  function drop(type: number) {
    const slot = PART_SLOTS[type]
    const wanted = shelf.coming.get(type) ?? look.worn.get(type)
    if (!wanted || !(slot || type === PartTypeId.Livery)) return
    lineOf(type).end()
    shelf.coming.delete(type)
    if (slot) engine.takeOff(type)
    else engine.undrape()
    look.takeOff(type)
    shelf.markWanted(wanted.type)
  }

  return {
    /** Puts a product on, in one of its colours. */
    async put(what: Worn) {
      const { type } = what
      if (type.id === PartTypeId.WrapFilm) return wrap(what)
      const may = isOnWheels(type.id) || mayLeaveColorMix()
      if (may !== true && !(await may)) return
      return type.id === PartTypeId.Livery ? drape(what) : fit(what)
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
        await pickerRests()
        await below
        // Another film has been tapped meanwhile.
        if (film !== below) return
        return () => {
          engine.paint(BODY, color, false)
          look.pickedColor = color
          if (shelf.type?.id === PartTypeId.WrapFilm) shelf.cardIndex = -1
        }
      })
    },

    /** Staff go on with the body's parts: what is on its way and would make it whole stays away. */
    stayInParts() {
      for (const type of shelf.coming.keys()) {
        if (type === PartTypeId.Livery) drop(type)
        else if (type !== PartTypeId.WrapFilm && !isOnWheels(type)) {
          lineOf(type).end()
          shelf.coming.delete(type)
        }
      }
    },
    /** Waits for all that is on its way; a livery needn't be waited for where the body won't keep it. */
    async settled({ withLivery = true } = {}) {
      for (const [type, line] of lines) if (withLivery || type !== PartTypeId.Livery) await line.settled()
      await freeColors.settled()
    },
  }
}
export type Dressing = ReturnType<typeof useDressing>
