import { chosenOf, type Level, type Path, type Cascade } from '@/editor/cascade'
import type { Commit, Task } from '@/editor/taskRunner'
import { loadImages, fileExists } from '@/features/editor2d/pictures'
import { NO_LAYER } from '@/features/editor2d/record'
import { ATTR } from '@/net/attributeTypes'
import { errorMessage } from '@/net/apiResult'
import type { MatContext } from './editorContext'
import { type LastNamed, layerAddress, layerLevels } from './layers'
import type { MatLevels, MatLook, MatPart } from './look'
import { isNothing, toListEntry, schemeChoiceFirst, priceParams } from './picks'
import { colorParams, flatColorParams, optionParams, textureParams } from './requests'
import type { MatOption, MatOptions } from './types'

/** A scheme that was taken apart. */
export interface MatWithParts {
  look: MatLook
  parts: MatPart[]
}
/** What a choice makes of its part, and of one that goes with it or no longer does. */
export type PartChanges = Map<MatPart, Partial<MatPart>>
export interface MatUpdate {
  changes: PartChanges
  /** Of all parts together, on pages that show it all the time. */
  price: number | undefined
  /** The colour that was picked, and whether there is a picture of it. */
  color?: MatOption
  isFound?: boolean
}

/** Whether the inlay goes with a top material, and the high side with a bottom texture. */
const RULES = {
  mc: { ask: 'showBlock', by: 'material', follower: 'pk' },
  dc: { ask: 'showHighSide', by: 'texture', follower: 'gb' },
} as const

/** A part that isn't there any longer still offers what it can be made of. */
export const removedPart = ({ path: { option } }: MatPart): Partial<MatPart> => ({
  layer: undefined,
  listEntry: undefined,
  applied: {},
  path: option ? { option: { ...option, index: -1 } } : {},
})

const schemeLevel = (
  offer: MatOptions,
  schemeChoice: number | undefined,
  otherwise: number,
): Level<MatOption> => {
  const { list: items, hasOwn } = schemeChoiceFirst(offer.data, schemeChoice)
  return { items, index: hasOwn ? 0 : otherwise }
}

/** The reference price of what is listed; unknown, as staff are told, where it doesn't come. */
export async function loadReferencePrice(
  { edition, ask, ui }: MatContext,
  { look, parts }: MatWithParts,
  changes: PartChanges,
  task: Task,
): Promise<number | undefined> {
  if (!edition.hasPriceEntry || look.mode === 'pm') return undefined
  const rows = parts.flatMap((part) => ({ ...part, ...changes.get(part) }).listEntry ?? [])
  const answer = await ask('priceType', priceParams(rows), task)
  if (answer.ok) return Number(answer.data.price.price)
  if (errorMessage(answer)) ui.toast(errorMessage(answer))
}

/** From the lists of a part to its picture: material, pattern or texture, then colour. Flat mats offer colours only. */
export function createCascade(
  editorContext: MatContext,
  mat: MatWithParts,
  part: MatPart,
  /** Changes as soon as a colour is put on. */
  last: LastNamed,
  put: (dressing: MatUpdate) => void,
): Cascade<MatLevels> {
  const { edition, ask } = editorContext
  const { look, parts } = mat
  const deps = { ...look, edition, parts }
  const withPath = (path: Path<MatLevels>): MatPart => ({ ...part, path })
  const hasTextures = part.named === 'dc' && edition.bottom !== 'texture'
  const { noOptions, noColors } = edition.texts
  let showPrices: Commit | undefined

  async function offered(task: Task, question: ReturnType<typeof optionParams>, none?: string) {
    task.showLoading('加载中')
    const answer = await ask('getFootAttrs', question, task)
    part.hasFailed = !answer.ok
    const offer = task.dataOrStop(answer)
    return none && offer?.data.length === 0 ? task.stop(none, 3000) : offer
  }

  const offers: Cascade<MatLevels>['loadOptions'] = {
    async option(task) {
      const offer = await offered(task, optionParams(deps, part), noOptions)
      if (!offer) return
      part.level = offer.attr_type_id
      const own = part.named === 'pk' ? 'attr_id6' : part.level === ATTR.texture ? 'attr_id7' : 'attr_id4'
      const level = schemeLevel(offer, part.schemeChoice?.[own], edition.firstOption === 'put on' ? 0 : -1)
      showPrices = await editorContext.prepareOptionList(look, part, level.items, task)
      return level
    },
    ...(hasTextures && {
      async texture(task, above) {
        const offer = await offered(task, textureParams(deps, withPath(above)), noOptions)
        // Another material keeps the texture, where it has it.
        return offer && schemeLevel(offer, part.listEntry?.attr_id7, -1)
      },
    }),
    async color(task, above) {
      const option = chosenOf(above.option)
      if (isNothing(part, option)) return { items: [], index: 0 }
      const offer = await offered(task, colorParams(deps, withPath(above)), noColors)
      const isAgain = !part.schemeChoice && option === chosenOf(part.applied.option)
      const kept = isAgain ? part.applied.color?.index : undefined
      return (
        offer &&
        schemeLevel(offer, part.schemeChoice?.attr_id5, kept ?? (edition.firstColor === 'put on' ? 0 : -1))
      )
    },
  }
  const flatOffers: Cascade<MatLevels>['loadOptions'] = {
    async color(task) {
      const offer = await offered(task, flatColorParams(deps, part))
      return offer && schemeLevel(offer, part.schemeChoice?.attr_id5, -1)
    },
  }

  /** What the choice means for the part that goes with this one; nothing when the server can't be asked. */
  async function follow(task: Task, path: Path<MatLevels>): Promise<PartChanges | undefined> {
    const rule = look.mode === '360' && RULES[part.named as keyof typeof RULES]
    const follower = rule && parts.find(({ named }) => named === rule.follower)
    const level = hasTextures ? 'texture' : 'option'
    const chosen = chosenOf(path[level])
    if (!rule || !follower || chosen === chosenOf(part.applied[level])) return new Map()
    task.showLoading('加载中')
    const answer = await ask(rule.ask, { [rule.by]: chosen?.id } as never, task)
    if (!answer.ok && answer.reason !== 'refused') return task.dataOrStop(answer)
    const isOffered = answer.ok && Number(answer.data) === 1
    const isRenewed = rule.follower === 'pk' && edition.renewsInlays
    return new Map([
      [
        follower,
        {
          isOffered,
          ...(!isOffered && removedPart(follower)),
          ...(isRenewed && { path: {} }),
        },
      ],
    ])
  }

  const openLists = (path: Path<MatLevels>) => {
    showPrices?.()
    part.path = path
  }
  return {
    loadOptions: look.mode === 'pm' ? flatOffers : offers,
    openLists,
    async prepare(task, path) {
      const changes = await follow(task, path)
      if (!changes || !task.isCurrent()) return
      const applied = { path, applied: path, isLifted: false }
      const color = chosenOf(path.color)
      if (!color) {
        changes.set(part, { ...removedPart(part), ...applied })
        const price = await loadReferencePrice(editorContext, mat, changes, task)
        return () => (openLists(path), put({ changes, price }))
      }

      task.showLoading('加载中')
      const levels = layerLevels(deps, withPath(path), color, last)
      const address = layerAddress(look, levels)
      const listEntry = toListEntry(deps, withPath(path), color)
      changes.set(part, { listEntry })
      const [found, price] = await Promise.all([
        fileExists(address, task.signal),
        loadReferencePrice(editorContext, mat, changes, task),
      ])
      const isFound = task.dataOrStop(found)
      if (isFound === undefined) return
      if (isFound) await loadImages([address])
      return () => {
        openLists(path)
        if (part.named === 'dc' || part.named === 'mc') last[part.named] = levels
        changes.set(part, { ...applied, listEntry, layer: isFound ? address : NO_LAYER })
        put({ changes, price, color, isFound })
      }
    },
  }
}
