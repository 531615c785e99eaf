import { reactive } from 'vue'
import { type Task, taskLine } from '@/editor/taskLine'
import type { EditorUi } from '@/editor/ui'
import { layerChoice, layerName } from '@/features/stills/layerName'
import { loadAll } from '@/features/stills/pictures'
import { cdnAddress } from '@/net/address'
import { type AskSeats, take } from './steps'
import type { AviationAttr, AviationSeatBase, SeatChoice } from './types'
import type { SeatLaunch, SeatLook } from './useSeatPanorama'

/** One level's entries, the chosen one among them. */
interface Level {
  list: AviationAttr[]
  index: number
}
const none = (): Level => ({ list: [], index: -1 })
const LEVELS = ['rows', 'angles', 'parts', 'materials', 'colours'] as const

interface FlatDesk {
  launch: SeatLaunch
  ask: AskSeats
  ui: EditorUi
  bases(): AviationSeatBase[]
  /** Settles when all have come or failed, and says which came. */
  load?(addresses: string[]): Promise<boolean[]>
}

/** One seat row of a scheme as stacked pictures, recoloured part by part. */
export function useFlatSeats({ launch, ask, ui, bases, load = loadAll }: FlatDesk) {
  const line = taskLine(ui)
  const { product_id, product_named, brand_named, car_named, year_named } = launch
  const levels = reactive({
    rows: none(),
    angles: none(),
    parts: none(),
    materials: none(),
    colours: none(),
  })
  const view = reactive({
    /** The row's own picture, then its layers. */
    pictures: [] as string[],
    /** There is no picture and none is on its way. */
    isLost: false,
    ...levels,
  })
  let look: SeatLook | undefined

  const chosen = (level: (typeof LEVELS)[number]) => levels[level].list[levels[level].index]
  /** Nothing is chosen below a level any longer. */
  function empty(from: (typeof LEVELS)[number]) {
    for (const level of LEVELS.slice(LEVELS.indexOf(from))) Object.assign(levels[level], none())
  }

  /** What every question names: the plan and all that is chosen above the level asked for. */
  const question = (current?: AviationAttr, need_attr_type = current?.next_attr_type_id) => ({
    product_id,
    plan_id: look!.plan.id,
    ...(current && {
      current_id: current.id,
      view: chosen('rows')?.id,
      angle: chosen('angles')?.id,
      body: chosen('parts')?.id,
      material: chosen('materials')?.id,
      need_attr_type,
    }),
  })

  const choicesAt = (angle: AviationAttr) =>
    (look!.scheme.colorGroup ?? []).filter(
      (choice) => choice.attr_name2 === chosen('rows')?.named && choice.attr_name8 === angle.named,
    )
  const choiceOf = (part: AviationAttr, angle = chosen('angles')!) =>
    choicesAt(angle).find((choice) => choice.attr_name3 === part.named)

  function picture(choice: SeatChoice): string {
    const slugs = ['hy', brand_named, car_named, year_named, product_named, look!.plan.named]
    const name = layerName(slugs, layerChoice(choice), { encode: true, suffix: '.png' })
    return cdnAddress(`uploads/images/product/${product_id}/${levels.angles.index}/${name}`)
  }

  /** Shows the row from the chosen angle, with every colour that was chosen before. */
  async function show(task: Task): Promise<boolean> {
    const angle = chosen('angles')!
    const choices = choicesAt(angle)
    const [first] = choices
    if (!first) {
      task.stop(`该最佳配色的${angle.title}无搭配数据`)
      return false
    }
    const base = bases().find(({ named }) => named === chosen('rows')!.named)?.angles[levels.angles.index]
    const layers = choices.map(picture)
    const pictures = base ? [cdnAddress(base.image_seat_path), ...layers] : layers
    const came = await load(pictures)
    if (!task.isCurrent()) return false
    if (!came[pictures.length - layers.length])
      ui.toast(`${first.attr_title2 ?? ''}${first.attr_title3 ?? ''}图片缺失`)
    view.pictures = pictures
    return true
  }

  async function openRow(task: Task, index: number) {
    task.busy('加载座椅图')
    empty('angles')
    levels.rows.index = index
    const row = chosen('rows')!
    if (!bases().some(({ named, angles }) => named === row.named && angles.length)) ui.toast('无座椅底图')
    const angles = await take(task, ask, 'angles', question(row, 8))
    if (!angles) return
    levels.angles.list = angles
    await openAngle(task, 0)
  }

  async function openAngle(task: Task, index: number) {
    task.busy('加载座椅图')
    empty('parts')
    levels.angles.index = index
    // On their way while the pictures load.
    const asked = take(task, ask, 'parts', question(chosen('angles')))
    const isShown = await show(task)
    const parts = await asked
    if (!isShown || !parts) return
    levels.parts.list = parts
    await openPart(task, 0)
  }

  async function openPart(task: Task, index: number) {
    empty('materials')
    levels.parts.index = index
    const part = chosen('parts')!
    const materials = await take(task, ask, 'materials', question(part))
    if (!materials) return
    levels.materials.list = materials
    const choice = choiceOf(part)
    if (!choice) return task.stop('diy无对应材质')
    const own = materials.findIndex(({ named }) => named === choice.attr_name4)
    await openMaterial(task, Math.max(0, own))
  }

  async function openMaterial(task: Task, index: number) {
    empty('colours')
    levels.materials.index = index
    const colours = await take(task, ask, 'colours', question(chosen('materials')))
    if (!colours) return
    levels.colours.list = colours
    const own = colours.findIndex(({ named }) => named === choiceOf(chosen('parts')!)?.attr_name5)
    if (own < 0) return task.stop('diy部位无对应颜色')
    await dress(task, own)
  }

  /** Covers the part from every angle, so that the others show it when they are opened. */
  async function dress(task: Task, index: number) {
    levels.colours.index = index
    const [part, material, colour] = [chosen('parts')!, chosen('materials')!, chosen('colours')!]
    const before = choiceOf(part)
    if (!before) return
    if (before.attr_name4 === material.named && before.attr_name5 === colour.named) return
    task.busy('加载座椅图')
    for (const angle of levels.angles.list)
      Object.assign(choiceOf(part, angle) ?? {}, {
        attr_id4: material.id,
        attr_name4: material.named,
        attr_title4: material.title,
        attr_id5: colour.id,
        attr_name5: colour.named,
        attr_title5: colour.title,
      })
    await show(task)
  }

  const run = (work: (task: Task) => Promise<unknown>) =>
    line.run(async (task) => {
      view.isLost = false
      await work(task)
      if (task.isCurrent()) view.isLost = view.pictures.length === 0
    })
  const openRows = () =>
    run(async (task) => {
      task.busy('加载座椅图')
      const rows = await take(task, ask, 'rows', question())
      if (!rows) return
      levels.rows.list = rows
      await openRow(task, 0)
    })

  /** The chosen entry brings nothing new, unless what it should have brought never came. */
  const isOpen = (level: 'rows' | 'angles', index: number, below: 'angles' | 'parts') =>
    index === levels[level].index && levels[below].list.length > 0

  return reactive({
    view,
    end: line.end,
    /** Asks for the rows of a look, unless it is the one that stands here already. */
    async open(of: SeatLook) {
      if (look?.scheme === of.scheme && levels.rows.list.length) return
      look = of
      empty('rows')
      view.pictures = []
      await openRows()
    },
    again: () => (levels.rows.list.length ? run((task) => openRow(task, levels.rows.index)) : openRows()),
    async setRow(index: number) {
      if (!isOpen('rows', index, 'angles')) await run((task) => openRow(task, index))
    },
    async setAngle(index: number) {
      if (!isOpen('angles', index, 'parts')) await run((task) => openAngle(task, index))
    },
    setPart: (index: number) => run((task) => openPart(task, index)),
    setMaterial: (index: number) => run((task) => openMaterial(task, index)),
    setColour: (index: number) => run((task) => dress(task, index)),
  })
}
export type FlatSeats = ReturnType<typeof useFlatSeats>
