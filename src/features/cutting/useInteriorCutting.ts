import { computed, ref } from 'vue'
import { createCutter } from '@/engine/cutter'
import type { InteriorEditor } from '@/features/interior/editor'
import { cdnAddress } from '@/net/address'
import { DATA_ERROR } from '@/net/apiResult'
import { postArchive } from '@/web/api'
import { editorUi as ui } from '@/web/editorUi'
import { type UncutPanorama, useBatchCutting } from './batchCutting'

/** A viewpoint of a color scheme, and the unrolled panorama that its tiles are cut from. */
interface MarkedView extends UncutPanorama {
  plan_id: number
  view: number
  panorama: string | undefined
}

/** Cuts the interior panoramas of one car: every viewpoint of every scheme of every plan. */
export function useInteriorCutting(productId: string, editor: () => InteriorEditor) {
  const cutter = createCutter(ui)
  const isPaused = ref(false)

  const position = () => {
    const { tree } = editor()
    const { top, series, plan } = tree.position
    return [top, series, plan, tree.schemeIndex, tree.viewpoint]
  }
  /** The selected plan, if its schemes are loaded. Undefined if the selected tab or series is empty. */
  const openPlan = () => {
    const { current, plans, position } = editor().tree
    return current && plans[position.plan] === current.plan ? current.plan : undefined
  }

  const batch = useBatchCutting<MarkedView>({
    ui,
    cut: ({ panorama, plan_id, color_id, view }) =>
      panorama
        ? cutter.cutColor(cdnAddress(panorama), {
            product_id: productId,
            plan_id,
            color_id,
            views_index: view,
          })
        : undefined,
    async upload(archive, query) {
      const result = await postArchive('receiveColorZip', archive, query)
      if (result.ok) return result.msg
      if (!result.isReported)
        ui.toast(result.reason === 'refused' ? result.msg || DATA_ERROR : '上传失败，请重试')
    },
    marked() {
      const { scheme, viewpoint } = editor().tree
      const plan = openPlan()
      const color = scheme?.productColor?.[0]
      const view = color?.productColorImage?.[viewpoint]
      if (!plan || !scheme || !color || !view) return undefined
      return {
        product_id: color.product_id ?? productId,
        plan_id: plan.id,
        color_id: scheme.id,
        view: viewpoint,
        panorama: view.image_path,
      }
    },
    position,
    counts() {
      const { tabs, series, plans, schemes, viewpoints } = editor().tree
      const isOpen = !!openPlan()
      return [
        tabs.length,
        series.length,
        plans.length,
        isOpen ? schemes.length : 0,
        isOpen ? viewpoints.length : 0,
      ]
    },
    mark: ([top, series, plan, scheme, view]) =>
      editor().tree.mark({ top: top!, series: series!, plan: plan! }, scheme!, view!),
  })

  /** Ends the batch when cutting stops for any reason, so that the next view that staff choose is shown, not cut. */
  async function run(cut: () => Promise<void>) {
    if (batch.isCutting.value) return
    isPaused.value = false
    await cut()
    batch.pause()
  }

  return {
    isCutting: batch.isCutting,
    isDone: batch.isDone,
    status: computed(() => (batch.isCutting.value && !isPaused.value ? '切割中' : '未开始')),
    cutPhoto: () => run(batch.start),
    cutAll: () => run(batch.startAll),
    pause() {
      isPaused.value = true
      batch.pause()
    },
    dispose: batch.dispose,
  }
}
