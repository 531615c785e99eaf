import { computed, reactive, shallowRef } from 'vue'
import type { Task } from '@/editor/taskRunner'
import type { LayeredLook } from '@/engine/panorama/types'
import { layerNameParts } from '@/features/editor2d/layerName'
import { ATTR } from '@/net/attributeTypes'
import { type InteriorContext, stopForMismatch } from './editorContext'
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

/** A color of the look. When staff save the look, they choose one or two of these as its preview. */
export interface ColorSwatch {
  id: string
  image_path: string
  named: string
}

/** A sub-part with one of its materials. */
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

/** The look that staff make part by part: items, and layers that show them. Both change together or not at all. */
export function useDiyLook(
  { engine, ui, edition, paths }: InteriorContext,
  { look, panorama, tree }: DiyLookDeps,
) {
  /** The items as they were first shown. Attributes that a new color doesn't change are read from here. */
  let firstItems: HueGroupItem[] = []
  const layers = shallowRef<LayeredLook>({ layers: [] })
  /** True if staff colored the steering wheel's back face. It no longer follows the front face then. */
  let hasOwnBackColor = false
  /** True if the back face kept its material because there were no pictures of it in the front face's. */
  let keepsBackMaterial = false

  const itemOf = (part: DiyPart, subPart: DiyPartChild, items = look.items) =>
    items.find(isSameSubPart(part, subPart))
  const hasMaterial = ({ part, subPart, material }: SubPartMaterial) => {
    const item = itemOf(part, subPart)
    return !!item && isMaterialOf(item, material)
  }
  const isApplied = ({ color, ...rest }: PartColor) =>
    hasMaterial(rest) && itemOf(rest.part, rest.subPart)!.attr_name5 === color.named

  /** Shows all items as layers over the original interior. Returns false if that failed. */
  async function showItems(task: Task, items: HueGroupItem[]): Promise<boolean> {
    const shown = tree.current
    const sorted =
      edition.diy.stack === 'listed' ? bottomFirst(items) : sortItems(items, shown?.parts.parts ?? [])
    if (!sorted) {
      stopForMismatch(task, ui)
      return false
    }
    if (!shown || sorted.length === 0) {
      task.stop(NO_PARTS)
      return false
    }
    const newLook = {
      base: paths.originalInterior(shown.views[0]),
      layers: sorted.map((item) => ({
        key: layerKey(item.type_named, item.attr_name3),
        ...paths.layer(edition.diy.firstRoot, shown.plan, item.type_named, layerNameParts(item)),
      })),
    }
    if (!(await panorama.showLayers(newLook, 'parts', PROGRESS))) return false
    look.items = firstItems = sorted
    hasOwnBackColor = keepsBackMaterial = false
    layers.value = newLook
    return true
  }

  /**
   * Applies a color to one sub-part. Returns false if nothing changed: the task was aborted, or an error message has been shown.
   */
  async function applyColor(
    { signal }: Task,
    { part, subPart, material, color }: PartColor,
  ): Promise<boolean> {
    const item = itemOf(part, subPart)
    const first = itemOf(part, subPart, firstItems)
    if (!item || !first) {
      ui.toast('暂无对应部位')
      return false
    }
    const isFront = subPart.named === FRONT_FACE
    const backFollows = isFront && (!hasOwnBackColor || !isMaterialOf(item, material))
    const hasBack = look.items.some(isSameSubPart(part, { named: BACK_FACE }))
    const nameParts = {
      ...layerNameParts(first),
      [material.attr_type_id]: material.named,
      [color.attr_type_id]: color.named,
    }
    const layerOf = (subPartName: string) => ({
      key: layerKey(part.named, subPartName),
      ...paths.layer(edition.diy.repaintRoot, tree.current!.plan, part.named, {
        ...nameParts,
        3: subPartName,
      }),
    })
    const newLayers = [layerOf(subPart.named)]
    let isBackMissing = false
    if (backFollows && hasBack) {
      const back = layerOf(BACK_FACE)
      // Without pictures in this color, the back face stays as it is, and follows the next color of the front face.
      isBackMissing = await engine.isMissing(back, signal)
      if (!isBackMissing) newLayers.push(back)
    }
    if (!(await engine.swapLayers(newLayers, signal))) return false

    if (backFollows) {
      hasOwnBackColor = false
      keepsBackMaterial = isBackMissing
    } else if (subPart.named === BACK_FACE) hasOwnBackColor = true
    layers.value = {
      base: layers.value.base,
      layers: layers.value.layers.map((layer) => newLayers.find(({ key }) => key === layer.key) ?? layer),
    }
    look.items = look.items.map((entry) => {
      const key = layerKey(entry.type_named, entry.attr_name3)
      if (!newLayers.some((layer) => layer.key === key)) return entry
      const changed = withMaterialAndColor(entry, material, color, materialLevel(entry, edition.diy))
      // Lists read the material of a floor mat's bottom at the texture level, so write it there in every edition.
      return entry.attr_name3 === 'dc'
        ? withMaterialAndColor(changed, material, color, ATTR.texture)
        : changed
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
    hasMaterial,
    isApplied,
    keepsBackMaterial: () => keepsBackMaterial,
    showItems,
    applyColor,
  })
}
export type DiyLook = ReturnType<typeof useDiyLook>
