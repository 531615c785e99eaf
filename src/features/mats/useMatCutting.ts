import { watch } from 'vue'
import type { Level } from '@/editor/cascade'
import { createCutter } from '@/engine/cutter'
import { useBatchCutting } from '@/features/cutting/batchCutting'
import type { Scheme } from '@/features/editor2d/types'
import { showModal } from '@/kit'
import { cdnAddress } from '@/net/address'
import { postArchive } from '@/app'
import { useEditorUi } from '@/app/editorUi'
import type { MatScheme } from './types'
import type { FloorEditor } from './useFloorEditor'
import { wasCut } from './vr/vrLook'

/** The maker's staff cut the panoramas of mats' colour schemes on the tablet. */
export function useMatCutting(editor: () => FloorEditor) {
  /** Cut since the page was opened: the records at hand don't know it yet. */
  const done = new Set<number>()
  const hasPanorama = (scheme: MatScheme) => done.has(scheme.id) || wasCut(scheme)
  const markedScheme = () => editor().plans.scheme as MatScheme | undefined

  /** Series, plan and scheme. */
  const levels = () => Object.values(editor().plans.marks ?? {}) as Level<unknown>[]
  const place = () => levels().map(({ index }) => index)

  const ui = useEditorUi()
  const cutter = createCutter(ui)
  const batch = useBatchCutting({
    ui,
    cut: ({ panoramas: [first, second] }) =>
      first ? cutter.cutFoot(second ? [first, second] : [first]) : undefined,
    async upload(archive, query) {
      const scheme = markedScheme()
      const end = await postArchive('receiveColorZip', archive, query)
      if (end.ok && scheme) done.add(scheme.id)
      if (end.ok || end.reason === 'refused') return end.msg
      if (!end.isReported) ui.toast('上传失败，请重试')
    },
    marked() {
      const scheme = markedScheme()
      if (!scheme) return undefined
      const color = scheme.productColor?.[0]
      const { vr_image_path, vr_image_seat_path } = color?.productColorImage[0] ?? {}
      return {
        product_id: color?.product_id ?? '',
        color_id: scheme.id,
        panoramas: [vr_image_path, vr_image_seat_path].flatMap((path) => (path ? cdnAddress(path) : [])),
      }
    },
    place,
    counts: () => levels().map(({ items }) => items.length),
    async mark(next) {
      const [category, plan, scheme] = next as [number, number, number]
      const { plans, taps } = editor()
      const before = place()
      if (category !== before[0]) await plans.setCategory(category)
      else if (plan !== before[1]) await plans.setPlan(plan)
      else {
        plans.setScheme(scheme)
        await taps.flush()
      }
      // A plan without schemes leaves the marks where they were.
      return place().every((at, level) => at === next[level])
    },
  })

  watch(batch.isDone, (isDone) => {
    if (isDone) void showModal({ title: '提示', content: '切割完成', showCancel: false })
  })

  return {
    ...batch,
    hasPanorama,
    takes(scheme: Scheme) {
      const cut = batch.takes()
      if (!cut && !hasPanorama(scheme as MatScheme)) ui.toast('需要切割', 3000)
      return cut
    },
  }
}
