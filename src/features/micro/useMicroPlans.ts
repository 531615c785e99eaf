import { computed, reactive, ref, shallowRef } from 'vue'
import {
  loadingIn,
  chooseIn,
  chosenOf,
  resolveCascade,
  type Path,
  indexIn,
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
/** A plan in one of its colours. */
export interface MicroLook extends PlanLevels {
  detail: BusyPlanDetail
  colorDetail: BusyColorDetail
}

/** Series, plans and colours of a car, each colour a whole panorama. */
export function useMicroPlans({ productId, ask, ui, engine }: MicroContext) {
  const taskRunner = createTaskRunner(ui)
  const taps = useTaps<keyof PlanLevels>()
  const path = shallowRef<Path<PlanLevels>>({})
  const applied = shallowRef<Path<PlanLevels>>({})
  const look = shallowRef<MicroLook>()
  const shown = ref<'nothing' | 'tiles' | 'layers'>('nothing')
  const all = shallowRef<BusyPlan[]>([])
  /** What was asked for last has come to nothing. */
  const reason = shallowRef<Failure>()
  const details = new Map<BusyPlan, BusyPlanDetail>()
  /** The task stops: asking again wouldn't help. */
  function nothing(task: Task, word: string): undefined {
    if (task.isCurrent()) reason.value = { nothing: word }
    return task.stop(word)
  }

  const way: Cascade<PlanLevels> = {
    loadOptions: {
      plan(task, above) {
        const items = all.value.filter(({ series }) => series.id === chosenOf(above.series)!.id)
        return items.length ? { items, index: 0 } : nothing(task, '该分类暂无数据')
      },
      async color(task, above) {
        task.showLoading('加载中')
        const plan = chosenOf(above.plan)!
        const answer = await ask('getPlanDetail', { plan_id: plan.id }, task)
        const found = task.dataOrStop(answer, answer.ok ? NO_DATA : NO_PLANS)
        if (!found) return
        if (!found.detail) return nothing(task, NO_DATA)
        details.set(plan, found.detail)
        const items = found.detail.colors
        return items.length ? { items, index: 0 } : nothing(task, NO_PICTURE)
      },
    },
    async prepare(task, at) {
      task.showLoading('加载中')
      const [series, plan, color] = [chosenOf(at.series)!, chosenOf(at.plan)!, chosenOf(at.color)!]
      const detail = details.get(plan)!
      const question = { plan_id: detail.id, view_id: detail.views[0]?.id, color_id: color.id }
      const found = task.dataOrStop(await ask('getPlanColorDetail', question, task), NO_DATA)
      if (!found) return
      const colorDetail = found.detail
      if (!colorDetail) return nothing(task, NO_DATA)
      const put = () => {
        path.value = applied.value = at
        look.value = { series, plan, color, detail, colorDetail }
      }
      if (Number(colorDetail.cube_zip) === 0 && Number(colorDetail.is_cube) === 0)
        return () => {
          put()
          void engine.release()
          shown.value = 'nothing'
          nothing(task, NO_PICTURE)
        }
      const folder = `${folderOf(color)}0/`
      const tiles = { img_vague: `${folder}vague_`, img_path: `${folder}cube_` }
      const outcome = await (shown.value === 'tiles' ? engine.swap(tiles) : engine.start(tiles))
      if (outcome !== 'shown') return task.stop('')
      // It is on screen now, whatever was tapped meanwhile.
      put()
      shown.value = 'tiles'
      return () => {}
    },
    openLists: (at) => void (path.value = at),
  }
  const set = (level: keyof PlanLevels, to: number) =>
    taps.run(level, to, () => {
      reason.value = undefined
      return taskRunner.run((task) => resolveCascade(task, way, chooseIn(path.value, level, to)))
    })

  return reactive({
    path,
    look,
    shown,
    all,
    /** Why there is no picture, and none on its way. */
    failure: computed((): Failure | undefined => {
      if (shown.value !== 'nothing' || LEVELS.some((level) => taps.pendingIndex(level) >= 0)) return undefined
      return reason.value ?? { reason: 'refused' }
    }),
    markOf: (level: keyof PlanLevels) => indexIn<unknown>(path.value[level], applied.value[level]),
    loadingAt: (level: keyof PlanLevels) =>
      loadingIn<unknown>(path.value[level], applied.value[level], taps.pendingIndex(level)),
    set,
    /** Waits for what was tapped. False when it came to nothing, which staff have been told. */
    settled: taskRunner.settled,
    /** False when there is nothing to choose from. */
    async load(task: Task): Promise<boolean> {
      reason.value = undefined
      const answer = await ask('getPlansByCarId', { car_id: productId }, task)
      const found = task.dataOrStop(answer, NO_PLANS)
      if (found?.series?.length) {
        all.value = found.list ?? []
        path.value = { series: { items: found.series, index: -1 } }
        return true
      }
      reason.value = answer.ok ? { nothing: NO_PLANS } : { reason: failureReason(answer) }
      if (found) task.stop(NO_PLANS)
      return false
    },
    /** Puts the plans' own pictures back in the place of matched products. */
    reopen: () => set('series', applied.value.series!.index),
  })
}
export type MicroPlans = ReturnType<typeof useMicroPlans>

/** Where the tiles of a plan's colour lie, view by view. */
export const folderOf = ({ id }: BusyPlanColor) => cdnAddress(folders.microColor(id))
