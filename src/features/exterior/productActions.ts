import { type Commit, type Task, createTaskRunner, type TaskRunner } from '@/editor/taskRunner'
import type { LoadResult } from '@/engine/core/loadTasks'
import { isOnWheels } from '@/engine/model/accessories'
import { PartTypeId } from '@/engine/model/partTypes'
import { errorMessage, isUnanswered, NETWORK_ERROR } from '@/net/apiResult'
import type { ExteriorContext } from './editorContext'
import type { Look, AppliedProduct } from './look'
import { debounceColorPicker } from './debounceColorPicker'
import { paintOf, stickerOf, materialFileOf } from './products'
import type { MenuState } from './menuState'
import { PART_SLOTS } from './slots'
import type { Suspension } from './suspension'
import type { ColorCard, PartType } from './types'

const BODY = 'carBody'

const hasPartColors = (card?: ColorCard) => Number(card?.product_part_count) > 0

interface ProductActionsDeps {
  look: Look
  menuState: MenuState
  suspension: Suspension
  /** Asks whether the colors of the parts may be lost. Returns true without asking if there are none. */
  mayLeaveColorMix(): Promise<boolean> | boolean
  /** Ends the color-mix if the body is split. */
  restoreWholeBody(): void
}

/**
 * Applies products to the car and removes them. For each type, a new tap aborts the previous one. If a product fails to
 * load, car, look and selection stay unchanged.
 *
 * Changes of the body are applied in the order of the taps. Liveries, picked colors and the color-mix are above the
 * film, so they wait for a film that is still loading. A film that is tapped later doesn't wait. It replaces them, but
 * the livery stays if the film has no material file, or if only its color changes on a page that loads files once.
 */
export function useProductActions(
  { engine, host, ask, ui, edition }: ExteriorContext,
  deps: ProductActionsDeps,
) {
  const { look, menuState, suspension, mayLeaveColorMix, restoreWholeBody } = deps
  const runnersByType = new Map<number, TaskRunner>()
  const runnerOf = (type: number) => {
    if (!runnersByType.has(type)) runnersByType.set(type, createTaskRunner(ui))
    return runnersByType.get(type)!
  }
  const pickerTaskRunner = createTaskRunner(ui)
  /** Resolves when the film that was tapped last is applied or has failed. */
  let film: Promise<unknown> | undefined

  const materialFileFor = ({ product, cards, card }: AppliedProduct) =>
    materialFileOf(edition, product, cards[card])
  const isNewProduct = ({ type, product }: AppliedProduct) =>
    edition.products.loadFor === 'everyCard' || look.applied.get(type.id)?.product.id !== product.id
  const needsFiles = (choice: AppliedProduct) =>
    isNewProduct(choice) || materialFileFor(choice) !== materialFileFor(look.applied.get(choice.type.id)!)

  function loadAndApply(choice: AppliedProduct, work: (task: Task) => Promise<Commit | undefined>) {
    const { type, product } = choice
    menuState.pending.set(type.id, choice)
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
          look.apply(choice)
        })
      )
    })
  }
  async function waitUntilShown(task: Task, loading: Promise<LoadResult>) {
    const result = await loading
    if (result === 'failed') task.stop(NETWORK_ERROR)
    return result === 'shown' && task.isCurrent()
  }

  function applyFilm(choice: AppliedProduct) {
    const materialFile = materialFileFor(choice)
    const appliesMaterial = !!materialFile && needsFiles(choice)
    // Another color of the same film is applied below the livery.
    const keepsLivery = !isNewProduct(choice)
    return (film = loadAndApply(choice, async (task) => {
      if (
        appliesMaterial &&
        !(await waitUntilShown(task, engine.applyMaterial(BODY, materialFile, { keepsLivery })))
      )
        return
      return () => {
        // Remove only the applied livery. A pending one was tapped later and will be applied above this film.
        const replacedLivery = appliesMaterial && !keepsLivery && look.applied.get(PartTypeId.Livery)
        if (replacedLivery) {
          look.remove(PartTypeId.Livery)
          menuState.selectCurrent(replacedLivery.type)
        }
        const { color, film } = paintFor(choice)
        engine.paint(BODY, color, film)
        look.pickedColor = false
      }
    }))
  }
  const paintFor = ({ cards, card }: AppliedProduct) =>
    paintOf(cards[card]!, { isIos: host.launch().isIos, hasLaser: edition.hasLaser })

  function applyLivery(choice: AppliedProduct) {
    const previousFilm = film
    const sticker = stickerOf(choice.product)
    engine.cancelLivery()
    return loadAndApply(choice, async (task) => {
      await previousFilm
      if (!task.isCurrent()) return
      if (!sticker) engine.removeLivery()
      else if (!(await waitUntilShown(task, engine.applyLivery(sticker)))) return
      return restoreWholeBody
    })
  }

  function applyAccessory(choice: AppliedProduct) {
    const { type, product, cards, card } = choice
    const colorCard = cards[card]!
    // Load the model again if another one is pending, because that makes the engine abort the other one.
    const replacesPending = menuState.pending.has(type.id)
    return loadAndApply(choice, async (task) => {
      const params = { product_id: product.id, product_color_id: colorCard.id }
      const answer = hasPartColors(colorCard) && (await ask('productParts', params, task))
      if (!task.isCurrent()) return
      if (answer && isUnanswered(answer)) return task.stop(errorMessage(answer))
      const resetsWheels = isNewProduct(choice)
      const applied = look.applied.get(type.id)
      // Also load it again if its parts have separate colors. They would stay when another color is applied.
      const needsModel = replacesPending || needsFiles(choice) || hasPartColors(applied?.cards[applied.card])
      const accessory = { id: product.id, type_id: type.id, model_path: product.model_path ?? '' }
      if (
        needsModel &&
        !(await waitUntilShown(task, engine.applyAccessory(accessory, materialFileFor(choice))))
      )
        return
      return () => {
        if (resetsWheels) suspension.resetWheels()
        if (!isOnWheels(type.id)) restoreWholeBody()
        const parts = answer && answer.ok ? answer.data?.list : undefined
        if (parts?.length) engine.paintParts(parts)
        else if (!PART_SLOTS[type.id]?.isUncolored)
          engine.paint(product.change_mesh_name ?? '', paintFor(choice).color)
        if (type.id === PartTypeId.BodyKit) clearType(PartTypeId.AirKnife)
      }
    })
  }

  /** Removes the applied product of a type and cancels the pending one. */
  function clearType(type: number) {
    const slot = PART_SLOTS[type]
    const current = menuState.pending.get(type) ?? look.applied.get(type)
    if (!current || !(slot || type === PartTypeId.Livery)) return
    runnerOf(type).cancel()
    menuState.pending.delete(type)
    if (slot) engine.removeAccessory(type)
    else engine.removeLivery()
    look.remove(type)
    menuState.selectCurrent(current.type)
  }

  return {
    /** Applies a product in one of its colors. */
    async apply(choice: AppliedProduct) {
      const { type } = choice
      if (type.id === PartTypeId.WrapFilm) return applyFilm(choice)
      const isAllowed = isOnWheels(type.id) || mayLeaveColorMix()
      if (isAllowed !== true && !(await isAllowed)) return
      return type.id === PartTypeId.Livery ? applyLivery(choice) : applyAccessory(choice)
    },
    clearType,
    remove(type: PartType) {
      clearType(type.id)
      if (isOnWheels(type.id)) suspension.resetWheels()
    },
    /** True if a second tap removes a product of this type. */
    isRemovable: (type: PartType) => type.id === PartTypeId.Livery || !!PART_SLOTS[type.id],

    /**
     * Applies a color from the picker to the whole body. Debounced, because a drag over the picker sends many colors.
     */
    pickColor(color: string) {
      const previousFilm = film
      return pickerTaskRunner.run(async () => {
        await debounceColorPicker()
        await previousFilm
        // Another film was tapped meanwhile and replaces this color.
        if (film !== previousFilm) return
        return () => {
          engine.paint(BODY, color, false)
          look.pickedColor = color
          if (menuState.type?.id === PartTypeId.WrapFilm) menuState.cardIndex = -1
        }
      })
    },

    /** Cancels pending products that would restore the whole body, because staff continue with the color-mix. */
    keepBodySplit() {
      for (const type of menuState.pending.keys()) {
        if (type === PartTypeId.Livery) clearType(type)
        else if (type !== PartTypeId.WrapFilm && !isOnWheels(type)) {
          runnerOf(type).cancel()
          menuState.pending.delete(type)
        }
      }
    },
    /**
     * Waits until all pending products are applied. The color-mix doesn't wait for a livery, because it removes
     * liveries.
     */
    async settled({ withLivery = true } = {}) {
      for (const [type, taskRunner] of runnersByType)
        if (withLivery || type !== PartTypeId.Livery) await taskRunner.settled()
      await pickerTaskRunner.settled()
    },
  }
}
export type ProductActions = ReturnType<typeof useProductActions>
