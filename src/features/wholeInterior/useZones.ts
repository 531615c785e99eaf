import { computed, reactive, ref } from 'vue'
import type { PutOn, Task } from '@/editor/taskLine'
import { byType } from '@/features/interior/rules'
import type { HueColor } from '@/features/interior/types'
import { loadAll } from '@/features/stills/pictures'
import { useAppliedValue } from '@/features/stills/useAppliedValue'
import type { Dressed } from '@/features/stills/useStills'
import type { PackageDesk } from './desk'
import { zoneLayers } from './layers'
import type { PackageScheme, PackageZone } from './types'

/** A zone with the place of its colour; several zones of one type can differ. */
export interface DressedZone extends PackageZone {
  pick: number
}
export const colourOf = ({ data, pick }: DressedZone): HueColor | undefined => data[pick]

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
export function useZones({ ask, taps, onLook }: PackageDesk, { car, plans, line }: Dressed) {
  const applied = useAppliedValue<{ zones: DressedZone[]; isRecoloured: boolean }>(plans)
  const list = computed(() => applied.value?.zones)
  const index = ref(0)
  const current = computed(() => list.value?.[index.value])

  const colours = computed(() => list.value?.map(colourOf) ?? [])
  const isRecoloured = computed(() => !!applied.value?.isRecoloured)
  const keep = (zones: DressedZone[], isRecoloured: boolean) => (applied.value = { zones, isRecoloured })

  /** The zones in the scheme's colours; nothing when they can't be had, which staff have been told. */
  async function load(task: Task): Promise<DressedZone[] | undefined> {
    const question = { plan_id: plans.plan?.id, product_id: car.shape?.id }
    const answer = task.take(await ask('getPlanHue', question, task))
    if (!answer) return
    const zones = zonesIn(plans.scheme as PackageScheme, answer as PackageZone[])
    if (typeof zones === 'string') return task.stop(zones, 2000)
    return zones.some(colourOf) ? zones : task.stop(NO_ZONES, 2000)
  }

  /** The zones begin with the scheme, ready to be drawn, and stay as they are until another one is put on. */
  async function enter(task: Task, isAnew: boolean): Promise<PutOn | undefined> {
    if (list.value && !isAnew) return () => {}
    task.progress(PROGRESS)
    const zones = await load(task)
    if (!zones) return
    const bare = zones.find((zone) => colourOf(zone)?.productHueImage?.length === 0)
    if (bare) return task.stop(`${bare.title}暂无图片`, 2000)
    await loadPictures(task, zones.map(colourOf))
    return () => {
      keep(zones, false)
      index.value = 0
      onLook()
    }
  }

  const loadPictures = (task: Task, colours: (HueColor | undefined)[]) =>
    loadAll(Object.values(zoneLayers(colours)).flat(), (ended, all) =>
      task.progress(`${PROGRESS} ${Math.round((ended / all) * 100)}%`),
    )

  async function paint(task: Task, to: number): Promise<PutOn | undefined> {
    const zone = current.value
    const colour = zone?.data[to]
    if (!colour || to === zone.pick) return
    task.busy('加载中')
    await loadAll(Object.values(zoneLayers([colour])).flat())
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
    colours,
    /** They no longer wear the scheme's own colours. */
    isRecoloured,
    /** Names of all zones' colours. */
    title: computed(() => colours.value.flatMap((colour) => colour?.title ?? []).join(' + ')),
    load,
    keep,
    enter,
    setZone: (to: number) => (index.value = to),
    setColour: (to: number) => taps.run('colour', to, () => line.run((task) => paint(task, to))),
  })
}
export type Zones = ReturnType<typeof useZones>
