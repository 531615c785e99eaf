import { computed, ref } from 'vue'
import { createCutter } from '@/engine/cutter'
import type { InteriorEditor } from '@/features/interior/editor'
import { cdnAddress } from '@/net/address'
import { BAD_DATA } from '@/net/apiResult'
import { postArchive } from '@/web/api'
import { editorUi as ui } from '@/web/editorUi'
import { type UncutPanorama, useBatchCutting } from './batchCutting'

/** A viewpoint of a colour scheme, and the unrolled panorama that its tiles are cut from. */
interface MarkedView extends UncutPanorama {
  plan_id: number
  view: number
  panorama: string | undefined
}

/** The maker's staff cut a whole car: viewpoint by viewpoint, scheme by scheme, plan by plan. */
export function useInteriorCutting(productId: string, editor: () => InteriorEditor) {
  const cutter = createCutter(ui)
  const isPaused = ref(false)

  const place = () => {
    const { tree } = editor()
    const { top, series, plan } = tree.place
    return [top, series, plan, tree.schemeIndex, tree.viewpoint]
  }
  /** The plan whose schemes are at hand; none while an empty series or tab is marked. */
  const openPlan = () => {
    const { current, plans, place } = editor().tree
    return current && plans[place.plan] === current.plan ? current.plan : undefined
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
      const end = await postArchive('receiveColorZip', archive, query)
      if (end.ok) return end.msg
      if (!end.isReported) ui.toast(end.reason === 'refused' ? end.msg || BAD_DATA : '上传失败，请重试')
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
    place,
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

  /** A walk that came to a stop is over: what staff choose next is shown again. */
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
    end: batch.end,
  }
}
