import { reactive, shallowRef } from 'vue'
import { type Task, taskLine } from '@/editor/taskLine'
import type { PartGroup } from '@/features/share/content'
import type { Desk } from './desk'
import { type Frame, HueMenu, PlanMenu } from './frame'
import type { Look } from './look'
import type { LookArchive } from './lookArchive'
import { NO_LIST } from './share'
import type { Zones } from './zones'

interface Around {
  frame: Frame
  look: Look
  zones: Zones
  archive: LookArchive
}

/** The parts of the look on screen, to read through with the customer before they are shared. */
export function useListPreview({ ui }: Desk, { frame, look, zones, archive }: Around) {
  const line = taskLine(ui)
  const parts = shallowRef<PartGroup[]>([])

  async function itemsOnScreen(task: Task) {
    // A scheme is the colours that it names for each zone.
    if (frame.menusIndex === PlanMenu && !(await zones.initHue(task))) return
    const isOfZones = frame.menusIndex === PlanMenu || frame.menusIndex === HueMenu
    return isOfZones ? zones.chosenItems(task) : look.items
  }

  return reactive({
    /** Those that the look dresses; none while the list is closed. */
    parts,
    open: () =>
      line.run(async (task) => {
        task.busy('生成中')
        const items = await itemsOnScreen(task)
        const list = items && archive.listArr(task, items)
        if (!list || !task.isCurrent()) return
        parts.value = list.filter(({ show }) => show)
        if (parts.value.length === 0) task.stop(NO_LIST)
      }),
    close() {
      line.end()
      parts.value = []
    },
  })
}
export type ListPreview = ReturnType<typeof useListPreview>
