import { watch } from 'vue'
import type { Level } from '@/editor/choices'
import { createCutter } from '@/engine/cutter'
import { useCutWalk } from '@/features/cutting/walk'
import type { Scheme } from '@/features/stills/types'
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
        await taps.finish()
      }
      // A plan without schemes leaves the marks where they were.
      return place().every((at, level) => at === next[level])
    },
  })

  watch(walk.isDone, (isDone) => {
    if (isDone) void showModal({ title: '提示', content: '切割完成', showCancel: false })
  })

  return {
    ...walk,
    hasPanorama,
    takes(scheme: Scheme) {
      const cut = walk.takes()
      if (!cut && !hasPanorama(scheme as MatScheme)) ui.toast('需要切割', 3000)
      return cut
    },
  }
}
