/*
 * Connects the batch cutter to the mat schemes of the floor editor. The callbacks read the marked
 * scheme, cut its one or two panoramas, upload the archive and move the mark through series, plan
 * and scheme. A successful upload puts the scheme's id into `cutSchemes`, which `hasPanorama` and,
 * through it, `interceptScheme` consult, so no reload is needed before the scheme counts as cut.
 */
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

/** Cuts the panoramas of mat schemes on the tablet. Only for the manufacturer's staff. */
export function useMatCutting(editor: () => FloorEditor) {
  /** Ids of the schemes that were cut since the page was opened. Their records still say that they aren't cut. */
  const cutSchemes = new Set<number>()
  const hasPanorama = (scheme: MatScheme) => cutSchemes.has(scheme.id) || wasCut(scheme)
  const markedScheme = () => editor().plans.scheme as MatScheme | undefined

  /** The marked series, plan and scheme. */
  const levels = () => Object.values(editor().plans.marks ?? {}) as Level<unknown>[]
  // The order of the keys in `marks` matters, because `mark` compares these indexes with category,
  // plan and scheme in that order.
  const position = () => levels().map(({ index }) => index)

  const ui = useEditorUi()
  const cutter = createCutter(ui)
  const batch = useBatchCutting({
    ui,
    cut: ({ panoramas: [first, second] }) =>
      first ? cutter.cutFoot(second ? [first, second] : [first]) : undefined,
    async upload(archive, query) {
      // Read before the request, because the mark can move while the archive is being sent, and
      // the id has to be that of the uploaded scheme.
      const scheme = markedScheme()
      const result = await postArchive('receiveColorZip', archive, query)
      if (result.ok && scheme) cutSchemes.add(scheme.id)
      // A refusal returns its message just as a success does. Other failures return undefined.
      if (result.ok || result.reason === 'refused') return result.msg
      if (!result.isReported) ui.toast('上传失败，请重试')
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
    position,
    counts: () => levels().map(({ items }) => items.length),
    async mark(next) {
      const [category, plan, scheme] = next as [number, number, number]
      const { plans, taps } = editor()
      const before = position()
      // Only the highest level that differs is set. From [0, 1, 4] to [1, 0, 0] just
      // `setCategory(1)` runs, so the result is true only if plan 0 and scheme 0 are marked
      // afterwards.
      if (category !== before[0]) await plans.setCategory(category)
      else if (plan !== before[1]) await plans.setPlan(plan)
      else {
        plans.setScheme(scheme)
        await taps.flush()
      }
      // False if the entries could not be marked, for example because the plan has no schemes.
      return position().every((at, level) => at === next[level])
    },
  })

  watch(batch.isDone, (isDone) => {
    if (isDone) void showModal({ title: '提示', content: '切割完成', showCancel: false })
  })

  return {
    ...batch,
    hasPanorama,
    interceptScheme(scheme: Scheme) {
      const cut = batch.cutHandler()
      if (!cut && !hasPanorama(scheme as MatScheme)) ui.toast('需要切割', 3000)
      return cut
    },
  }
}
