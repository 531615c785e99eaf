import { computed, reactive, ref, shallowRef } from 'vue'
import type { Task } from '@/editor/taskRunner'
import type { LoadResult } from '@/engine/core/loadTasks'
import type { HdSize } from '@/engine/panorama/faces'
import type { CameraPose } from '@/engine/core/view'
import type { LayeredLook } from '@/engine/panorama/types'
import type { InteriorContext } from './editorContext'
import type { TileView } from './host'

export const NO_PICTURE = '暂无效果图'
const NO_ORIGINAL = '该方案暂无对比数据'

/** What is on screen: a complete panorama as tiles, or layers over the original interior. */
export type PanoramaContent = 'nothing' | 'tiles' | 'zones' | 'parts' | 'composite'

/** Shows another viewpoint for a snapshot, then restores the previous one. */
export interface OtherViewpoint {
  show(): Promise<LoadResult>
  restore(): Promise<void>
}

/** Path prefix of the original interior's faces, seen from the same viewpoint. Empty if there are none. */
interface CompareTarget {
  originalInterior: string
}

/** Keeps track of what the engine shows, and chooses the engine calls that show something else. */
export function usePanorama({ engine, host, ui, edition }: InteriorContext) {
  const shown = ref<PanoramaContent>('nothing')
  let originalInterior = ''
  /** Whether the compare view is open. The engine closes it by itself when the picture is removed. */
  const isComparing = ref(false)
  /**
   * Set while the compare view is closed for a snapshot. Each snapshot sets a new object here, so that only the latest
   * one reopens the view.
   */
  const pausedCompare = shallowRef<object>()
  let isLoadingLayers = false

  async function compare(isOn: boolean, signal?: AbortSignal): Promise<boolean> {
    if (!isOn) return engine.compare(null)
    const isShown = await engine.compare(originalInterior, () => (isComparing.value = false), signal)
    // False may only mean that a newer call has replaced this one.
    if (isShown) isComparing.value = true
    return isShown
  }

  /** Sets the original interior to compare with. An open compare view changes with it, or closes if there is none. */
  async function updateCompare(compareWith: string, signal?: AbortSignal) {
    const isElsewhere = compareWith !== originalInterior
    originalInterior = compareWith
    if (!isComparing.value || !isElsewhere) return
    if (!originalInterior) ui.toast(NO_ORIGINAL)
    if (!originalInterior || !(await compare(true, signal))) await compare(false)
  }

  /**
   * Shows a panorama. If its pictures can't be loaded, the previous picture stays. If that is a panorama, it also stays when
   * `signal` is aborted.
   */
  async function showTiles(
    { originalInterior: compareWith, ...view }: TileView & CompareTarget & { mask?: string },
    signal?: AbortSignal,
  ): Promise<LoadResult> {
    const result = await (shown.value === 'tiles' ? engine.swap(view, signal) : engine.start(view))
    if (result !== 'shown') return result
    shown.value = 'tiles'
    await updateCompare(compareWith, signal)
    return result
  }

  /** Removes the picture, for looks that have none. */
  function clear() {
    engine.release()
    shown.value = 'nothing'
  }

  async function showLayers(look: LayeredLook, as: 'zones' | 'parts', progress?: string) {
    if (!look.base) {
      ui.toast('该方案未上底图')
      return false
    }
    // The many layers of these looks are too much for some tablets, so the engine merges them.
    const isMerged = as === 'parts' && edition.diy.mergedOnIos && host.launch().isIos
    isLoadingLayers = true
    const isShown = await engine.showLayers(look, { progress, isMerged })
    isLoadingLayers = false
    if (!isShown) return false
    shown.value = as
    await updateCompare(look.base)
    return true
  }

  async function showComposite(look: LayeredLook, size: HdSize, { signal }: Pick<Task, 'signal'>) {
    const isShown = await engine.composeHd(look, size, signal)
    if (isShown) shown.value = 'composite'
    return isShown
  }

  return reactive({
    shown,
    /** True while a snapshot interrupts the compare view, too. */
    isComparing: computed(() => isComparing.value || !!pausedCompare.value),
    showTiles,
    clear,
    showLayers,
    /** True while layers are loading. The engine may have removed the previous picture already. */
    isLoadingLayers: () => isLoadingLayers,
    showComposite,
    async compare() {
      if (shown.value === 'nothing') ui.toast(NO_PICTURE)
      else if (!originalInterior) ui.toast(NO_ORIGINAL)
      else await compare(true)
    },
    async endCompare() {
      const wasPaused = pausedCompare.value
      pausedCompare.value = undefined
      if (isComparing.value || wasPaused) await compare(false)
    },
    /**
     * Returns a snapshot of the look, or an empty string if its pictures or its viewpoint can't be loaded or the task was
     * aborted. The camera keeps the snapshot's pose afterwards, except on pages that also show the exterior.
     */
    async takeSnapshot(
      { signal }: Pick<Task, 'signal'>,
      pose: CameraPose,
      size: 'share' | 'cover',
      viewpoint?: OtherViewpoint,
    ) {
      const ownPose = host.toExterior && (await engine.readPose())
      // The compare view splits the screen, so close it before the snapshot.
      const thisPause = isComparing.value || pausedCompare.value ? (pausedCompare.value = {}) : undefined
      if (thisPause) await compare(false)
      const aborted = new Promise<''>((resolve) => signal.addEventListener('abort', () => resolve('')))
      const take = async () => {
        const isThere = !viewpoint || (await viewpoint.show()) === 'shown'
        if (!isThere || signal.aborted) return ''
        return engine.snapshot(size, { pose, signal })
      }
      // If staff cancel, restore the previous view and the compare view at once.
      const failed = (error: unknown) => {
        console.warn(error)
        return ''
      }
      const picture = await Promise.race([take().catch(failed), aborted])
      if (ownPose && !ui.pageClosed.aborted) void engine.pose(ownPose)
      if (!ui.pageClosed.aborted) await viewpoint?.restore()
      if (thisPause && thisPause === pausedCompare.value && !ui.pageClosed.aborted) await compare(true)
      if (thisPause === pausedCompare.value) pausedCompare.value = undefined
      return picture
    },
  })
}
export type Panorama = ReturnType<typeof usePanorama>
