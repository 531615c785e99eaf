import { computed, reactive, ref } from 'vue'
import type { Commit, Task } from '@/editor/taskRunner'
import { byType } from '@/features/interior/rules'
import type { HueColor } from '@/features/interior/types'
import { useAppliedValue } from '@/features/editor2d/useAppliedValue'
import type { Editor2dState } from '@/features/editor2d/useEditor2dBase'
import type { PackageContext } from './editorContext'
import { zoneLayers } from './layers'
import { loadExistingLayers, loadLayers } from '@/features/editor2d/loadLayers'
import type { PackageScheme, PackageZone } from './types'

/** A zone with the index of its applied color. Zones of the same type can have different colors. */
export interface EditedZone extends PackageZone {
  colorIndex: number
}
export const colorOf = ({ data, colorIndex }: EditedZone): HueColor | undefined => data[colorIndex]

/** Selects the scheme's color in every zone. If a zone doesn't have it, returns the error message. */
function zonesIn(scheme: PackageScheme, zones: PackageZone[]): EditedZone[] | string {
  const zonesWithColor = byType(zones, [1, 2, 3]).map((zone) => {
    const schemeColor = scheme.hue.find(({ hue_type_id }) => hue_type_id === zone.hue_type_id)
    const colorIndex = zone.data.findIndex(({ hue_id }) => hue_id === schemeColor?.hue_id)
    return { ...zone, colorIndex, isMissing: !!schemeColor && colorIndex < 0 }
  })
  const missing = zonesWithColor.find(({ isMissing }) => isMissing)
  return missing
    ? `${missing.title ?? ''}没对应搭配`
    : zonesWithColor.map(({ isMissing: _, ...zone }) => zone)
}

const imagesOf = (colors: (HueColor | undefined)[]) => Object.values(zoneLayers(colors)).flat()

const NO_ZONES = '暂无区域搭配数据'
const PROGRESS = '正在切换色区搭配数据'

/** The color zones of a plan. They start in the colors of the scheme; then staff change them one by one. */
export function usePackageZones(
  { ask, taps, onLookChange }: PackageContext,
  { car, plans, taskRunner }: Editor2dState,
) {
  const applied = useAppliedValue<{ zones: EditedZone[]; isRecolored: boolean }>(plans)
  const list = computed(() => applied.value?.zones)
  const index = ref(0)
  const current = computed(() => list.value?.[index.value])

  const colors = computed(() => list.value?.map(colorOf) ?? [])
  const isRecolored = computed(() => !!applied.value?.isRecolored)
  const setEditedZones = (zones: EditedZone[], isRecolored: boolean) =>
    (applied.value = { zones, isRecolored })

  /**
   * Loads the zones in the scheme's colors. Returns undefined if that failed; an error message has been shown then.
   */
  async function loadZones(task: Task): Promise<EditedZone[] | undefined> {
    const params = { plan_id: plans.plan?.id, product_id: car.shape?.id }
    const response = task.dataOrStop(await ask('getPlanHue', params, task))
    if (!response) return
    const loaded = response.map((zone) => ({ ...zone, data: zone.data ?? [] })) as PackageZone[]
    const zones = zonesIn(plans.scheme as PackageScheme, loaded)
    if (typeof zones === 'string') return task.stop(zones, 2000)
    return zones.some(colorOf) ? zones : task.stop(NO_ZONES, 2000)
  }

  /**
   * Opens the zones in the scheme's colors. If they were open before, they keep their colors, except with `isReset`.
   */
  async function enter(task: Task, isReset: boolean): Promise<Commit | undefined> {
    if (list.value && !isReset) return () => {}
    task.progress(PROGRESS)
    const zones = await loadZones(task)
    if (!zones) return
    const zoneWithoutImages = zones.find((zone) => colorOf(zone)?.productHueImage?.length === 0)
    if (zoneWithoutImages) return task.stop(`${zoneWithoutImages.title ?? ''}暂无图片`, 2000)
    const isLoaded = await loadLayers(task, imagesOf(zones.map(colorOf)), (settled, all) =>
      task.progress(`${PROGRESS} ${Math.round((settled / all) * 100)}%`),
    )
    if (!isLoaded) return
    return () => {
      setEditedZones(zones, false)
      index.value = 0
      onLookChange()
    }
  }

  async function applyColor(task: Task, to: number): Promise<Commit | undefined> {
    const zone = current.value
    const color = zone?.data[to]
    if (!color || to === zone.colorIndex) return
    task.showLoading('加载中')
    if (!(await loadExistingLayers(task, imagesOf([color])))) return
    return () => {
      setEditedZones(
        list.value!.map((entry) => (entry === zone ? { ...zone, colorIndex: to } : entry)),
        true,
      )
      onLookChange()
    }
  }

  return reactive({
    list,
    index,
    current,
    colors,
    /** True if staff have changed the color of a zone. */
    isRecolored,
    /** Names of the applied colors of all zones. */
    title: computed(() => colors.value.flatMap((color) => color?.title ?? []).join(' + ')),
    loadZones,
    setEditedZones,
    enter,
    setZone: (to: number) => (index.value = to),
    setColor: (to: number) => taps.run('color', to, () => taskRunner.run((task) => applyColor(task, to))),
  })
}
export type PackageZones = ReturnType<typeof usePackageZones>
