import { reactive, ref } from 'vue'
import type { Task } from '@/editor/taskRunner'
import type { LoadResult } from '@/engine/core/loadTasks'
import type { HdSize } from '@/engine/panorama/faces'
import type { CameraPose } from '@/engine/core/view'
import type { LayeredLook } from '@/engine/panorama/types'
import type { InteriorContext } from './editorContext'
import type { TileView } from './host'

export const NO_PICTURE = '暂无效果图'
const NOTHING_BARE = '该方案暂无对比数据'

/** What is on screen: a whole panorama as tiles, or layers over the unchanged interior. */
export type PanoramaContent = 'nothing' | 'tiles' | 'zones' | 'parts' | 'composite'

/** Another viewpoint than the one on screen, for as long as a picture is taken from there. */
export interface OtherViewpoint {
  show(): Promise<LoadResult>
  putBack(): Promise<void>
}

/** Prefix of the unchanged interior's faces in the same place; empty where nobody has drawn it. */
interface CompareTarget {
  bare: string
}

/** Knows what the engine shows, so that everybody else only says what should be shown next. */
export function usePanorama({ engine, host, ui, edition }: InteriorContext) {
  const shown = ref<PanoramaContent>('nothing')
  let bare = ''
  /** The unchanged interior stands beside the look. The engine ends that by itself when the picture goes. */
  const isComparing = ref(false)
  /** It makes way for a picture that is being taken, and comes back. */
  let aside: object | undefined

  async function compare(isOn: boolean): Promise<boolean> {
    if (!isOn) return engine.compare(null)
    const isShown = await engine.compare(bare, () => (isComparing.value = false))
    // One that was overtaken says nothing about the one that overtook it.
    if (isShown) isComparing.value = true
    return isShown
  }

  /** The picture shows another place: the bare interior follows, if anybody has drawn it there. */
  async function follow(compareWith: string) {
    const isElsewhere = compareWith !== bare
    bare = compareWith
    if (!isComparing.value || !isElsewhere) return
    if (!bare) ui.toast(NOTHING_BARE)
    if (!bare || !(await compare(true))) await compare(false)
  }

  /** Replaces whatever is shown. When pictures are missing, what was shown stays. */
  async function showTiles({
    bare: compareWith,
    ...view
  }: TileView & CompareTarget & { mask?: string }): Promise<LoadResult> {
    const end = await (shown.value === 'tiles' ? engine.swap(view) : engine.start(view))
    if (end !== 'shown') return end
    shown.value = 'tiles'
    await follow(compareWith)
    return end
  }

  /** For looks that have no pictures: there is nothing to compare either. */
  function clear() {
    engine.release()
    shown.value = 'nothing'
  }

  async function showLayers(look: LayeredLook, as: 'zones' | 'parts', progress?: string) {
    if (!look.base) {
      ui.toast('该方案未上底图')
      return false
    }
    // Looks made of many parts are too much for some tablets.
    const isMerged = as === 'parts' && edition.diy.mergedOnIos && host.launch().isIos
    const isShown = await engine.showLayers(look, { progress, isMerged })
    if (!isShown) return false
    shown.value = as
    await follow(look.base)
    return true
  }

  async function showComposite(look: LayeredLook, size: HdSize) {
    const isShown = await engine.composeHd(look, size)
    if (isShown) shown.value = 'composite'
    return isShown
  }

  return reactive({
    shown,
    isComparing,
    showTiles,
    clear,
    showLayers,
    showComposite,
    async compare() {
      if (shown.value === 'nothing') ui.toast(NO_PICTURE)
      else if (!bare) ui.toast(NOTHING_BARE)
      else await compare(true)
    },
    async endCompare() {
      const wasAside = aside
      aside = undefined
      if (isComparing.value || wasAside) await compare(false)
    },
    /**
     * The look as a picture; empty when its viewpoint can't be had, or the task has ended. The camera stays where it was
     * taken, but not where one comes and goes from outside.
     */
    async takeSnapshot(
      { signal }: Pick<Task, 'signal'>,
      pose: CameraPose,
      size: 'share' | 'cover',
      viewpoint?: OtherViewpoint,
    ) {
      const ownPose = host.toExterior && (await engine.readPose())
      // Half a screen makes half a picture.
      const own = isComparing.value || aside ? (aside = {}) : undefined
      if (own) await compare(false)
      const ended = new Promise<''>((resolve) => signal.addEventListener('abort', () => resolve('')))
      const take = async () => {
        const isThere = !viewpoint || (await viewpoint.show()) === 'shown'
        if (!isThere || signal.aborted) return ''
        void engine.pose(pose)
        return engine.snapshot(size)
      }
      // Staff who don't wait for it have their own view and the comparison back at once.
      const picture = await Promise.race([take(), ended])
      if (ownPose && !ui.pageClosed.aborted) void engine.pose(ownPose)
      if (!ui.pageClosed.aborted) await viewpoint?.putBack()
      if (own && own === aside && !ui.pageClosed.aborted) await compare(true)
      if (own === aside) aside = undefined
      return picture
    },
  })
}
export type Panorama = ReturnType<typeof usePanorama>
