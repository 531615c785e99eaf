import { reactive, shallowRef } from 'vue'
import { createTaskRunner } from '@/editor/taskRunner'
import type { PartGroup } from '@/features/share/content'
import type { InteriorContext } from './editorContext'
import { NO_LIST, type Share } from './share'

/** The parts of the look on screen, to read through with the customer before they are shared. */
export function useListPreview({ ui }: InteriorContext, share: Share) {
  const taskRunner = createTaskRunner(ui, { isEndedByBack: true })
  const parts = shallowRef<PartGroup[]>([])

  return reactive({
    /** Those that the look dresses; none while the list is closed. */
    parts,
    open: () =>
      taskRunner.run(async (task) => {
        task.showLoading('生成中')
        const look = await share.readLook(task)
        if (!look) return
        const listed = look.list_arr.filter(({ show }) => show)
        if (listed.length === 0) return task.stop(NO_LIST)
        return () => (parts.value = listed)
      }),
    close() {
      taskRunner.end()
      parts.value = []
    },
  })
}
export type ListPreview = ReturnType<typeof useListPreview>
