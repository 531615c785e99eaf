import { computed, reactive, ref, shallowRef } from 'vue'
import {
  loadingIndexIn,
  pathTo,
  selectedItem,
  resolveCascade,
  type Path,
  appliedIndexIn,
  type Cascade,
} from '@/editor/cascade'
import { useTaps } from '@/editor/taps'
import { type Task, createTaskRunner } from '@/editor/taskRunner'
import type { Failure } from '@/editor/ui'
import { cdnAddress } from '@/net/address'
import { folders } from '@/net/folders'
import { failureReason } from '@/net/apiResult'
import type { MicroContext } from './editorContext'
import type { BusyColorDetail, BusyPlan, BusyPlanColor, BusyPlanDetail, BusyPlanSeries } from './types'

const NO_PLANS = '该车型暂无方案数据'
const NO_DATA = '该方案暂无数据'
const NO_PICTURE = '暂无效果图'
const LEVELS = ['series', 'plan', 'color'] as const

interface PlanLevels {
  series: BusyPlanSeries
  plan: BusyPlan
  color: BusyPlanColor
}
/** A plan in one of its colors. */
export interface MicroLook extends PlanLevels {
  detail: BusyPlanDetail
  colorDetail: BusyColorDetail
}

/** The plans menu: staff choose series, plan and color. Each color has its own panorama. */
export function useMicroPlans({ productId, ask, ui, engine }: MicroContext) {
  const taskRunner = createTaskRunner(ui, {
    /** Only a panorama can stay on screen. Otherwise the page is starting, or the menu with the products is being left. */
    get isCancelledByBackKey() {
      return shown.value === 'tiles'
    },
  })
  const taps = useTaps<keyof PlanLevels>()
  const path = shallowRef<Path<PlanLevels>>({})
  const applied = shallowRef<Path<PlanLevels>>({})
  const look = shallowRef<MicroLook>()
  const shown = ref<'nothing' | 'tiles' | 'layers'>('nothing')
  const all = shallowRef<BusyPlan[]>([])
  /** Why the last choice could not be shown. */
  const lastFailure = shallowRef<Failure>()
  const details = new Map<BusyPlan, BusyPlanDetail>()
  /** Stops the task because the server has no data. The page shows the message without a retry button. */
  function showEmpty(task: Task, message: string): undefined {
    if (task.isCurrent()) lastFailure.value = { emptyMessage: message }
    return task.stop(message)
  }

  const planCascade: Cascade<PlanLevels> = {
    loadOptions: {
      plan(task, above) {
        const items = all.value.filter(({ series }) => series.id === selectedItem(above.series)!.id)
        return items.length ? { items, index: 0 } : showEmpty(task, '该分类暂无数据')
      },
      async color(task, above) {
        task.showLoading('加载中')
        const plan = selectedItem(above.plan)!
        const answer = await ask('getPlanDetail', { plan_id: plan.id }, task)
        const found = task.dataOrStop(answer, answer.ok ? NO_DATA : NO_PLANS)
        if (!found) return
        if (!found.detail) return showEmpty(task, NO_DATA)
        details.set(plan, found.detail)
        const items = found.detail.colors
        return items.length ? { items, index: 0 } : showEmpty(task, NO_PICTURE)
      },
    },
    async prepare(task, at) {
      task.showLoading('加载中')
      const [series, plan, color] = [
        selectedItem(at.series)!,
        selectedItem(at.plan)!,
        selectedItem(at.color)!,
      ]
      const detail = details.get(plan)!
      const params = { plan_id: detail.id, view_id: detail.views?.[0]?.id, color_id: color.id }
      const found = task.dataOrStop(await ask('getPlanColorDetail', params, task), NO_DATA)
      if (!found) return
      const colorDetail = found.detail
      if (!colorDetail) return showEmpty(task, NO_DATA)
      const applyLook = () => {
        path.value = applied.value = at
        look.value = { series, plan, color, detail, colorDetail }
      }
      if (Number(colorDetail.cube_zip) === 0 && Number(colorDetail.is_cube) === 0)
        return () => {
          applyLook()
          void engine.release()
          shown.value = 'nothing'
          showEmpty(task, NO_PICTURE)
        }
      const folder = `${folderOf(color)}0/`
      const tiles = { img_vague: `${folder}vague_`, img_path: `${folder}cube_` }
      const result = await (shown.value === 'tiles' ? engine.swap(tiles, task.signal) : engine.start(tiles))
      if (result !== 'shown') return task.stop('')
      // Select it even if something else was tapped meanwhile, because it is on screen now.
      applyLook()
      shown.value = 'tiles'
      return () => {}
    },
    openLists: (at) => void (path.value = at),
  }
  const set = (level: keyof PlanLevels, to: number) =>
    taps.run(level, to, () => {
      lastFailure.value = undefined
      return taskRunner.run((task) => resolveCascade(task, planCascade, pathTo(path.value, level, to)))
    })

  return reactive({
    path,
    look,
    shown,
    all,
    /** Why there is no picture. Undefined while one is loading. */
    failure: computed((): Failure | undefined => {
      if (shown.value !== 'nothing' || LEVELS.some((level) => taps.pendingIndex(level) >= 0)) return undefined
      return lastFailure.value ?? { reason: 'refused' }
    }),
    markOf: (level: keyof PlanLevels) => appliedIndexIn<unknown>(path.value[level], applied.value[level]),
    loadingAt: (level: keyof PlanLevels) =>
      loadingIndexIn<unknown>(path.value[level], applied.value[level], taps.pendingIndex(level)),
    set,
    /** Waits for the running task. Returns false if it failed; an error message has been shown then. */
    settled: taskRunner.settled,
    /** Loads the series and plans. Returns false if there are none. */
    async load(task: Task): Promise<boolean> {
      lastFailure.value = undefined
      const answer = await ask('getPlansByCarId', { car_id: productId }, task)
      const found = task.dataOrStop(answer, NO_PLANS)
      if (found?.series?.length) {
        all.value = found.list ?? []
        path.value = { series: { items: found.series, index: -1 } }
        return true
      }
      lastFailure.value = answer.ok ? { emptyMessage: NO_PLANS } : { reason: failureReason(answer) }
      if (found) task.stop(NO_PLANS)
      return false
    },
    /** Shows the plan's own picture again, without products. */
    reopen: () => set('series', applied.value.series!.index),
  })
}
export type MicroPlans = ReturnType<typeof useMicroPlans>

/** CDN folder of a color's tiles, with a subfolder for each view. */
export const folderOf = ({ id }: BusyPlanColor) => cdnAddress(folders.microColor(id))
