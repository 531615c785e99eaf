import { computed, reactive, ref, shallowReactive, shallowRef } from 'vue'
import { useTaps } from '@/editor/taps'
import { type Task, taskLine } from '@/editor/taskLine'
import type { EditorUi } from '@/editor/ui'
import { loadAll, probe } from '@/features/stills/pictures'
import type { StillLayer } from '@/features/stills/types'
import { wordOf } from '@/net/reply'
import { type DressedPart, layersIn, NO_LAYER, partsOf } from './parts'
import type { CoverProduct } from './products'
import { type CoverLook, schemeLayers } from './record'
import type { CoverServer } from './server'
import type { CoverCategory, CoverPlan, CoverScheme, CoverShape } from './types'

interface Around {
  product: CoverProduct
  /** The second one opens the first category even when it is empty. */
  generation: 1 | 2
  server: CoverServer
  ui: EditorUi
  /** The path of a picture's saved copy; false when it can't be had, which staff have been told. */
  saved: (path: string) => Promise<string | false>
  /** The shapes were refused: without them the page is of no use. */
  refused: (word: string) => void
  /** The car stands there in a colour; the first one invites to another. */
  onStock: (isFirst: boolean) => void
  /** The picture has changed: what was made of the look before is no longer its own. */
  onLook: () => void
  /** Runs before the first plan of a list is opened. */
  beforePlans: (shape: CoverShape, plans: CoverPlan[], task: Task) => Promise<void>
}

/** The plan and scheme that staff have marked. */
interface Marks {
  category: number
  plan: number
  schemes: CoverScheme[]
  scheme: number
}
const NO_SCHEME = '请选择方案'
const NO_PICTURE = '该颜色暂无数据'

/** Dressing the seats or the steering wheel of a car: shape, stock colour, plan, scheme, then part by part. */
export function useCoverEditor(around: Around) {
  const { product, generation, server, ui, saved } = around
  const taps = useTaps<'stock' | 'scheme' | 'colour'>()
  /** The car and what it wears load side by side: neither overtakes the other. */
  const carLine = taskLine(ui)
  const lookLine = taskLine(ui)

  const shapes = shallowRef<CoverShape[]>([])
  const shapeIndex = ref(0)
  const shape = computed(() => shapes.value[shapeIndex.value])
  const stockIndex = ref(-1)
  const stock = computed(() => shape.value?.interior[stockIndex.value])
  const car = shallowRef<{ picture: string; seats?: string }>()
  /** No answer came: there is nothing to choose from. */
  const isUnanswered = ref(false)

  const categories = shallowRef<CoverCategory[]>([])
  /** The category whose plans are on offer; the marked plan may be another's. */
  const categoryIndex = ref(0)
  const plans = computed(() => categories.value[categoryIndex.value]?.plans ?? [])
  const marks = shallowRef<Marks>()
  const plan = computed(() => marks.value && categories.value[marks.value.category]?.plans[marks.value.plan])
  const scheme = computed(() => marks.value?.schemes[marks.value.scheme])
  /** What the picture shows, with the marks that belong to it. */
  const worn = shallowRef<{ marks: Marks; back: string[]; front: string[] }>()
  const isWorn = computed(() => !!marks.value && worn.value?.marks === marks.value)

  /** The parts, once staff dress them one by one. */
  const parts = shallowRef<DressedPart[]>()
  const partIndex = ref(0)
  const part = computed(() => parts.value?.[partIndex.value])
  const hasParts = computed(() => {
    const dressed = worn.value?.marks
    const scheme = dressed?.schemes[dressed.scheme]
    return !!scheme && (product.alwaysOffersParts || !!scheme.colorGroup?.length)
  })
  const sketchOf = ({ choice }: DressedPart) =>
    plan.value && product.sketchOf(choice.attr_name3 ?? '', plan.value)
  /** The latest pick is on screen, under its name. */
  const isColourNamed = ref(false)

  /** Seats are seen from the front or, nearer, from the back row. */
  const isBackView = ref(false)

  const stop = (task: Task, text: string, ms?: number) => {
    task.uncover()
    if (text && task.isCurrent()) ui.toast(text, ms)
  }

  async function loadShapes(task: Task) {
    task.busy('加载中')
    const reply = await server.shapes(task)
    if (!task.isCurrent()) return
    isUnanswered.value = !reply.ok && reply.why === 'lost' && shapes.value.length === 0
    if (!reply.ok && reply.why === 'refused') {
      task.uncover()
      return around.refused(wordOf(reply))
    }
    if (reply.ok) shapes.value = reply.data
    else ui.toast(wordOf(reply))
    if (isUnanswered.value) return
    if (!shape.value) shapeIndex.value = 0
    if (!shape.value) return stop(task, product.texts.noShapes ?? '')
    await showStock(task, 0)
  }

  async function showStock(task: Task, index: number) {
    const view = shape.value?.interior[index]?.view[0]
    if (!view) return
    task.busy('加载中')
    const [picture, seats] = await Promise.all([
      saved(view.image_path),
      product.hasRows && view.image_seat_path ? saved(view.image_seat_path) : undefined,
    ])
    if (!task.isCurrent()) return
    if (!picture || seats === false) {
      // Another shape's car must not stand in for this one.
      if (!stock.value) car.value = undefined
      return
    }
    await loadAll(seats ? [picture, seats] : [picture])
    if (!task.isCurrent()) return
    around.onStock(!car.value)
    car.value = { picture, seats }
    stockIndex.value = index
    around.onLook()
  }

  /** Another shape wears nothing yet. */
  function undress() {
    taps.cancel()
    lookLine.end()
    categories.value = []
    categoryIndex.value = 0
    marks.value = worn.value = parts.value = undefined
    stockIndex.value = -1
    around.onLook()
  }

  async function loadCategories(task: Task) {
    task.busy('加载中')
    const reply = await server.categories(shape.value!, task)
    if (!task.isCurrent()) return
    if (!reply.ok) return stop(task, wordOf(reply))
    const hasPlans = (category: CoverCategory) => category.plans.length > 0
    const offered = product.hidesEmptyCategories ? reply.data.filter(hasPlans) : reply.data
    if (offered.length === 0) return stop(task, '该版型暂无方案')
    categories.value = offered
    await openCategory(task, generation === 1 ? Math.max(0, offered.findIndex(hasPlans)) : 0)
  }

  async function openCategory(task: Task, index: number) {
    const offered = categories.value[index]?.plans ?? []
    if (offered.length === 0) return stop(task, product.texts.noPlans)
    task.busy('加载中')
    categoryIndex.value = index
    await around.beforePlans(shape.value!, offered, task)
    if (task.isCurrent()) await openPlan(task, 0)
  }

  async function openPlan(task: Task, index: number) {
    const wanted = plans.value[index]
    if (!wanted) return
    task.busy('加载中')
    marks.value = { category: categoryIndex.value, plan: index, schemes: [], scheme: -1 }
    const reply = await server.schemes(shape.value!, wanted, task)
    if (!task.isCurrent()) return
    if (!reply.ok || reply.data.length === 0) {
      markWorn()
      return stop(task, reply.ok ? '该方案暂无配色' : wordOf(reply))
    }
    marks.value = { ...marks.value, schemes: reply.data }
    await showScheme(task, 0)
  }

  async function showScheme(task: Task, index: number) {
    marks.value = { ...marks.value!, scheme: index }
    const layers = schemeLayers(scheme.value)
    // It stays marked: whoever shares it is told the same.
    if (layers.length === 0) return stop(task, NO_PICTURE, product.missingMs)
    task.busy('加载中')
    const fetched = (paths: (string | null | undefined)[]) =>
      Promise.all(paths.flatMap((path) => (path ? saved(path) : [])))
    const [back, front] = await Promise.all([
      fetched(layers.map(({ image_path }) => image_path)),
      fetched(layers.map(({ image_seat_path }) => image_seat_path)),
    ])
    if (!task.isCurrent()) return
    if (!areThere(back) || !areThere(front)) return markWorn()
    await loadAll([...back, ...front])
    if (!task.isCurrent()) return
    worn.value = { marks: marks.value, back, front }
    parts.value = undefined
    around.onLook()
  }

  /** What was wanted didn't come: the marks go back to what is still on screen. */
  const markWorn = () => void (marks.value = worn.value?.marks)

  /** The look on screen, or why there is none to go on with. */
  function look(): { ok: true; look: CoverLook } | { ok: false; text: string; durationMs?: number } {
    if (scheme.value && schemeLayers(scheme.value).length === 0)
      return { ok: false, text: NO_PICTURE, durationMs: product.missingMs }
    const category = marks.value && categories.value[marks.value.category]
    if (!isWorn.value || !shape.value || !stock.value || !category || !plan.value || !scheme.value)
      return { ok: false, text: NO_SCHEME, durationMs: 2000 }
    return {
      ok: true,
      look: {
        shape: shape.value,
        stock: stock.value,
        categories: categories.value,
        category,
        plan: plan.value,
        scheme: scheme.value,
        parts: parts.value,
      },
    }
  }

  /** `tapped`: a scheme that was tapped just before is the one to go on with. */
  async function dress(task: Task, tapped: number) {
    if (tapped >= 0) await showScheme(task, tapped)
    if (!task.isCurrent()) return
    const current = look()
    if (!current.ok) return stop(task, current.text, current.durationMs)
    const { shape, scheme } = current.look
    const dressed = partsOf(product, shape, scheme.colorGroup ?? [])
    if (dressed.length === 0) return stop(task, '该方案暂不支持DIY', product.missingMs)
    task.busy('0.01%')
    await loadAll(
      dressed.flatMap(({ layer, back }) => (back ? [back.layer, layer] : [layer])),
      (ended, all) => {
        if (ended < all) task.busy(`${((ended / (all - 1)) * 100).toFixed(2)}%`)
      },
    )
    if (!task.isCurrent()) return
    parts.value = dressed.map((entry) => shallowReactive(entry))
    isColourNamed.value = false
    await openPart(task, 0)
  }

  async function openPart(task: Task, index: number) {
    partIndex.value = index
    const opened = part.value
    if (!opened || opened.colours.length > 0) return
    task.busy('加载中')
    const reply = await server.colours(shape.value!, plan.value!, opened, task)
    if (!task.isCurrent()) return
    if (!reply.ok) return stop(task, wordOf(reply))
    const colours = reply.data.data ?? []
    if (colours.length === 0) return stop(task, product.texts.noParts)
    opened.colours = colours
    opened.colour = colours.findIndex(({ id }) => id === opened.choice.attr_id5)
  }

  async function paint(task: Task, index: number) {
    const painted = part.value
    const colour = painted?.colours[index]
    if (!colour) return
    task.busy('加载中')
    const addresses = layersIn(product, shape.value!, plan.value!, painted, colour)
    const found = await Promise.all(addresses.map((address) => probe(address, task.signal)))
    await loadAll(addresses.filter((_, row) => found[row]))
    if (!task.isCurrent()) return
    const [front, back] = addresses.map((address, row) => (found[row] ? address : NO_LAYER))
    painted.layer = front!
    if (painted.back && back) painted.back = { ...painted.back, layer: back }
    painted.colour = index
    painted.picked = colour
    isColourNamed.value = !found.includes(false)
    around.onLook()
    if (!isColourNamed.value) stop(task, '该颜色暂无效果图', product.missingMs)
  }

  const layers = computed((): StillLayer[] => {
    if (!car.value) return []
    const { picture, seats } = car.value
    /** In the back row's view the front row would stand before the lens. */
    const hidden = isBackView.value
    const cover = (src: string): StillLayer[] => (src === NO_LAYER ? [] : [{ src, fit: 'height' }])
    const back = parts.value?.flatMap((part) => part.back?.layer ?? []) ?? worn.value?.back ?? []
    const front = parts.value?.map(({ layer }) => layer) ?? worn.value?.front ?? []
    return [
      { src: picture },
      ...back.flatMap(cover),
      ...(seats ? [{ src: seats, hidden }] : []),
      ...front.flatMap(cover).map((layer) => ({ ...layer, hidden })),
    ]
  })

  return reactive({
    product,
    taps,
    isUnanswered,
    shapes,
    shapeIndex,
    shape,
    stock,
    stockIndex,
    categories,
    categoryIndex,
    plans,
    marks,
    plan,
    scheme,
    isWorn,
    hasParts,
    sketchOf,
    parts,
    partIndex,
    part,
    isColourNamed,
    isBackView,
    layers,
    look,

    start: () => carLine.run(loadShapes),
    setShape(index: number) {
      shapeIndex.value = index
      undress()
      if (product.shapeTap === 'fetch') return carLine.run(loadShapes)
      const title = shape.value?.interior[0]?.title
      if (title) ui.toast(title, 3000)
      return carLine.run((task) => showStock(task, 0))
    },
    setStock: (index: number) =>
      taps.tap('stock', index, () => void carLine.run((task) => showStock(task, index))),

    /** Entering the plans; they are asked for until the shape has some. */
    async openPlans() {
      // The car's own picture may have failed to come.
      if (shape.value && !stock.value) void carLine.run((task) => showStock(task, 0))
      if (shape.value && categories.value.length === 0) await lookLine.run(loadCategories)
    },
    setCategory(index: number) {
      taps.cancel()
      return lookLine.run((task) => openCategory(task, index))
    },
    setPlan(index: number) {
      taps.cancel()
      return lookLine.run((task) => openPlan(task, index))
    },
    setScheme: (index: number) =>
      taps.tap('scheme', index, () => void lookLine.run((task) => showScheme(task, index))),

    /** Entering the parts: true when there are some to dress. */
    async openParts() {
      const tapped = taps.marked('scheme', -1)
      taps.cancel()
      if (tapped >= 0 || !parts.value) await lookLine.run((task) => dress(task, tapped))
      return !!parts.value
    },
    setPart(index: number) {
      taps.cancel()
      return lookLine.run((task) => openPart(task, index))
    },
    setColour: (index: number) =>
      taps.tap('colour', index, () => void lookLine.run((task) => paint(task, index))),

    /** The page goes: whatever still loads is dropped. */
    end() {
      taps.cancel()
      carLine.end()
      lookLine.end()
    },
  })
}
export type CoverEditor = ReturnType<typeof useCoverEditor>

const areThere = (paths: (string | false)[]): paths is string[] => !paths.includes(false)
