import { computed, reactive } from 'vue'
import { type Task, taskLine } from '@/editor/taskLine'
import { cdnAddress } from '@/net/address'
import { wordOf } from '@/net/reply'
import type { MicroDesk } from './desk'
import type { BusyColorDetail, BusyPlan, BusyPlanColor, BusyPlanDetail, BusyPlanSeries } from './types'

const NO_PLANS = '该车型暂无方案数据'

/** Series, plans and colours of a car, each colour a whole panorama. */
export function useMicroPlans({ productId, ask, ui, engine }: MicroDesk) {
  const line = taskLine(ui)
  const view = reactive({
    series: [] as BusyPlanSeries[],
    seriesIndex: -1,
    all: [] as BusyPlan[],
    planIndex: -1,
    detail: undefined as BusyPlanDetail | undefined,
    colorIndex: -1,
    /** Of the colour on screen. */
    colorDetail: undefined as BusyColorDetail | undefined,
    shown: 'nothing' as 'nothing' | 'tiles' | 'layers',
  })
  const plans = computed(() => {
    const id = view.series[view.seriesIndex]?.id
    return view.all.filter(({ series }) => series.id === id)
  })
  const plan = computed((): BusyPlan | undefined => plans.value[view.planIndex])
  const color = computed((): BusyPlanColor | undefined => view.detail?.colors[view.colorIndex])

  /** The marks that belong to the plan and colour that are there. */
  const marks = () => {
    const { seriesIndex, planIndex, detail, colorIndex } = view
    return { seriesIndex, planIndex, detail, colorIndex }
  }
  let settled = marks()

  async function openPlan(task: Task, index: number) {
    view.planIndex = index
    task.busy('加载中')
    const answer = await ask('getPlanDetail', { plan_id: plan.value!.id }, task)
    if (!task.isCurrent()) return
    const detail = answer.ok ? answer.data?.detail : undefined
    if (detail) {
      view.detail = detail
      settled = { ...marks(), colorIndex: -1 }
      await openColor(task, 0)
      return
    }
    task.stop(answer.ok ? '该方案暂无数据' : wordOf(answer, NO_PLANS))
    Object.assign(view, settled)
  }

  async function openColor(task: Task, index: number) {
    const { detail } = view
    const chosen = detail?.colors[index]
    if (!detail || !chosen) return clear(task)
    view.colorIndex = index
    task.busy('加载中')
    const question = { plan_id: detail.id, view_id: detail.views[0]?.id, color_id: chosen.id }
    const answer = await ask('getPlanColorDetail', question, task)
    const found = task.take(answer, '该方案暂无数据')?.detail
    if (!task.isCurrent()) return
    if (!found) {
      if (answer.ok && answer.data) task.stop('该方案暂无数据')
      Object.assign(view, settled)
      return
    }
    view.colorDetail = found
    settled = marks()
    if (Number(found.cube_zip) === 0 && Number(found.is_cube) === 0) return clear(task)
    const folder = `${folderOf(chosen)}0/`
    const tiles = { img_vague: `${folder}vague_`, img_path: `${folder}cube_` }
    const outcome = await (view.shown === 'tiles' ? engine.swap(tiles) : engine.start(tiles))
    if (outcome === 'shown') view.shown = 'tiles'
  }

  function clear(task: Task) {
    void engine.release()
    view.shown = 'nothing'
    task.stop('暂无效果图')
  }

  async function openSeries(task: Task, index: number) {
    Object.assign(view, { seriesIndex: index, planIndex: -1 })
    if (plans.value.length) return openPlan(task, 0)
    Object.assign(view, { detail: undefined, colorIndex: -1 })
    task.stop('该分类暂无数据')
  }

  return reactive({
    view,
    plans,
    plan,
    color,
    end: line.end,
    /** False when there is nothing to choose from. */
    async load(task: Task): Promise<boolean> {
      const found = task.take(await ask('getPlansByCarId', { car_id: productId }, task), NO_PLANS)
      if (!found) return false
      view.all = found.list ?? []
      view.series = found.series ?? []
      if (!view.series.length) task.stop(NO_PLANS)
      return view.series.length > 0
    },
    setSeries: (index: number) => line.run((task) => openSeries(task, index)),
    setPlan: (index: number) => line.run((task) => openPlan(task, index)),
    setColor: (index: number) => line.run((task) => openColor(task, index)),
  })
}
export type MicroPlans = ReturnType<typeof useMicroPlans>

/** Where the tiles of a plan's colour lie, view by view. */
export const folderOf = ({ id }: BusyPlanColor) => cdnAddress(`uploads/images/busyPlanColor/${id}/`)
