import { computed, reactive, ref, shallowRef } from 'vue'
import { useTaps } from '@/editor/taps'
import { type Task, taskLine } from '@/editor/taskLine'
import type { EditorUi } from '@/editor/ui'
import { NO_LAYER } from '@/features/stills/record'
import { layerName } from '@/features/stills/layerName'
import type { StillLayer } from '@/features/stills/types'
import { cdnAddress } from '@/net/address'
import type { Ask } from '@/net/ask'
import { wordOf } from '@/net/reply'
import type { MatOption } from '../types'
import type { ColourFamily, DesignerCar, MatArea } from './types'

/** Chosen one after another; what is on offer for each depends on all before it. */
const LEVELS = ['pattern', 'material', 'texture'] as const
type Level = (typeof LEVELS)[number]
const HIGH_SIDE = 232

/** What an area is made of. */
interface Choice extends Record<Level, MatOption> {
  series: number
  family?: number
  colour: MatOption
}
export interface DesignerPart {
  area: MatArea
  /** Outlives a change of car: the next one is offered the same. */
  choice?: Choice
  /** Address of its picture, or `NO_LAYER`. */
  layer?: string
}
interface List<Item = MatOption> {
  items: Item[]
  index: number
}

interface Around {
  ask: Ask
  ui: EditorUi
  /** Colours come in families. */
  hasFamilies: boolean
  /** The path of a picture's saved copy; false when it can't be had, which staff have been told. */
  saved(path: string): Promise<string | false>
  probe(address: string, signal: AbortSignal): Promise<boolean>
  /** Without cars and areas the page is of no use. */
  refused(word: string): void
}

const none = <Item>(): List<Item> => ({ items: [], index: 0 })
/** The item that was chosen before, where it is still offered. */
const listOf = <Item extends { id: number }>(items: Item[], before: number | undefined): List<Item> => ({
  items,
  index: Math.max(
    0,
    items.findIndex(({ id }) => id === before),
  ),
})

/** A mat put together from nothing: a car, then area by area series, material, texture and colour. */
export function useDesigner({ ask, ui, hasFamilies, saved, probe, refused }: Around) {
  const taps = useTaps<'stock' | 'colour'>()
  const carLine = taskLine(ui)
  /** What the car wears loads beside the car itself: neither overtakes the other. */
  const line = taskLine(ui)

  const cars = shallowRef<DesignerCar[]>([])
  const carIndex = ref(-1)
  const car = computed(() => cars.value[carIndex.value])
  const stockIndex = ref(-1)
  const stock = computed(() => car.value?.interior[stockIndex.value])
  const photo = shallowRef<{ floor: string; seats: string | undefined }>()
  const isUnanswered = ref(false)
  const isLost = ref(false)

  const parts = shallowRef<DesignerPart[]>([])
  const open = ref(-1)
  const part = computed(() => parts.value[open.value])
  const series = ref(0)
  const lists = reactive({
    pattern: none<MatOption>(),
    material: none<MatOption>(),
    texture: none<MatOption>(),
  })
  const families = shallowRef(none<ColourFamily>())
  const colours = shallowRef(none<MatOption>())

  const total = ref(0)
  /** What the total is the price of. */
  let counted = ''
  const hasTop = ref(true)
  const hasSeats = ref(true)
  /** The first area was opened: from now on there is something to list and to lift off. */
  const hasBegun = ref(false)

  async function load(task: Task) {
    task.busy('加载中')
    const [found, areas] = await Promise.all([
      ask('getMatData', undefined, task),
      ask('getMatParts', undefined, task),
    ])
    if (!task.isCurrent()) return
    const failed = [found, areas].find((answer) => !answer.ok)
    isUnanswered.value = !!failed && !failed.ok && failed.why === 'lost'
    if (!found.ok || !areas.ok) {
      task.uncover()
      if (failed && !failed.ok && !isUnanswered.value) refused(wordOf(failed))
      return
    }
    if (!found.data.length) return refused('暂无授权车型数据')
    cars.value = found.data
    const { list } = areas.data
    const hidesHighSide = String(list[0]?.mat_series[0]?.is_highside ?? '') === '0'
    parts.value = list.flatMap((area) => (hidesHighSide && area.id === HIGH_SIDE ? [] : { area }))
    void setCar(0)
  }

  function setCar(index: number) {
    if (index === carIndex.value) return
    taps.cancel()
    line.end()
    carIndex.value = index
    stockIndex.value = -1
    photo.value = undefined
    parts.value = parts.value.map(({ area, choice }) => ({ area, choice }))
    total.value = 0
    counted = ''
    hasBegun.value = false
    clear(0)
    return carLine.run((task) => showStock(task, 0))
  }

  async function showStock(task: Task, index: number) {
    const view = car.value?.interior[index]?.view[0]
    isLost.value = false
    if (!view) return task.stop('该车型暂无效果图', 2000)
    task.busy('加载中')
    const [floor, seats] = await Promise.all([
      saved(view.image_path),
      view.image_seat_path ? saved(view.image_seat_path) : undefined,
    ])
    if (!task.isCurrent()) return
    if (!floor || seats === false) {
      isLost.value = !photo.value
      return
    }
    stockIndex.value = index
    photo.value = { floor, seats }
  }

  /** What was on offer from a level on is no longer. */
  function clear(from: number) {
    for (const level of LEVELS.slice(from)) lists[level] = none()
    families.value = none()
    colours.value = none()
  }
  const chosen = (level: Level) => lists[level].items[lists[level].index]

  async function openArea(index: number) {
    taps.cancel()
    open.value = index
    const { area, choice } = part.value!
    line.end()
    clear(0)
    if (!area.mat_series.length) return ui.toast('未授权系列数据', 2000)
    hasBegun.value = true
    await setSeries(listOf(area.mat_series, choice?.series).index)
  }

  function setSeries(index: number) {
    taps.cancel()
    series.value = index
    return line.run((task) => descend(task, 0))
  }
  function setOption(level: Level, index: number) {
    taps.cancel()
    lists[level].index = index
    return line.run((task) => descend(task, LEVELS.indexOf(level) + 1))
  }

  /** Fills every list from a level on, each with what was chosen before, down to price and picture. */
  async function descend(task: Task, from: number) {
    task.busy('加载中')
    const { choice } = part.value!
    for (const [at, level] of LEVELS.entries()) {
      if (at < from) continue
      const items = await offered(task, at)
      if (!items) return
      if (!items.length) {
        clear(at)
        return task.stop('没有数据', 2000)
      }
      lists[level] = listOf(items, choice?.[level].id)
    }
    const items = await offered(task, LEVELS.length)
    if (!items) return
    if (!items.length) {
      clear(LEVELS.length)
      return task.stop(hasFamilies ? '没有色系数据' : '没有数据', 2000)
    }
    if (!hasFamilies) return putOn(task, items)
    families.value = listOf(items, choice?.family)
    await putOnFamily(task)
  }

  /** What follows the choices above a level. */
  async function offered(task: Task, at: number): Promise<ColourFamily[] | undefined> {
    const above = LEVELS.slice(0, at)
    const body = {
      mat_series_id: part.value!.area.mat_series[series.value]!.id,
      ...(at > 0 && { current_id: chosen(LEVELS[at - 1]!)?.id }),
      ...Object.fromEntries(above.map((level) => [level, chosen(level)?.id])),
      ...(at === LEVELS.length && hasFamilies && { is_color_series: 1 }),
    }
    return task.take(await ask('getMatAttrs', body, task), '没有数据')?.data
  }

  async function putOnFamily(task: Task): Promise<void> {
    const { items, index } = families.value
    const own = items[index]?.data ?? []
    if (own.length) return putOn(task, own)
    colours.value = none()
    task.stop('该色系没有颜色数据', 2000)
  }

  async function putOn(task: Task, items: MatOption[]) {
    colours.value = listOf(items, part.value!.choice?.colour.id)
    if (await price(task)) await dress(task, colours.value.index)
  }

  /** All that the car wears, with what the open area is about to. */
  const toPrice = () =>
    JSON.stringify(
      parts.value.flatMap(({ area, choice, layer }, index) => {
        const made = index === open.value ? chosenNow() : layer ? choice : undefined
        if (!made) return []
        const { pattern, material, texture } = made
        return { attr_id3: area.id, attr_id6: pattern.id, attr_id4: material.id, attr_id7: texture.id }
      }),
    )
  async function price(task: Task) {
    const attrs = toPrice()
    const answer = task.take(await ask('priceType', { category: 1, type_id: 2, attrs }, task))
    if (!answer) return false
    total.value = Number(answer.price.price) || 0
    counted = attrs
    return true
  }
  const chosenNow = () => {
    const [pattern, material, texture] = LEVELS.map(chosen)
    return pattern && material && texture && { pattern, material, texture }
  }

  async function dress(task: Task, index: number) {
    const made = chosenNow()
    const colour = colours.value.items[index]
    const { area } = part.value!
    const { id, carType, named } = car.value!
    if (!made || !colour) return
    task.busy('加载中')
    colours.value = { ...colours.value, index }
    const levels = {
      2: 'zj',
      3: area.named,
      6: made.pattern.named,
      4: made.material.named,
      7: made.texture.named,
      5: colour.named,
    }
    const name = layerName(['jd', carType?.named ?? '', named, 'tyfa'], levels, {
      dropEmpty: false,
      suffix: '.png',
    })
    const address = cdnAddress(`uploads/images/product/${id}/${name}`)
    const isThere = await probe(address, task.signal)
    if (!task.isCurrent()) return
    const choice: Choice = {
      ...made,
      colour,
      series: area.mat_series[series.value]!.id,
      family: families.value.items[families.value.index]?.id,
    }
    parts.value = parts.value.with(open.value, { area, choice, layer: isThere ? address : NO_LAYER })
    if (!isThere) task.stop('该颜色暂无效果图', 3000)
  }

  const layers = computed((): StillLayer[] => {
    if (!photo.value || !car.value) return []
    const { floor, seats } = photo.value
    const { buckle_image_path: buckle } = car.value
    return [
      { src: floor },
      ...parts.value.flatMap(({ area, layer }) =>
        layer && layer !== NO_LAYER ? { src: layer, hidden: area.named === 'mc' && !hasTop.value } : [],
      ),
      ...(buckle ? [{ src: cdnAddress(buckle), hidden: !hasTop.value }] : []),
      ...(seats ? [{ src: seats, hidden: !hasSeats.value }] : []),
    ]
  })

  return reactive({
    taps,
    cars,
    carIndex,
    car,
    stock,
    stockIndex,
    isUnanswered,
    isLost,
    parts,
    part,
    series,
    lists,
    families,
    colours,
    total,
    hasTop,
    hasSeats,
    hasBegun,
    layers,

    start: () => carLine.run(load),
    setCar,
    setStock: (index: number) =>
      taps.tap('stock', index, () => void carLine.run((task) => showStock(task, index))),
    showAgain: () => carLine.run((task) => showStock(task, Math.max(0, stockIndex.value))),
    openArea,
    setSeries,
    setOption,
    setFamily(index: number) {
      families.value = { ...families.value, index }
      return line.run(putOnFamily)
    },
    /** No colour has a price of its own; but the total may not have come before. */
    setColour: (index: number) =>
      line.run(async (task) => {
        if (counted === toPrice() || (await price(task))) await dress(task, index)
      }),
    /** The page goes: whatever still loads is dropped. */
    end() {
      taps.cancel()
      carLine.end()
      line.end()
    },
  })
}
export type Designer = ReturnType<typeof useDesigner>
