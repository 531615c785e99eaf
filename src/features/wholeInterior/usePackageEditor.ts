/*
 * Holds the state behind the page for whole interiors and works out which pictures lie over each
 * other. The 2D base handles car, plan and scheme, and zones or parts can then take the place of
 * the scheme's pictures. `kind` says which of the three is shown, `layers` collects its files, and
 * `stack`, `trunk` and `look()` are derived from them. Zones and parts are loaded in tasks that
 * return a commit, and the look switches only inside that commit, so a failed load leaves the old
 * one.
 */
import { computed, reactive, ref, shallowRef } from 'vue'
import type { Commit, Task } from '@/editor/taskRunner'
import type { ImageLayer } from '@/features/editor2d/pictures'
import type { Plans } from '@/features/editor2d/usePlans'
import { type Editor2dOptions, useEditor2dBase } from '@/features/editor2d/useEditor2dBase'
import { cdnAddress } from '@/net/address'
import { isThreePiece, type PackageContext } from './editorContext'
import { type PackageLayers, zoneLayers } from './layers'
import { type LookKind, type PackageLook, picturesOf } from './shareContent'
import type { PackageCar, PackageCategory, PackagePlan, PackageScheme, PackageOriginalColor } from './types'
import { usePackageParts } from './usePackageParts'
import { usePackageZones } from './usePackageZones'

/** The editor of whole interiors: car, original color, plan and scheme, then changes by zone or by part. */
export function usePackageEditor(deps: Editor2dOptions<PackageContext>) {
  const { editorContext, taps, car, plans, taskRunner, missingLookMessage, settled } =
    useEditor2dBase<PackageContext>({
      ...deps,
      onShape() {
        isTrunkOpen.value = false
        deps.onShape?.()
      },
      // `zones` and `parts` are declared further down, so the base must not call this while it is
      // being set up: reading them then would throw.
      isAltered: (): boolean => zones.isRecolored || parts.isChanged,
    })

  const isTopShown = ref(true)
  const isFrontHidden = ref(false)
  const isTrunkOpen = ref(false)
  /** Resets the visibility of the layers when another menu opens. */
  const showAll = () => {
    isTopShown.value = true
    isFrontHidden.value = false
    isTrunkOpen.value = false
  }

  const editorState = { car, plans, taskRunner }
  const hasThreePieces = computed(() => isThreePiece(plans.category as PackageCategory | undefined))
  const zones = usePackageZones(editorContext, editorState)
  // Must come after `zones`, because the parts take their first colors from there.
  const parts = usePackageParts(editorContext, {
    ...editorState,
    zones,
    isThreePiece: () => hasThreePieces.value,
    showPlace: (place) => (isTrunkOpen.value = place === 'trunk'),
  })

  /** Set when zones or parts are shown in place of the scheme. Invalid once another scheme is applied. */
  const changedLook = shallowRef<{ scheme: Plans['applied']; kind: LookKind }>()
  // Compares the applied scheme by identity, so a look made for an earlier scheme falls back to
  // `plan` without being reset.
  const kind = computed((): LookKind =>
    changedLook.value && changedLook.value.scheme === plans.applied ? changedLook.value.kind : 'plan',
  )
  // Parts that started from recolored zones keep the names of the zones' colors. If no zone was
  // recolored, they carry the name of the scheme.
  const color = computed(() =>
    kind.value === 'hue' || (kind.value === 'diy' && zones.isRecolored)
      ? zones.title
      : (plans.scheme?.title ?? ''),
  )
  const layers = computed((): PackageLayers => {
    if (kind.value === 'hue') return zoneLayers(zones.colors)
    if (kind.value === 'diy') return parts.layers
    const [interior, trunk] = picturesOf(plans.scheme as PackageScheme | undefined)
    // Gives an empty list if the scheme has no such path or its file wasn't loaded, so the layer
    // is simply left out.
    const fileOf = (path: string | null | undefined): string[] => {
      const file = path && plans.applied?.files.get(path)
      return file ? [file] : []
    }
    // A scheme has whole pictures, so `floor` and `backSeats` stay empty. The car's own seats lie
    // under the seats of the scheme.
    return {
      inside: fileOf(interior?.image_path),
      floor: [],
      surface: fileOf(interior?.image_surface_path),
      backSeats: [],
      seats: [...(car.photo?.seats ? [car.photo.seats] : []), ...fileOf(interior?.image_seat_path)],
      trunk: fileOf(trunk?.image_path),
    }
  })

  const stack = computed((): ImageLayer[] => {
    if (!car.photo) return []
    const { inside, floor, surface, backSeats, seats } = layers.value
    const originals = editorContext.product.originalsOver?.(plans.category, car.originalColor) ?? []
    // Listed from the bottom up. For a three-piece plan this gives, for example, car0 in1 cover0
    // top1 carSeats0 seats1, with the original cover between interior and top.
    return [
      ...(car.photo.car ? [{ src: car.photo.car }] : []),
      ...[...inside, ...originals, ...floor].map((src) => ({ src })),
      ...surface.map((src) => ({ src, hidden: !isTopShown.value })),
      ...backSeats.map((src) => ({ src })),
      ...seats.map((src) => ({ src, hidden: isFrontHidden.value })),
    ].map((layer) => ({ ...layer, fit: 'height' }))
  })
  /** The scheme has a picture of a trunk mat. */
  const hasTrunk = computed(
    () => !!plans.applied && !!picturesOf(plans.scheme as PackageScheme)[1]?.image_path,
  )
  // `undefined` means that the trunk isn't shown. A list with only the backdrop means that it is
  // open but has no picture of a mat.
  const trunk = computed((): ImageLayer[] | undefined =>
    hasTrunk.value && isTrunkOpen.value
      ? [cdnAddress('appimg/trunk_back_path.jpg'), ...layers.value.trunk].map((src) => ({
          src,
          fit: 'height',
        }))
      : undefined,
  )

  /** Loads another kind of look and shows it. Returns false if that failed, so that the previous menu stays open. */
  async function enter(to: Exclude<LookKind, 'plan'>, step: (task: Task) => Promise<Commit | undefined>) {
    if (!(await plans.isReady())) return false
    // Set only inside the commit, because a task can also end without one, after an error or when
    // another task replaces it.
    let isEntered = false
    await taskRunner.run(async (task) => {
      const commit = await step(task)
      return (
        commit &&
        (() => {
          // The new zones or parts must be in place before `kind` points to them, or `layers`
          // would read old or empty data.
          commit()
          changedLook.value = { scheme: plans.applied, kind: to }
          showAll()
          isEntered = true
        })
      )
    })
    return isEntered
  }

  /** Returns the current look, or the message that says why there is none. */
  function look(): { ok: true; look: PackageLook } | { ok: false; text: string; durationMs: number } {
    // Must come first: the casts below rely on car, plan and scheme being there once there is no
    // message.
    const message = missingLookMessage()
    if (message) return { ok: false, ...message }
    const scheme = plans.scheme as PackageScheme
    return {
      ok: true,
      look: {
        kind: kind.value,
        car: car.shape as PackageCar,
        originalColor: car.originalColor as PackageOriginalColor,
        plan: plans.plan as PackagePlan,
        scheme,
        isThreePiece: hasThreePieces.value,
        layers: layers.value,
        color: color.value,
        hasChangedParts: kind.value === 'diy' && parts.isChanged,
        partList: parts.shareList(),
      },
    }
  }

  // `reactive` unwraps the refs, so callers read and set `isTrunkOpen` and the others as plain
  // properties.
  return reactive({
    taps,
    car,
    plans,
    zones,
    parts,
    kind,
    isTopShown,
    isFrontHidden,
    isTrunkOpen,
    hasTrunk,
    stack,
    trunk,
    look,
    plan: computed(() => plans.plan as PackagePlan | undefined),
    /** Names of the zones' colors, or the name of the scheme. */
    color,
    setCar(index: number) {
      // A tap on the current car does nothing, unless its original color is still unset. Then the
      // car is set again.
      if (index !== car.shapeIndex || !car.originalColor) return car.setShape(index)
    },
    enterPlans() {
      // Runs at once, while `enter` waits for its commit. `changedLook` isn't touched, so changed
      // zones or parts stay visible while the plans are open.
      showAll()
      return plans.open()
    },
    /** Returns false if the zones can't be loaded, or if staff don't want to discard their changed parts. */
    async enterZones() {
      const confirmOptions = { title: '提示', content: '进入色区搭配，当前diy效果将消失', enter: '进入' }
      // Read before entering, as `parts.clear()` empties the lines later. Nobody is asked if the
      // parts were never entered.
      const hasParts = !!parts.lines
      if (hasParts && !(await editorContext.ui.confirm(confirmOptions))) return false
      const isEntered = await enter('hue', (task) => zones.enter(task, hasParts))
      // Cleared only after the zones are shown. If loading fails, the look is still `diy` and
      // needs its parts.
      if (isEntered) parts.clear()
      return isEntered
    },
    // Needs no confirmation: if the parts are already there, `parts.enter` returns an empty commit
    // and their changes are kept.
    enterParts: () => enter('diy', parts.enter),
    settled,
  })
}
