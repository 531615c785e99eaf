import { computed, reactive, shallowRef } from 'vue'
import type { Task } from '@/editor/taskRunner'
import type { LayeredLook } from '@/engine/panorama/types'
import { layerChoice } from '@/features/editor2d/layerName'
import { ATTR } from '@/net/attributeTypes'
import { type InteriorContext, refuseMismatch } from './editorContext'
import type { Look } from './look'
import type { Panorama } from './panorama'
import { layerKey } from './paths'
import type { PlanTree } from './planTree'
import {
  withMaterialAndColor,
  isMaterialOf,
  isSameSubPart,
  materialLevel,
  bottomFirst,
  sortItems,
} from './rules'
import type { DiyColor, DiyMaterial, DiyPart, DiyPartChild, HueGroupItem } from './types'

/** Swatch of a colour that the look wears, offered when the look is saved. */
export interface ColorSwatch {
  id: string
  image_path: string
  named: string
}

/** A sub-part of a part, with a material that it comes in. */
interface SubPartMaterial {
  part: DiyPart
  subPart: DiyPartChild
  material: DiyMaterial
}
export interface PartColor extends SubPartMaterial {
  color: DiyColor
}

const NO_PARTS = '该方案暂无DIY搭配'
export const PROGRESS = '正在切换DIY数据'
const FRONT_FACE = 'am'
const BACK_FACE = 'bm'

interface DiyLookDeps {
  look: Look
  panorama: Panorama
  tree: PlanTree
}

/** A look made piece by piece: its list, and the layers that show it. They change together or not at all. */
export function useDiyLook(
  { engine, ui, edition, paths }: InteriorContext,
  { look, panorama, tree }: DiyLookDeps,
) {
  /** As the layers were first laid: what a colour doesn't change comes from here. */
  let firstItems: HueGroupItem[] = []
  const layers = shallowRef<LayeredLook>({ layers: [] })
  /** The steering wheel's back face was coloured by hand and no longer follows its front. */
  let hasOwnBackColor = false

  const itemOf = (part: DiyPart, subPart: DiyPartChild, items = look.items) =>
    items.find(isSameSubPart(part, subPart))
  const isMadeOf = ({ part, subPart, material }: SubPartMaterial) => {
    const item = itemOf(part, subPart)
    return !!item && isMaterialOf(item, material)
  }
  const wears = ({ color, ...piece }: PartColor) =>
    isMadeOf(piece) && itemOf(piece.part, piece.subPart)!.attr_name5 === color.named

  /** Lays the whole look over the unchanged interior. */
  async function showItems(task: Task, items: HueGroupItem[]): Promise<boolean> {
    const shown = tree.current
    const sorted =
      edition.diy.stack === 'listed' ? bottomFirst(items) : sortItems(items, shown?.parts.parts ?? [])
    if (!sorted) {
      refuseMismatch(task, ui)
      return false
    }
    if (!shown || sorted.length === 0) {
      task.stop(NO_PARTS)
      return false
    }
    const laid = {
      base: paths.originalInterior(shown.views[0]),
      layers: sorted.map((item) => ({
        key: layerKey(item.type_named, item.attr_name3),
        ...paths.layer(edition.diy.firstRoot, shown.plan, item.type_named, layerChoice(item)),
      })),
    }
    if (!(await panorama.showLayers(laid, 'parts', PROGRESS))) return false
    look.items = firstItems = sorted
    hasOwnBackColor = false
    layers.value = laid
    return true
  }

  /** False, with a word to staff, when the piece stays as it was. */
  async function applyColor({ part, subPart, material, color }: PartColor): Promise<boolean> {
    const item = itemOf(part, subPart)
    const first = itemOf(part, subPart, firstItems)
    if (!item || !first) {
      ui.toast('暂无对应部位')
      return false
    }
    const isFront = subPart.named === FRONT_FACE
    const isFollowed = isFront && (!hasOwnBackColor || !isMaterialOf(item, material))
    const hasBack = look.items.some(isSameSubPart(part, { named: BACK_FACE }))
    const pieces = isFollowed && hasBack ? [FRONT_FACE, BACK_FACE] : [subPart.named]

    const choice = {
      ...layerChoice(first),
      [material.attr_type_id]: material.named,
      [color.attr_type_id]: color.named,
    }
    const painted = pieces.map((piece) => ({
      key: layerKey(part.named, piece),
      ...paths.layer(edition.diy.repaintRoot, tree.current!.plan, part.named, { ...choice, 3: piece }),
    }))
    if (!(await engine.swapLayers(painted))) return false

    if (isFollowed) hasOwnBackColor = false
    else if (subPart.named === BACK_FACE) hasOwnBackColor = true
    layers.value = {
      base: layers.value.base,
      layers: layers.value.layers.map((layer) => painted.find(({ key }) => key === layer.key) ?? layer),
    }
    look.items = look.items.map((entry) => {
      if (entry.type_named !== part.named || !pieces.includes(entry.attr_name3)) return entry
      const dressed = withMaterialAndColor(entry, material, color, materialLevel(entry, edition.diy))
      // Lists read the texture of a mat's bottom at its own level, also where the page records it at another one.
      return entry.attr_name3 === 'dc'
        ? withMaterialAndColor(dressed, material, color, ATTR.texture)
        : dressed
    })
    return true
  }

  return reactive({
    layers,
    cards: computed(() => {
      const cards = new Map<string, ColorSwatch>()
      for (const { type_named, attr_name3, attr_name5: named, cover_path5: image_path = '' } of look.items)
        if (named && !cards.has(named))
          cards.set(named, { id: `${type_named}-${attr_name3}`, image_path, named })
      return [...cards.values()]
    }),
    itemOf,
    isMadeOf,
    wears,
    showItems,
    applyColor,
  })
}
export type DiyLook = ReturnType<typeof useDiyLook>
