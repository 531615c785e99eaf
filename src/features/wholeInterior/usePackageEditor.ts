import { computed, reactive, ref, shallowRef } from 'vue'
import type { PutOn, Task } from '@/editor/taskLine'
import type { StillLayer } from '@/features/stills/pictures'
import type { Plans } from '@/features/stills/usePlans'
import { type AroundStills, useStills } from '@/features/stills/useStills'
import { cdnAddress } from '@/net/address'
import type { PackageDesk } from './desk'
import { type PackageLayers, zoneLayers } from './layers'
import { type LookKind, type PackageLook, picturesOf } from './look'
import type { PackageCar, PackageCategory, PackagePlan, PackageScheme, PackageStock } from './types'
import { useParts } from './useParts'
import { useZones } from './useZones'

/** Dressing a whole interior: car, its own colour, plan and scheme, then zone by zone or part by part. */
export function usePackageEditor(around: AroundStills<PackageDesk>) {
  const { desk, taps, car, plans, line, trouble, settled } = useStills<PackageDesk>({
    ...around,
    onShape() {
      isTrunkOpen.value = false
      around.onShape?.()
    },
    isAltered: (): boolean => zones.isRecoloured || parts.isChanged,
  })

  const isSurfaceShown = ref(true)
  const isFrontHidden = ref(false)
  const isTrunkOpen = ref(false)
  /** Another menu shows the look whole again. */
  const showAll = () => {
    isSurfaceShown.value = true
    isFrontHidden.value = false
    isTrunkOpen.value = false
  }

  const dressed = { car, plans, line }
  const isThreePiece = computed(() => {
    const category = plans.category as PackageCategory | undefined
    return !!category && (category.title === '三件套' || category.id === 96)
  })
  const zones = useZones(desk, dressed)
  const parts = useParts(desk, {
    ...dressed,
    zones,
    isThreePiece: () => isThreePiece.value,
    lookInto: (place) => (isTrunkOpen.value = place === 'trunk'),
  })

  /** Zones and parts are shown until another scheme is put on. */
  const changed = shallowRef<{ from: Plans['worn']; kind: LookKind }>()
  const kind = computed((): LookKind =>
    changed.value && changed.value.from === plans.worn ? changed.value.kind : 'plan',
  )
  const colour = computed(() =>
    kind.value === 'hue' || (kind.value === 'diy' && zones.isRecoloured)
      ? zones.title
      : (plans.scheme?.title ?? ''),
  )
  const layers = computed((): PackageLayers => {
    if (kind.value === 'hue') return zoneLayers(zones.colours)
    if (kind.value === 'diy') return parts.layers
    const { back: [inside, trunk] = [], front = [], top = [] } = plans.worn ?? {}
    return {
      inside: inside ? [inside] : [],
      floor: [],
      surface: top,
      backSeats: [],
      seats: [...(car.photo?.seats ? [car.photo.seats] : []), ...front],
      trunk: trunk ? [trunk] : [],
    }
  })

  const stack = computed((): StillLayer[] => {
    if (!car.photo?.car) return []
    const { inside, floor, surface, backSeats, seats } = layers.value
    const cover = isThreePiece.value && (car.stock as PackageStock | undefined)?.view[0]?.image_cover_path
    return [
      ...[car.photo.car, ...inside, ...(cover ? [cdnAddress(cover)] : []), ...floor].map((src) => ({ src })),
      ...surface.map((src) => ({ src, hidden: !isSurfaceShown.value })),
      ...backSeats.map((src) => ({ src })),
      ...seats.map((src) => ({ src, hidden: isFrontHidden.value })),
    ].map((layer) => ({ ...layer, fit: 'height' }))
  })
  /** The scheme lays something into the boot. */
  const hasTrunk = computed(() => !!plans.worn && !!picturesOf(plans.scheme as PackageScheme)[1]?.image_path)
  const trunk = computed((): StillLayer[] | undefined =>
    hasTrunk.value && isTrunkOpen.value
      ? [cdnAddress('appimg/trunk_back_path.jpg'), ...layers.value.trunk].map((src) => ({
          src,
          fit: 'height',
        }))
      : undefined,
  )

  /** Runs a step that ends in a look of another kind; false leaves staff where they were. */
  async function enter(to: Exclude<LookKind, 'plan'>, step: (task: Task) => Promise<PutOn | undefined>) {
    if (!(await plans.isReady())) return false
    let isEntered = false
    await line.run(async (task) => {
      const putOn = await step(task)
      return (
        putOn &&
        (() => {
          putOn()
          changed.value = { from: plans.worn, kind: to }
          showAll()
          isEntered = true
        })
      )
    })
    return isEntered
  }

  /** The look on screen, or why there is none to go on with. */
  function look(): { ok: true; look: PackageLook } | { ok: false; text: string; durationMs: number } {
    const why = trouble()
    if (why) return { ok: false, ...why }
    const scheme = plans.scheme as PackageScheme
    return {
      ok: true,
      look: {
        kind: kind.value,
        car: car.shape as PackageCar,
        stock: car.stock as PackageStock,
        plan: plans.plan as PackagePlan,
        scheme,
        isThreePiece: isThreePiece.value,
        layers: layers.value,
        colour: colour.value,
        isByParts: kind.value === 'diy' && parts.isChanged,
        listed: parts.listed(),
      },
    }
  }

  return reactive({
    taps,
    car,
    plans,
    zones,
    parts,
    kind,
    isSurfaceShown,
    isFrontHidden,
    isTrunkOpen,
    hasTrunk,
    stack,
    trunk,
    look,
    plan: computed(() => plans.plan as PackagePlan | undefined),
    /** Names of the zones' colours, or of the scheme. */
    colour,
    setCar(index: number) {
      if (index !== car.shapeIndex || !car.stock) return car.setShape(index)
    },
    enterPlans() {
      showAll()
      return plans.open()
    },
    /** False when there are no zones to colour, or staff would rather keep the parts that they have dressed. */
    async enterZones() {
      const question = { title: '提示', content: '进入色区搭配，当前diy效果将消失', enter: '进入' }
      const hasParts = !!parts.lines
      if (hasParts && !(await desk.ui.ask(question))) return false
      const isEntered = await enter('hue', (task) => zones.enter(task, hasParts))
      if (isEntered) parts.drop()
      return isEntered
    },
    enterParts: () => enter('diy', parts.enter),
    settled,
  })
}
