import { selectedItem, type Level, type Path, type Cascade } from '@/editor/cascade'
import type { Commit, Task } from '@/editor/taskRunner'
import { loadExistingLayers } from '@/features/editor2d/loadLayers'
import { NO_LAYER } from '@/features/editor2d/schemeLayers'
import { errorMessage } from '@/net/apiResult'
import type { MatContext } from './editorContext'
import { type LastLevels, layerAddress, layerLevels } from './layers'
import type { MatLevels, MatLook, MatPart } from './look'
import { isNoneOption, optionField, toListEntry, schemeChoiceFirst, priceParams } from './partChoices'
import { colorParams, flatColorParams, optionParams, textureParams } from './requests'
import type { MatOption, MatOptions } from './types'

/** A scheme with its parts. */
export interface MatWithParts {
  look: MatLook
  parts: MatPart[]
}
/** Changed fields of the tapped part, and of the part that depends on it. */
export type PartChanges = Map<MatPart, Partial<MatPart>>
export interface MatUpdate {
  changes: PartChanges
  /** Reference price of all parts together, on pages that show it. */
  price: number | undefined
  /** The chosen color, and whether it has a picture. */
  color?: MatOption
  isFound?: boolean
}

/** Endpoints that tell whether a top material allows an inlay, and a bottom texture a high side. */
const FOLLOWER_RULES = {
  mc: { ask: 'showBlock', by: 'material', follower: 'pk' },
  dc: { ask: 'showHighSide', by: 'texture', follower: 'gb' },
} as const

/** Changes that remove a part from the look. Its options stay in the panel. */
export const removedPart = ({ path: { option } }: MatPart): Partial<MatPart> => ({
  layer: undefined,
  listEntry: undefined,
  applied: {},
  path: option ? { option: { ...option, index: -1 } } : {},
})

const schemeLevel = (
  options: MatOptions,
  schemeChoice: number | undefined,
  otherwise: number,
  /** Selected in place of the scheme's option, if the list contains it. */
  preferred?: MatOption,
): Level<MatOption> => {
  const { list: items, hasSchemeChoice } = schemeChoiceFirst(options.data ?? [], schemeChoice)
  const preferredIndex = items.findIndex(({ id }) => id === preferred?.id)
  return { items, index: preferredIndex >= 0 ? preferredIndex : hasSchemeChoice ? 0 : otherwise }
}

/**
 * Loads the reference price of the listed parts. Returns undefined if the server has none, or if the request failed; an
 * error message has been shown then.
 */
export async function loadReferencePrice(
  { edition, ask, ui }: MatContext,
  { look, parts }: MatWithParts,
  changes: PartChanges,
  task: Task,
): Promise<number | undefined> {
  if (!edition.hasPriceEntry || look.mode === 'pm') return undefined
  const rows = parts.flatMap((part) => ({ ...part, ...changes.get(part) }).listEntry ?? [])
  const response = await ask('priceType', priceParams(rows), task)
  if (response.ok) return response.data?.price ? Number(response.data.price.price) : undefined
  if (errorMessage(response)) ui.toast(errorMessage(response))
}

/** Loads and applies the options of a part: material, pattern or texture, then color. Flat mats have only colors. */
export function createCascade(
  editorContext: MatContext,
  mat: MatWithParts,
  part: MatPart,
  /** Updated when a color is applied. */
  last: LastLevels,
  applyUpdate: (update: MatUpdate) => void,
  /** True if staff have only opened the part, and haven't tapped an option or a color. */
  isOpening: boolean,
): Cascade<MatLevels> {
  const { edition, ask } = editorContext
  const { look, parts } = mat
  const deps = { ...look, edition, parts }
  const withPath = (path: Path<MatLevels>): MatPart => ({ ...part, path })
  const hasTextures = part.named === 'dc' && edition.bottom !== 'texture'
  const { noOptions, noColors } = edition.texts
  let showPrices: Commit | undefined
  /** The applied choice, if the options are loaded again. It is kept as far as it is still offered. */
  let kept: Path<MatLevels> = {}
  const isKept = (path: Path<MatLevels>) =>
    !!kept.option &&
    (Object.keys(path) as (keyof MatLevels)[]).every(
      (name) => selectedItem(path[name])?.id === selectedItem(kept[name])?.id,
    )

  async function loadLevel(task: Task, params: ReturnType<typeof optionParams>, none?: string) {
    task.showLoading('加载中')
    const response = await ask('getFootAttrs', params, task)
    part.hasFailed = !response.ok
    const options = task.dataOrStop(response)
    return none && options && !options.data?.length ? task.stop(none, 3000) : options
  }

  const loadOptions: Cascade<MatLevels>['loadOptions'] = {
    async option(task) {
      const options = await loadLevel(task, optionParams(deps, part), noOptions)
      if (!options) return
      part.level = options.attr_type_id
      kept = part.applied
      const level = schemeLevel(
        options,
        part.schemeChoice?.[optionField(edition, part)],
        edition.firstOption === 'applied' ? 0 : -1,
        selectedItem(kept.option),
      )
      showPrices = await editorContext.prepareOptionList(look, part, level.items, task)
      return level
    },
    ...(hasTextures && {
      async texture(task, above) {
        const options = await loadLevel(task, textureParams(deps, withPath(above)), noOptions)
        // Keep the texture if the new material has it, too.
        return options && schemeLevel(options, part.listEntry?.attr_id7, -1)
      },
    }),
    async color(task, above) {
      const option = selectedItem(above.option)
      if (isNoneOption(part, option)) return { items: [], index: 0 }
      const options = await loadLevel(task, colorParams(deps, withPath(above)), noColors)
      // Parts that the scheme doesn't have also keep their color after another tap on the same option.
      const previous = part.schemeChoice ? kept : part.applied
      const isSameOption = option?.id === selectedItem(previous.option)?.id
      return (
        options &&
        schemeLevel(
          options,
          part.schemeChoice?.attr_id5,
          edition.firstColor === 'applied' ? 0 : -1,
          isSameOption ? selectedItem(previous.color) : undefined,
        )
      )
    },
  }
  const loadFlatOptions: Cascade<MatLevels>['loadOptions'] = {
    async color(task) {
      const options = await loadLevel(task, flatColorParams(deps, part))
      return options && schemeLevel(options, part.schemeChoice?.attr_id5, -1)
    },
  }

  /** Loads the changes of the part that depends on this one. Returns undefined if that failed. */
  async function loadFollowerChanges(task: Task, path: Path<MatLevels>): Promise<PartChanges | undefined> {
    const rule = look.mode === '360' && FOLLOWER_RULES[part.named as keyof typeof FOLLOWER_RULES]
    const follower = rule && parts.find(({ named }) => named === rule.follower)
    const level = hasTextures ? 'texture' : 'option'
    const selected = selectedItem(path[level])
    if (!rule || !follower || selected === selectedItem(part.applied[level])) return new Map()
    task.showLoading('加载中')
    const response = await ask(rule.ask, { [rule.by]: selected?.id } as never, task)
    if (!response.ok && response.reason !== 'refused') return task.dataOrStop(response)
    const isOffered = response.ok && Number(response.data) === 1
    const isReloaded = rule.follower === 'pk' && edition.reloadsInlays
    return new Map([
      [
        follower,
        {
          isOffered,
          ...(!isOffered && removedPart(follower)),
          ...(isReloaded && { path: {} }),
        },
      ],
    ])
  }

  const openLists = (path: Path<MatLevels>) => {
    showPrices?.()
    part.path = path
  }
  return {
    loadOptions: look.mode === 'pm' ? loadFlatOptions : loadOptions,
    openLists,
    async prepare(task, path) {
      if (isKept(path)) return () => (openLists(path), void (part.applied = path))
      const changes = await loadFollowerChanges(task, path)
      if (!changes || !task.isCurrent()) return
      const applied = { path, applied: path, isHidden: false }
      const color = selectedItem(path.color)
      if (!color) {
        changes.set(part, { ...removedPart(part), ...applied })
        const price = await loadReferencePrice(editorContext, mat, changes, task)
        return () => (openLists(path), applyUpdate({ changes, price }))
      }

      task.showLoading('加载中')
      const levels = layerLevels(deps, withPath(path), color, last)
      const address = layerAddress(look, levels)
      const listEntry = toListEntry(deps, withPath(path), color)
      changes.set(part, { listEntry })
      const [found, price] = await Promise.all([
        loadExistingLayers(task, [address], { isOpening }),
        loadReferencePrice(editorContext, mat, changes, task),
      ])
      if (!found) return
      const isFound = found[0]!
      return () => {
        openLists(path)
        if (part.named === 'dc' || part.named === 'mc') last[part.named] = levels
        changes.set(part, { ...applied, listEntry, layer: isFound ? address : NO_LAYER })
        applyUpdate({ changes, price, color, isFound })
      }
    },
  }
}
