import { computed, reactive, ref } from 'vue'
import type { Commit, Task } from '@/editor/taskRunner'
import { byType } from '@/features/interior/rules'
import type { HueColor } from '@/features/interior/types'
import { loadImages } from '@/features/editor2d/pictures'
import { useAppliedValue } from '@/features/editor2d/useAppliedValue'
import type { Dressed } from '@/features/editor2d/useEditor2dBase'
import type { PackageContext } from './editorContext'
import { zoneLayers } from './layers'
import type { PackageScheme, PackageZone } from './types'

/** A zone with the place of its colour; several zones of one type can differ. */
export interface DressedZone extends PackageZone {
  pick: number
}
export const colorOf = ({ data, pick }: DressedZone): HueColor | undefined => data[pick]

/** Gives every zone the scheme's colour of its type. A colour that a zone lacks is named instead. */
function zonesIn(scheme: PackageScheme, zones: PackageZone[]): DressedZone[] | string {
  const dressed = byType(zones, [1, 2, 3]).map((zone) => {
    const wanted = scheme.hue.find(({ hue_type_id }) => hue_type_id === zone.hue_type_id)
    const pick = zone.data.findIndex(({ hue_id }) => hue_id === wanted?.hue_id)
    return { ...zone, pick, isMissing: !!wanted && pick < 0 }
  })
  const missing = dressed.find(({ isMissing }) => isMissing)
  return missing ? `${missing.title}没对应搭配` : dressed.map(({ isMissing: _, ...zone }) => zone)
}

const NO_ZONES = '暂无区域搭配数据'
const PROGRESS = '正在切换色区搭配数据'

/** The plan's colour zones: set from its scheme, then recoloured one by one. */
export function usePackageZones({ ask, taps, onLook }: PackageContext, { car, plans, taskRunner }: Dressed) {
  const applied = useAppliedValue<{ zones: DressedZone[]; isRecolored: boolean }>(plans)
  const list = computed(() => applied.value?.zones)
  const index = ref(0)
  const current = computed(() => list.value?.[index.value])

  const colors = computed(() => list.value?.map(colorOf) ?? [])
  const isRecolored = computed(() => !!applied.value?.isRecolored)
  const keep = (zones: DressedZone[], isRecolored: boolean) => (applied.value = { zones, isRecolored })

  /** The zones in the scheme's colours; nothing when they can't be had, which staff have been told. */
  async function load(task: Task): Promise<DressedZone[] | undefined> {
    const question = { plan_id: plans.plan?.id, product_id: car.shape?.id }
    const answer = task.dataOrStop(await ask('getPlanHue', question, task))
    if (!answer) return
    const zones = zonesIn(plans.scheme as PackageScheme, answer as PackageZone[])
    if (typeof zones === 'string') return task.stop(zones, 2000)
    return zones.some(colorOf) ? zones : task.stop(NO_ZONES, 2000)
  }

  /** The zones begin with the scheme, ready to be drawn, and stay as they are until another one is put on. */
  async function enter(task: Task, isAnew: boolean): Promise<Commit | undefined> {
    if (list.value && !isAnew) return () => {}
    task.progress(PROGRESS)
    const zones = await load(task)
    if (!zones) return
    const bare = zones.find((zone) => colorOf(zone)?.productHueImage?.length === 0)
    if (bare) return task.stop(`${bare.title}暂无图片`, 2000)
    await loadPictures(task, zones.map(colorOf))
    return () => {
      keep(zones, false)
      index.value = 0
      onLook()
    }
  }

  const loadPictures = (task: Task, colors: (HueColor | undefined)[]) =>
    loadImages(Object.values(zoneLayers(colors)).flat(), (ended, all) =>
      task.progress(`${PROGRESS} ${Math.round((ended / all) * 100)}%`),
    )

  async function paint(task: Task, to: number): Promise<Commit | undefined> {
    const zone = current.value
    const color = zone?.data[to]
    if (!color || to === zone.pick) return
    task.showLoading('加载中')
    await loadImages(Object.values(zoneLayers([color])).flat())
    return () => {
      keep(
        list.value!.map((entry) => (entry === zone ? { ...zone, pick: to } : entry)),
        true,
      )
      onLook()
    }
  }

  return reactive({
    list,
    index,
    current,
    colors,
    /** They no longer wear the scheme's own colours. */
    isRecolored,
    /** Names of all zones' colours. */
    title: computed(() => colors.value.flatMap((color) => color?.title ?? []).join(' + ')),
    load,
    keep,
    enter,
    setZone: (to: number) => (index.value = to),
    setColor: (to: number) => taps.run('color', to, () => taskRunner.run((task) => paint(task, to))),
  })
}
export type Zones = ReturnType<typeof usePackageZones>
