import { latest } from '@/base/latest'
import { tapTimer } from '@/base/tapTimer'
import type { LoadEnd } from '@/engine/model/types'
import { NO_ANSWER } from '@/net/reply'
import type { ExteriorDesk } from './desk'
import type { Look } from './look'
import { wornFilm } from './look'
import { paintOf, stickerOf, surfaceOf } from './products'
import type { Shelf } from './shelf'
import { isOnWheels, PART_SLOTS } from './slots'
import type { Stance } from './stance'
import { type AppearanceProduct, type ColorCard, type PartType, PartTypeId } from './types'

const BODY = 'carBody'
const PICKER_PAUSE_MS = 50

interface Around {
  look: Look
  shelf: Shelf
  stance: Stance
  /** Ends the colour-mix, if the body is in parts. */
  leaveColorMix(): void
}

/** Puts products on the car and takes them off. What can't be loaded leaves car, record and marks as they were. */
export function useDressing({ engine, host, ask, ui, edition }: ExteriorDesk, around: Around) {
  const { look, shelf, stance, leaveColorMix } = around
  const slots = PART_SLOTS[edition.parts]
  const choices = new Map<number, ReturnType<typeof latest>>()
  const choiceOf = (type: number) => {
    if (!choices.has(type)) choices.set(type, latest())
    return choices.get(type)!
  }
  const paintFor = (card: ColorCard) =>
    paintOf(card, { isIos: host.launch().isIos, hasLaser: edition.hasLaser })

  /** A new choice of a type, which overtakes the one before. */
  function choose(type: number) {
    shelf.coming.delete(type)
    return choiceOf(type).next()
  }
  function unchoose(type: number) {
    shelf.coming.delete(type)
    choiceOf(type).end()
  }

  /** Whether what was chosen shows in the end. A failure is told, and the marks go back to what the car wears. */
  async function arrives(type: PartType, isCurrent: () => boolean, loading: Promise<LoadEnd>) {
    shelf.coming.add(type.id)
    const end = await loading
    if (!isCurrent()) return false
    shelf.coming.delete(type.id)
    if (end === 'failed') {
      shelf.markWorn(type)
      ui.toast(NO_ANSWER)
    }
    return end === 'shown'
  }

  const isNew = (type: PartType, product: AppearanceProduct) =>
    edition.products.loadFor === 'everyCard' || look.worn.get(type.id)?.product.id !== product.id

  async function film(type: PartType, product: AppearanceProduct, cards: ColorCard[], index: number) {
    const card = cards[index]!
    const { brand } = shelf
    const { isCurrent } = choose(type.id)
    const surface = surfaceOf(edition, product, card)
    if (surface && (isNew(type, product) || look.worn.has(PartTypeId.Livery))) {
      if (!(await arrives(type, isCurrent, engine.wear(BODY, surface)))) return
      // The film covers the livery.
      look.takeOff(PartTypeId.Livery)
      if (shelf.type?.id === PartTypeId.Livery) shelf.mark()
    }
    const { color, film } = paintFor(card)
    engine.paint(BODY, color, film)
    look.pickedColor = false
    look.planTitle = product.title
    look.wear({ type, product, brand, cards, card: index })
  }

  async function accessory(type: PartType, product: AppearanceProduct, cards: ColorCard[], index: number) {
    const card = cards[index]!
    const slot = slots[type.id]
    const { brand } = shelf
    const { isCurrent, signal } = choose(type.id)
    const hasParts = Number(card.product_part_count) > 0
    const question = { product_id: product.id, product_color_id: card.id }
    const answer = hasParts && (await ask('productParts', question, { signal }))
    if (!isCurrent()) return
    if (isNew(type, product)) {
      const { model_path } = product
      const fitted = { id: product.id, type_id: type.id, model_path: model_path ?? '' }
      const fitting = engine.fit(fitted, surfaceOf(edition, product, card))
      if (!(await arrives(type, isCurrent, fitting))) return
      stance.straightenWheels()
    }
    if (slot?.leavesColorMix) leaveColorMix()
    const parts = answer && answer.ok ? answer.data?.list : undefined
    if (parts?.length) engine.paintParts(parts)
    else if (!slot?.isUncoloured) engine.paint(product.change_mesh_name ?? '', paintFor(card).color)
    if (type.id === PartTypeId.BodyKit) removeWorn(PartTypeId.AirKnife)
    look.wear({ type, product, brand, cards, card: index })
  }

  function removeWorn(type: number) {
    const slot = slots[type]
    if (!look.worn.has(type)) return
    if (type === PartTypeId.Livery) engine.undrape()
    else if (slot) engine.takeOff(type, slot.stockMesh)
    look.takeOff(type)
  }

  const picker = tapTimer(PICKER_PAUSE_MS)

  return {
    /** Gives the marked product a colour of its cards. */
    applyCard(index: number) {
      const { type, product, cards } = shelf
      if (!type || !product || !cards[index]) return
      shelf.cardIndex = index
      return (type.id === PartTypeId.WrapFilm ? film : accessory)(type, product, cards, index)
    },

    async drape(livery: AppearanceProduct) {
      const { type, brand } = shelf
      const series = shelf.series[shelf.seriesIndex]
      if (!type) return
      shelf.mark(livery, [])
      const { isCurrent } = choose(type.id)
      const sticker = stickerOf(livery)
      if (!sticker) engine.undrape()
      else if (!(await arrives(type, isCurrent, engine.drape(sticker)))) return
      leaveColorMix()
      look.planTitle = livery.title
      look.wear({ type, product: livery, brand, series, cards: [], card: -1 })
    },

    takeOff(type: PartType) {
      unchoose(type.id)
      removeWorn(type.id)
      if (isOnWheels(type.id)) stance.straightenWheels()
      shelf.mark()
    },
    removeWorn,
    /** Whether a second tap takes products of a type off again. */
    comesOff: (type: PartType) => type.id === PartTypeId.Livery || !!slots[type.id],

    /** A free colour for the whole body. Of a drag over the picker only the last one counts. */
    pickColor(color: string) {
      picker.tap(() => {
        const film = wornFilm(look)
        if (film) unchoose(film.type.id)
        engine.paint(BODY, color, false)
        look.pickedColor = color
        shelf.cardIndex = -1
      })
    },
    end() {
      picker.cancel()
      for (const choice of choices.values()) choice.end()
    },
  }
}
export type Dressing = ReturnType<typeof useDressing>
