import { computed, reactive, shallowRef } from 'vue'
import {
  loadingIn,
  chosenOf,
  resolveCascade,
  type Level,
  named,
  type Path,
  indexIn,
  tappedIn,
  type Cascade,
} from '@/editor/cascade'
import { useTaps } from '@/editor/taps'
import { type Task, createTaskRunner } from '@/editor/taskRunner'
import type { EditorUi } from '@/editor/ui'
import { layerChoice, layerName } from '@/features/editor2d/layerName'
import { loadImages } from '@/features/editor2d/pictures'
import { cdnAddress } from '@/net/address'
import { folders } from '@/net/folders'
import { type AskSeats, useSeatRequests } from './seatRequests'
import type { AviationAttr, AviationColorScheme, AviationSeatBase, SeatChoice } from './types'
import type { SeatLaunch, SeatLook } from './useSeatPanorama'

/** What is shown, then what one part of it is covered with. */
type RowLevels = Record<'row' | 'angle' | 'part' | 'material' | 'color', AviationAttr>
type RowLevel = keyof RowLevels

interface FlatSeatContext {
  launch: SeatLaunch
  ask: AskSeats
  ui: EditorUi
  bases(): AviationSeatBase[]
  /** Settles when all have come or failed, and says which came. */
  load?(addresses: string[]): Promise<boolean[]>
}

/** One seat row of a scheme as stacked pictures, recoloured part by part. */
export function useFlatSeats({ launch, ask, ui, bases, load = loadImages }: FlatSeatContext) {
  const taskRunner = createTaskRunner(ui)
  const taps = useTaps<RowLevel>()
  const steps = useSeatRequests(ask)
  const { product_id, product_named, brand_named, car_named, year_named } = launch
  const path = shallowRef<Path<RowLevels>>({})
  /** The lists from which the row and angle on screen were chosen. */
  const seen = shallowRef<Path<RowLevels>>({})
  /** The row's own picture, then its layers. */
  const pictures = shallowRef<string[]>([])
  let look: SeatLook | undefined
  const recolored = shallowRef(new Set<AviationColorScheme>())

  /** What every question names: the plan and all that is chosen above the level asked for. */
  const question = (above: Path<RowLevels>, current?: AviationAttr, need_attr_type?: number) => ({
    product_id,
    plan_id: look!.plan.id,
    ...(current && {
      current_id: current.id,
      view: chosenOf(above.row)?.id,
      angle: chosenOf(above.angle)?.id,
      body: chosenOf(above.part)?.id,
      material: chosenOf(above.material)?.id,
      need_attr_type: need_attr_type ?? current.next_attr_type_id,
    }),
  })
  async function offered(task: Task, level: RowLevel, asked: ReturnType<typeof question>) {
    task.showLoading('加载座椅图')
    const items = await steps.load(task, level, asked)
    return items && { items, index: 0 }
  }

  const choicesAt = ({ row, angle }: Path<RowLevels>) =>
    (look?.scheme.colorGroup ?? []).filter(
      (choice) => choice.attr_name2 === chosenOf(row)?.named && choice.attr_name8 === chosenOf(angle)?.named,
    )
  const choiceOf = (at: Path<RowLevels>) =>
    choicesAt(at).find((choice) => choice.attr_name3 === chosenOf(at.part)?.named)

  function layer(at: Path<RowLevels>, choice: SeatChoice): string {
    const slugs = ['hy', brand_named, car_named, year_named, product_named, look!.plan.named]
    const name = layerName(slugs, layerChoice(choice), { encode: true, suffix: '.png' })
    return cdnAddress(`${folders.product(product_id)}${at.angle!.index}/${name}`)
  }

  /** Loads a row from one angle. Where pictures are missing, the others count; staff hear of `own` only. */
  async function loadRowImages(
    task: Task,
    at: Path<RowLevels>,
    choices: SeatChoice[],
    own: SeatChoice,
    { isNeeded = false } = {},
  ) {
    task.showLoading('加载座椅图')
    const base = bases().find(({ named }) => named === chosenOf(at.row)!.named)?.angles[at.angle!.index]
    const layers = choices.map((choice) => layer(at, choice))
    const all = base ? [cdnAddress(base.image_seat_path), ...layers] : layers
    const came = await load(all)
    if (!task.isCurrent()) return undefined
    if (!came.includes(true)) {
      steps.failure.value = { reason: 'lost' }
      return task.stop('图片加载失败')
    }
    if (!came[all.indexOf(layer(at, own))]) {
      const word = `${own.attr_title2 ?? ''}${own.attr_title3 ?? ''}图片缺失`
      if (isNeeded) return task.stop(word)
      ui.toast(word)
    }
    return all
  }

  const rowCascade: Cascade<RowLevels> = {
    loadOptions: {
      row: (task) => offered(task, 'row', question({})),
      angle(task, above) {
        const row = chosenOf(above.row)!
        if (!bases().some(({ named, angles }) => named === row.named && angles.length)) ui.toast('无座椅底图')
        return offered(task, 'angle', question(above, row, 8))
      },
    },
    async prepare(task, at) {
      const choices = choicesAt(at)
      if (!choices[0]) return steps.nothing(task, `该最佳配色的${chosenOf(at.angle)!.title}无搭配数据`)
      const shown = await loadRowImages(task, at, choices, choices[0])
      const openPart = shown && (await resolveCascade(task, partWay, at))
      return (
        openPart &&
        (() => {
          seen.value = at
          pictures.value = shown
          openPart()
        })
      )
    },
    openLists: (at) => void (path.value = at),
  }

  const partWay: Cascade<RowLevels> = {
    loadOptions: {
      part: (task, above) => offered(task, 'part', question(above, chosenOf(above.angle))),
      async material(task, above) {
        const level = await offered(task, 'material', question(above, chosenOf(above.part)))
        if (!level) return
        const choice = choiceOf(above)
        if (!choice) task.stop('diy无对应材质')
        return named(level, choice?.attr_name4)
      },
      async color(task, above) {
        const level = await offered(task, 'color', question(above, chosenOf(above.material)))
        if (!level) return
        const own = named(level, choiceOf(above)?.attr_name5)
        if (own.index < 0) task.stop('diy部位无对应颜色')
        return own
      },
    },
    async prepare(task, at) {
      const before = choiceOf(at)
      if (!before) return task.stop('diy无对应材质')
      const [material, color] = [chosenOf(at.material)!, chosenOf(at.color)!]
      if (before.attr_name4 === material.named && before.attr_name5 === color.named)
        return () => void (path.value = at)
      const cover = {
        attr_id4: material.id,
        attr_name4: material.named,
        attr_title4: material.title,
        attr_id5: color.id,
        attr_name5: color.named,
        attr_title5: color.title,
      }
      const covered = { ...before, ...cover }
      const choices = choicesAt(at).map((choice) => (choice === before ? covered : choice))
      const shown = await loadRowImages(task, at, choices, covered, { isNeeded: true })
      return (
        shown &&
        (() => {
          recolored.value = new Set(recolored.value).add(look!.scheme)
          // The part is covered from every angle, so that the others show it when they are opened.
          for (const choice of look!.scheme.colorGroup!)
            if (choice.attr_name2 === before.attr_name2 && choice.attr_name3 === before.attr_name3)
              Object.assign(choice, cover)
          pictures.value = shown
          path.value = at
        })
      )
    },
    openLists: (at) => void (path.value = at),
  }

  const run = (way: Cascade<RowLevels>, to: Path<RowLevels> | undefined) =>
    taskRunner.run((task) => {
      steps.failure.value = undefined
      return resolveCascade(task, way, to)
    })
  function choose(way: Cascade<RowLevels>, level: RowLevel, to: number) {
    const tapped = tappedIn(() => path.value, level, to)
    return () => run(way, tapped())
  }

  /** What is on screen. */
  function appliedAt(level: RowLevel): Level<AviationAttr> | undefined {
    const open = path.value
    if (level === 'row' || level === 'angle') return seen.value[level]
    if (level === 'part') return open.part
    const choice = choiceOf(open)
    const material = open.material && named(open.material, choice?.attr_name4)
    if (level === 'material') return material
    return open.color && material!.index === open.material!.index
      ? named(open.color, choice?.attr_name5)
      : undefined
  }
  const markOf = (level: RowLevel) => indexIn(path.value[level], appliedAt(level))

  return reactive({
    path,
    pictures,
    markOf,
    loadingAt: (level: RowLevel) => loadingIn(path.value[level], appliedAt(level), taps.pendingIndex(level)),
    isRecolored: (scheme: AviationColorScheme) => recolored.value.has(scheme),
    /** Why there is no picture, and none on its way. */
    failure: computed(() => (pictures.value.length ? undefined : steps.failure.value)),
    /** Asks for the rows of a look, unless it is the one that stands here already. */
    async open(of: SeatLook) {
      if (look?.scheme === of.scheme && pictures.value.length) return
      look = of
      path.value = seen.value = {}
      pictures.value = []
      await run(rowCascade, {})
    },
    again: () => run(rowCascade, {}),
    set(level: Exclude<RowLevel, 'color'>, to: number) {
      const way = level === 'row' || level === 'angle' ? rowCascade : partWay
      // What is on screen already brings nothing new.
      if (way === rowCascade && to === markOf(level) && to === path.value[level]?.index) return
      return taps.run(level, to, choose(way, level, to))
    },
    setColor: (to: number) => taps.tap('color', to, choose(partWay, 'color', to)),
  })
}
export type FlatSeats = ReturnType<typeof useFlatSeats>
