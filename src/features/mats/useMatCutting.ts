import { watch } from 'vue'
import { createCutter } from '@/engine/cutter'
import { useCutWalk } from '@/features/cutting/walk'
import { showModal } from '@/kit'
import { cdnAddress } from '@/net/address'
import { postArchive } from '@/plugins'
import { editorUi as ui } from '@/plugins/editorUi'
import type { MatScheme } from './types'
import type { FloorEditor } from './useFloorEditor'
import { wasCut } from './vr/vrLook'

/** The maker's staff cut the panoramas of mats' colour schemes on the tablet. */
export function useMatCutting(editor: () => FloorEditor) {
  /** Cut since the page was opened: the records at hand don't know it yet. */
  const done = new Set<number>()
  const hasPanorama = (scheme: MatScheme) => done.has(scheme.id) || wasCut(scheme)
  const markedScheme = () => editor().plans.scheme as MatScheme | undefined

  const marked = () => {
    const { marks } = editor().plans
    return marks ? [marks.category, marks.plan, marks.scheme] : []
  }

  const cutter = createCutter(ui)
  const walk = useCutWalk({
    ui,
    cut: ({ panoramas: [first, second] }) =>
      first ? cutter.cutFoot(second ? [first, second] : [first]) : undefined,
    async upload(archive, query) {
      const scheme = markedScheme()
      const end = await postArchive('receiveColorZip', archive, query)
      if (end.ok && scheme) done.add(scheme.id)
      if (end.ok || end.why === 'refused') return end.msg
      if (!end.isTold) ui.toast('上传失败，请重试')
    },
    marked() {
      const scheme = markedScheme()
      if (!scheme) return undefined
      const colour = scheme.productColor?.[0]
      const { vr_image_path, vr_image_seat_path } = colour?.productColorImage[0] ?? {}
      return {
        product_id: colour?.product_id ?? '',
        color_id: scheme.id,
        panoramas: [vr_image_path, vr_image_seat_path].flatMap((path) => (path ? cdnAddress(path) : [])),
      }
    },
    place: marked,
    counts() {
      const { categories, plans, marks } = editor().plans
      return [categories.length, plans.length, marks?.schemes.length ?? 0]
    },
    async mark(next) {
      const [category, plan, scheme] = next as [number, number, number]
      const { plans, taps } = editor()
      if (category !== plans.marks?.category) await plans.setCategory(category)
      else if (plan !== plans.marks.plan) await plans.setPlan(plan)
      else {
        plans.setScheme(scheme)
        taps.finish()
      }
      // A plan without schemes leaves the marks where they were.
      return marked().every((at, level) => at === next[level])
    },
  })

  watch(walk.isDone, (isDone) => {
    if (isDone) void showModal({ title: '提示', content: '切割完成', showCancel: false })
  })

  return {
    ...walk,
    hasPanorama,
    /** A scheme was marked: true when it is cut in place of being shown. */
    takes() {
      if (walk.takes()) return true
      const scheme = markedScheme()
      if (scheme && !hasPanorama(scheme)) ui.toast('需要切割', 3000)
      return false
    },
  }
}
