import { reactive, shallowRef } from 'vue'
import { createTaskRunner } from '@/editor/taskRunner'
import type { PartGroup } from '@/features/share/content'
import type { InteriorContext } from './editorContext'
import { NO_LIST, type Share } from './share'

/** Dialog with the parts of the look on screen, so that staff and customer can check them before sharing. */
export function useListPreview({ ui }: InteriorContext, share: Share) {
  const taskRunner = createTaskRunner(ui, { isCancelledByBackKey: true })
  const parts = shallowRef<PartGroup[]>([])

  return reactive({
    /** The parts that the look contains. Empty while the dialog is closed. */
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
      taskRunner.cancel()
      parts.value = []
    },
  })
}
export type ListPreview = ReturnType<typeof useListPreview>
