/*
 * Resolves two linked cascades for one seat row and turns the result into a stack of picture
 * addresses. The row cascade finds row and angle, loads their pictures and then runs the part
 * cascade, which finds part, material and color. The picture changes only at the end of this, so a
 * failure on the way leaves the old one in place. `open` must come first, since it sets the look
 * from which requests and addresses are built. Recoloring writes into the scheme object of that
 * look, so the new colors outlast a change of angle.
 */
import { computed, reactive, shallowRef } from 'vue'
import {
  loadingIndexIn,
  selectedItem,
  resolveCascade,
  type Level,
  selectByName,
  type Path,
  appliedIndexIn,
  tappedPath,
  type Cascade,
} from '@/editor/cascade'
import { useTaps } from '@/editor/taps'
import { type Task, createTaskRunner } from '@/editor/taskRunner'
import type { EditorUi } from '@/editor/ui'
import { layerNameParts, layerName } from '@/features/editor2d/layerName'
import { FAILED_FILE_TIMEOUT_MS, fileExists, loadImages } from '@/features/editor2d/pictures'
import { cdnAddress } from '@/net/address'
import { errorMessage, noResponse } from '@/net/apiResult'
import { ATTR } from '@/net/attributeTypes'
import { folders } from '@/net/folders'
import { type AskSeats, useSeatRequests } from './seatRequests'
import type { AviationAttr, AviationColorScheme, AviationSeatBase, SeatChoice } from './types'
import type { SeatLaunch, SeatLook } from './useSeatPanorama'

/** Row and angle select the picture; part, material and color select what to change in it. */
type RowLevels = Record<'row' | 'angle' | 'part' | 'material' | 'color', AviationAttr>
type RowLevel = keyof RowLevels

interface FlatSeatContext {
  launch: SeatLaunch
  ask: AskSeats
  ui: EditorUi
  bases(): AviationSeatBase[]
  /** Called if loading has ended with neither a picture nor a retry, for example by the back key. */
  close(): void
  /** Loads pictures and returns for each whether that succeeded. */
  load?(addresses: string[], options: { signal: AbortSignal }): Promise<boolean[]>
  /** Asks the CDN whether it has a file. */
  exists?: typeof fileExists
}

/** Shows one seat row of a scheme as stacked pictures, whose parts can be recolored. */
export function useFlatSeats({
  launch,
  ask,
  ui,
  bases,
  close,
  load = loadImages,
  exists = fileExists,
}: FlatSeatContext) {
  const taskRunner = createTaskRunner(ui, { isCancelledByBackKey: true })
  const taps = useTaps<RowLevel>()
  const requests = useSeatRequests(ask)
  const { product_id, product_named, brand_named, car_named, year_named } = launch
  const path = shallowRef<Path<RowLevels>>({})
  /** The row and angle that the picture shows; `path` may have other lists open already. */
  const appliedPath = shallowRef<Path<RowLevels>>({})
  /** The picture of the original row, then the layers on top of it. */
  const pictures = shallowRef<string[]>([])
  let look: SeatLook | undefined
  // Holds the scheme objects themselves, so a scheme that is loaded anew does not count as
  // recolored. The set is replaced rather than added to, because a shallow ref does not notice
  // changes inside its value.
  const recolored = shallowRef(new Set<AviationColorScheme>())

  /** Request parameters: the plan and what is selected above the requested level. */
  const paramsFor = (above: Path<RowLevels>, current?: AviationAttr, need_attr_type?: number) => ({
    product_id,
    plan_id: look!.plan.id,
    ...(current && {
      current_id: current.id,
      view: selectedItem(above.row)?.id,
      angle: selectedItem(above.angle)?.id,
      body: selectedItem(above.part)?.id,
      material: selectedItem(above.material)?.id,
      need_attr_type: need_attr_type ?? current.next_attr_type_id,
    }),
  })
  async function loadLevel(task: Task, level: RowLevel, params: ReturnType<typeof paramsFor>) {
    task.showLoading('加载座椅图')
    const found = await requests.load(task, level, params)
    return found && { items: found.data, index: 0 }
  }

  // Compares names, not ids, and keeps the order of `colorGroup`, which becomes the order of the
  // layers. Without a selected row or angle nothing matches.
  const choicesAt = ({ row, angle }: Path<RowLevels>) =>
    (look?.scheme.colorGroup ?? []).filter(
      (choice) =>
        choice.attr_name2 === selectedItem(row)?.named && choice.attr_name8 === selectedItem(angle)?.named,
    )
  const choiceOf = (at: Path<RowLevels>) =>
    choicesAt(at).find((choice) => choice.attr_name3 === selectedItem(at.part)?.named)

  // Needs a selected angle, whose position is the folder. The black body at `face`, index 0, gives
  // `0/hy-b-c-1-seat-p1-front-face-body-hide-black.png` below the product folder.
  function layer(at: Path<RowLevels>, choice: SeatChoice): string {
    const slugs = ['hy', brand_named, car_named, year_named, product_named, look!.plan.named]
    const levels = { ...layerNameParts(choice), [ATTR.angle]: choice.attr_name8 }
    const name = layerName(slugs, levels, { encode: true, suffix: '.png' })
    return cdnAddress(`${folders.product(product_id)}${at.angle!.index}/${name}`)
  }

  /**
   * Loads the pictures of a row from one angle. Shows a message if that of `currentChoice` fails, and returns nothing if
   * it `isNeeded`. Other pictures may fail.
   */
  async function loadRowImages(
    task: Task,
    at: Path<RowLevels>,
    choices: SeatChoice[],
    currentChoice: SeatChoice,
    { isNeeded = false } = {},
  ) {
    task.showLoading('加载座椅图')
    const base = bases().find(({ named }) => named === selectedItem(at.row)!.named)?.angles[at.angle!.index]
    const layers = choices.map((choice) => layer(at, choice))
    const all = base?.image_seat_path ? [cdnAddress(base.image_seat_path), ...layers] : layers
    const isLoaded = await load(all, task)
    if (!task.isCurrent()) return undefined
    if (!isLoaded.includes(true)) {
      // With a reason recorded, `run` does not close the pictures, and a retry can be offered.
      requests.failure.value = { reason: 'lost' }
      return task.stop('图片加载失败')
    }
    const address = layer(at, currentChoice)
    if (!isLoaded[all.indexOf(address)]) {
      // `load` only says that a picture failed; this request tells a missing file from a network
      // error. The task may have been replaced during the wait, hence the second check of
      // `isCurrent`.
      const found = await exists(address, task.signal, FAILED_FILE_TIMEOUT_MS)
      if (!task.isCurrent()) return undefined
      const isMissing = found.ok && !found.data
      const message = isMissing
        ? `${currentChoice.attr_title2 ?? ''}${currentChoice.attr_title3 ?? ''}图片缺失`
        : errorMessage(noResponse())
      if (isNeeded) return task.stop(message)
      ui.toast(message)
    }
    return all
  }

  const rowCascade: Cascade<RowLevels> = {
    loadOptions: {
      row: (task) => loadLevel(task, 'row', paramsFor({})),
      angle(task, above) {
        const row = selectedItem(above.row)!
        if (!bases().some(({ named, angles }) => named === row.named && angles.length)) ui.toast('无座椅底图')
        // The type of the next list is given here, whereas the levels below take it from
        // `next_attr_type_id` of the entry above them.
        return loadLevel(task, 'angle', paramsFor(above, row, 8))
      },
    },
    async prepare(task, at) {
      const choices = choicesAt(at)
      if (!choices[0])
        return requests.showEmpty(task, `该最佳配色的${selectedItem(at.angle)!.title ?? ''}无搭配数据`)
      const shown = await loadRowImages(task, at, choices, choices[0])
      // `at` ends at the angle, so part, material and color are resolved afresh. If one of their
      // requests fails, the new pictures are dropped and the old ones stay.
      const openPart = shown && (await resolveCascade(task, partCascade, at))
      return (
        openPart &&
        (() => {
          appliedPath.value = at
          pictures.value = shown
          openPart()
        })
      )
    },
    openLists: (at) => void (path.value = at),
  }

  const partCascade: Cascade<RowLevels> = {
    loadOptions: {
      part: (task, above) => loadLevel(task, 'part', paramsFor(above, selectedItem(above.angle))),
      // Selects the material that the scheme holds for this part. If the list lacks it, the index
      // is -1 and the list opens with no entry selected.
      async material(task, above) {
        const level = await loadLevel(task, 'material', paramsFor(above, selectedItem(above.part)))
        if (!level) return
        const choice = choiceOf(above)
        if (!choice) task.stop('diy无对应材质')
        return selectByName(level, choice?.attr_name4)
      },
      async color(task, above) {
        const level = await loadLevel(task, 'color', paramsFor(above, selectedItem(above.material)))
        if (!level) return
        // A newly tapped material keeps the current color if its list has one of the same name.
        // Otherwise a message appears, and the list is still returned so that a color can be
        // picked.
        const colors = selectByName(level, choiceOf(above)?.attr_name5)
        if (colors.index < 0) task.stop('diy部位无对应颜色')
        return colors
      },
    },
    async prepare(task, at) {
      const currentChoice = choiceOf(at)
      if (!currentChoice) return task.stop('diy无对应材质')
      const [material, color] = [selectedItem(at.material)!, selectedItem(at.color)!]
      // Nothing would change, so the lists open without loading pictures. Opening an angle or
      // another part ends here, as both preselect what the scheme holds.
      if (currentChoice.attr_name4 === material.named && currentChoice.attr_name5 === color.named)
        return () => void (path.value = at)
      // Only these fields are written into the choices of the same row and part: recoloring the
      // body at `side` also changes the body at `face`, but not the piping.
      const materialAndColor = {
        attr_id4: material.id,
        attr_name4: material.named,
        attr_title4: material.title,
        attr_id5: color.id,
        attr_name5: color.named,
        attr_title5: color.title,
      }
      // A copy, so that the scheme keeps its old color until the new picture has loaded.
      const recoloredChoice = { ...currentChoice, ...materialAndColor }
      const choices = choicesAt(at).map((choice) => (choice === currentChoice ? recoloredChoice : choice))
      // A color without a picture must not be applied: `isNeeded` turns the message into a stop,
      // and the scheme stays as it was.
      const shown = await loadRowImages(task, at, choices, recoloredChoice, { isNeeded: true })
      return (
        shown &&
        (() => {
          recolored.value = new Set(recolored.value).add(look!.scheme)
          // The part gets the color at every angle.
          for (const choice of look!.scheme.colorGroup!)
            if (
              choice.attr_name2 === currentChoice.attr_name2 &&
              choice.attr_name3 === currentChoice.attr_name3
            )
              Object.assign(choice, materialAndColor)
          pictures.value = shown
          path.value = at
        })
      )
    },
    openLists: (at) => void (path.value = at),
  }

  async function run(cascade: Cascade<RowLevels>, to: Path<RowLevels> | undefined): Promise<boolean> {
    const isDone = await taskRunner.run((task) => {
      requests.failure.value = undefined
      return resolveCascade(task, cascade, to)
    })
    const isEmpty = !pictures.value.length && !requests.failure.value
    // There is nothing to show and nothing to retry, as after the back key during the first
    // loading. A newer task may still bring pictures, so while one runs nothing is closed.
    if (isEmpty && !taskRunner.isRunning) close()
    return isDone
  }
  function choose(cascade: Cascade<RowLevels>, level: RowLevel, to: number) {
    const tapped = tappedPath(() => path.value, level, to)
    return () => run(cascade, tapped())
  }

  /** The options of a level with the index of the one that the picture shows. */
  function appliedAt(level: RowLevel): Level<AviationAttr> | undefined {
    const open = path.value
    if (level === 'row' || level === 'angle') return appliedPath.value[level]
    if (level === 'part') return open.part
    // The scheme decides the marks, not the tapped entry, so a color counts as applied only after
    // `prepare` has written it into the choice.
    const choice = choiceOf(open)
    const material = open.material && selectByName(open.material, choice?.attr_name4)
    if (level === 'material') return material
    // The color list belongs to the open material. If the picture shows another material, no color
    // of this list is applied, even if a name matches.
    return open.color && material!.index === open.material!.index
      ? selectByName(open.color, choice?.attr_name5)
      : undefined
  }
  const markOf = (level: RowLevel) => appliedIndexIn(path.value[level], appliedAt(level))

  return reactive({
    path,
    pictures,
    markOf,
    loadingAt: (level: RowLevel) =>
      loadingIndexIn(path.value[level], appliedAt(level), taps.pendingIndex(level)),
    isRecolored: (scheme: AviationColorScheme) => recolored.value.has(scheme),
    /** The reason why there is no picture. */
    failure: computed(() => (pictures.value.length ? undefined : requests.failure.value)),
    /** Loads the rows of a look, unless it is open already. */
    async open(of: SeatLook) {
      // Compares the scheme object. If an earlier loading ended without pictures, the same scheme
      // is loaded again.
      if (look?.scheme === of.scheme && pictures.value.length) return
      look = of
      path.value = appliedPath.value = {}
      // `failure` stays hidden while there are pictures, so those of the previous look must go
      // before the new one is requested.
      pictures.value = []
      await run(rowCascade, {})
    },
    again: () => run(rowCascade, {}),
    set(level: Exclude<RowLevel, 'color'>, to: number) {
      const cascade = level === 'row' || level === 'angle' ? rowCascade : partCascade
      // The picture shows this row and angle already.
      if (cascade === rowCascade && to === markOf(level) && to === path.value[level]?.index) return
      return taps.run(level, to, choose(cascade, level, to))
    },
    setColor: (to: number) => taps.tap('color', to, choose(partCascade, 'color', to)),
  })
}
export type FlatSeats = ReturnType<typeof useFlatSeats>
