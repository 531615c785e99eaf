import { reactive, shallowRef } from 'vue'
import { taskLine } from '@/editor/taskLine'
import type { PartGroup } from '@/features/share/content'
import type { Desk } from './desk'
import { NO_LIST, type Share } from './share'

/** The parts of the look on screen, to read through with the customer before they are shared. */
export function useListPreview({ ui }: Desk, share: Share) {
  const line = taskLine(ui, { isEndedByBack: true })
  const parts = shallowRef<PartGroup[]>([])

  return reactive({
    /** Those that the look dresses; none while the list is closed. */
    parts,
    open: () =>
      line.run(async (task) => {
        task.busy('生成中')
        const look = await share.readLook(task)
        if (!look) return
        const listed = look.list_arr.filter(({ show }) => show)
        if (listed.length === 0) return task.stop(NO_LIST)
        return () => (parts.value = listed)
      }),
    close() {
      line.end()
      parts.value = []
    },
  })
}
export type ListPreview = ReturnType<typeof useListPreview>
