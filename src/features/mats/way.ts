import { chosenOf, type Level, type Path, type Way } from '@/editor/choices'
import type { PutOn, Task } from '@/editor/taskLine'
import { loadAll, probe } from '@/features/stills/pictures'
import { NO_LAYER } from '@/features/stills/record'
import { ATTR } from '@/net/attributeTypes'
import { wordOf } from '@/net/reply'
import type { MatDesk } from './desk'
import { type LastNamed, layerAddress, layerLevels } from './layers'
import type { MatLevels, MatLook, MatPart } from './look'
import { isNothing, listedPick, ownFirst, priceQuestion } from './picks'
import { colourQuestion, flatColourQuestion, optionQuestion, textureQuestion } from './requests'
import type { MatOption, MatOptions } from './types'

/** A scheme that was taken apart. */
export interface DividedMat {
  look: MatLook
  parts: MatPart[]
}
/** What a choice makes of its part, and of one that goes with it or no longer does. */
export type Changes = Map<MatPart, Partial<MatPart>>
export interface Dressing {
  changes: Changes
  /** Of all parts together, on pages that show it all the time. */
  price: number | undefined
  /** The colour that was picked, and whether there is a picture of it. */
  colour?: MatOption
  isFound?: boolean
}

/** Whether the inlay goes with a top material, and the high side with a bottom texture. */
const RULES = {
  mc: { ask: 'showBlock', by: 'material', follower: 'pk' },
  dc: { ask: 'showHighSide', by: 'texture', follower: 'gb' },
} as const

/** A part that isn't there any longer still offers what it can be made of. */
export const gone = ({ path: { option } }: MatPart): Partial<MatPart> => ({
  layer: undefined,
  listed: undefined,
  worn: {},
  path: option ? { option: { ...option, index: -1 } } : {},
})

const ownLevel = (offer: MatOptions, own: number | undefined, otherwise: number): Level<MatOption> => {
  const { list: items, hasOwn } = ownFirst(offer.data, own)
  return { items, index: hasOwn ? 0 : otherwise }
}

/** The reference price of what is listed; unknown, as staff are told, where it doesn't come. */
export async function countPrice(
  { edition, ask, ui }: MatDesk,
  { look, parts }: DividedMat,
  changes: Changes,
  task: Task,
): Promise<number | undefined> {
  if (!edition.hasPriceEntry || look.mode === 'pm') return undefined
  const rows = parts.flatMap((part) => ({ ...part, ...changes.get(part) }).listed ?? [])
  const answer = await ask('priceType', priceQuestion(rows), task)
  if (answer.ok) return Number(answer.data.price.price)
  if (wordOf(answer)) ui.toast(wordOf(answer))
}

/** From the lists of a part to its picture: material, pattern or texture, then colour. Flat mats offer colours only. */
export function wayDown(
  desk: MatDesk,
  mat: DividedMat,
  part: MatPart,
  /** Changes as soon as a colour is put on. */
  last: LastNamed,
  put: (dressing: Dressing) => void,
): Way<MatLevels> {
  const { edition, ask } = desk
  const { look, parts } = mat
  const around = { ...look, edition, parts }
  const withPath = (path: Path<MatLevels>): MatPart => ({ ...part, path })
  const hasTextures = part.named === 'dc' && edition.bottom !== 'texture'
  const { noOptions, noColours } = edition.texts
  let showPrices: PutOn | undefined

  async function offered(task: Task, question: ReturnType<typeof optionQuestion>, none?: string) {
    task.busy('加载中')
    const answer = await ask('getFootAttrs', question, task)
    part.isLost = !answer.ok
    const offer = task.take(answer)
    return none && offer?.data.length === 0 ? task.stop(none, 3000) : offer
  }

  const offers: Way<MatLevels>['offers'] = {
    async option(task) {
      const offer = await offered(task, optionQuestion(around, part), noOptions)
      if (!offer) return
      part.level = offer.attr_type_id
      const own = part.named === 'pk' ? 'attr_id6' : part.level === ATTR.texture ? 'attr_id7' : 'attr_id4'
      const level = ownLevel(offer, part.own?.[own], edition.firstOption === 'put on' ? 0 : -1)
      showPrices = await desk.beforeOptions(look, part, level.items, task)
      return level
    },
    ...(hasTextures && {
      async texture(task, above) {
        const offer = await offered(task, textureQuestion(around, withPath(above)), noOptions)
        // Another material keeps the texture, where it has it.
        return offer && ownLevel(offer, part.listed?.attr_id7, -1)
      },
    }),
    async colour(task, above) {
      const option = chosenOf(above.option)
      if (isNothing(part, option)) return { items: [], index: 0 }
      const offer = await offered(task, colourQuestion(around, withPath(above)), noColours)
      const isAgain = !part.own && option === chosenOf(part.worn.option)
      const kept = isAgain ? part.worn.colour?.index : undefined
      return offer && ownLevel(offer, part.own?.attr_id5, kept ?? (edition.firstColour === 'put on' ? 0 : -1))
    },
  }
  const flatOffers: Way<MatLevels>['offers'] = {
    async colour(task) {
      const offer = await offered(task, flatColourQuestion(around, part))
      return offer && ownLevel(offer, part.own?.attr_id5, -1)
    },
  }

  /** What the choice means for the part that goes with this one; nothing when the server can't be asked. */
  async function follow(task: Task, path: Path<MatLevels>): Promise<Changes | undefined> {
    const rule = look.mode === '360' && RULES[part.named as keyof typeof RULES]
    const follower = rule && parts.find(({ named }) => named === rule.follower)
    const level = hasTextures ? 'texture' : 'option'
    const chosen = chosenOf(path[level])
    if (!rule || !follower || chosen === chosenOf(part.worn[level])) return new Map()
    task.busy('加载中')
    const answer = await ask(rule.ask, { [rule.by]: chosen?.id } as never, task)
    if (!answer.ok && answer.why !== 'refused') return task.take(answer)
    const isOffered = answer.ok && Number(answer.data) === 1
    const isRenewed = rule.follower === 'pk' && edition.renewsInlays
    return new Map([
      [
        follower,
        {
          isOffered,
          ...(!isOffered && gone(follower)),
          ...(isRenewed && { path: {} }),
        },
      ],
    ])
  }

  const open = (path: Path<MatLevels>) => {
    showPrices?.()
    part.path = path
  }
  return {
    offers: look.mode === 'pm' ? flatOffers : offers,
    open,
    async wear(task, path) {
      const changes = await follow(task, path)
      if (!changes || !task.isCurrent()) return
      const worn = { path, worn: path, isLifted: false }
      const colour = chosenOf(path.colour)
      if (!colour) {
        changes.set(part, { ...gone(part), ...worn })
        const price = await countPrice(desk, mat, changes, task)
        return () => (open(path), put({ changes, price }))
      }

      task.busy('加载中')
      const levels = layerLevels(around, withPath(path), colour, last)
      const address = layerAddress(look, levels)
      const listed = listedPick(around, withPath(path), colour)
      changes.set(part, { listed })
      const [found, price] = await Promise.all([
        probe(address, task.signal),
        countPrice(desk, mat, changes, task),
      ])
      const isFound = task.take(found)
      if (isFound === undefined) return
      if (isFound) await loadAll([address])
      return () => {
        open(path)
        if (part.named === 'dc' || part.named === 'mc') last[part.named] = levels
        changes.set(part, { ...worn, listed, layer: isFound ? address : NO_LAYER })
        put({ changes, price, colour, isFound })
      }
    },
  }
}
