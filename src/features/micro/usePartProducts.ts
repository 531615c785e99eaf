import { computed, reactive, ref, shallowReactive, shallowRef } from 'vue'
import {
  loadingIn,
  chooseIn,
  chosenOf,
  resolveCascade,
  type Level,
  named,
  type Path,
  indexIn,
  type Cascade,
} from '@/editor/cascade'
import { useTaps } from '@/editor/taps'
import { type Task, createTaskRunner } from '@/editor/taskRunner'
import type { Layer } from '@/engine/panorama/types'
import type { PartChoice, PartGroup } from '@/features/share/content'
import { cdnAddress } from '@/net/address'
import { folders } from '@/net/folders'
import type { MicroContext } from './editorContext'
import type { BusyAccessory, BusyAttr, BusyLabel, BusyPlanPart, BusyProduct, BusyProductColor } from './types'
import type { MicroLook, MicroPlans } from './useMicroPlans'

/** Labels of one kind; each narrows the products further. */
export interface LabelLevel {
  title: string
  list: BusyLabel[]
  index: number
}
interface MatchLevels {
  product: BusyProduct
  color: BusyProductColor
}
interface AccessoryLevels {
  accessory: BusyAccessory
  material: BusyAttr
  hue: BusyAttr
}

/** A part of the car, with the products on offer for it and the one that lies on it. */
interface PartWithProduct extends BusyPlanPart {
  labels: LabelLevel[]
  path: Path<MatchLevels>
  applied: Path<MatchLevels>
  /** What covers each accessory of the product: its own coverings, until staff choose others. */
  accessoryColors: { accessory: BusyAccessory; material: string; hue: string; byHand?: PartChoice }[]
  /** The accessories have layers of their own. */
  hasAccessoryLayers: boolean
  accessories: Path<AccessoryLevels>
}

const faces = (folder: string) => ({ prefix: cdnAddress(`${folder}cube`), type: 'png' as const })

const defaultAccessoryColors = ({ attrs }: BusyProductColor): PartWithProduct['accessoryColors'] =>
  (attrs ?? [])
    .filter(({ attr }) => Number(attr.group_id) === 1)
    .map(({ accessory, attr }) => {
      const hue = attrs!.findLast((other) => other.accessory.id === accessory.id)!
      return { accessory, material: attr.named, hue: hue.attr.named }
    })

/** Lays single products on the parts of a plan's colour, and dresses them accessory by accessory. */
export function usePartProducts(
  { productId, ask, ui, engine, accessories }: MicroContext,
  plans: MicroPlans,
) {
  const taskRunner = createTaskRunner(ui)
  const taps = useTaps<'part' | keyof MatchLevels | keyof AccessoryLevels>()
  const parts = shallowRef<BusyPlanPart[]>()
  /** What the panel asks for next. */
  const step = ref<'parts' | 'products' | 'accessories'>('parts')
  const part = shallowRef<PartWithProduct>()
  /** Parts that were opened keep what lies on them. */
  const opened = new Map<BusyPlanPart, PartWithProduct>()
  const accessoriesOf = new Map<BusyProduct, BusyAccessory[]>()
  const materialsTitle = ref('')
  /** The look on which all products are laid. */
  let look: MicroLook

  /** The car without any product, and what the colour on screen puts on its parts. */
  function scene(): { base: string; layers: Layer[] } {
    const products = [...look.colorDetail.productColors]
    products.sort((a, b) => a.product.part.view_sort - b.product.part.view_sort)
    return {
      base: cdnAddress(`${folders.microCar(productId)}cube_`),
      layers: products.map(({ id, product }) => ({
        key: product.part.title,
        ...faces(folders.microProduct(look.detail.id, id)),
      })),
    }
  }

  /** A part's label groups: each is asked for with the one above it. */
  async function takeLabels(task: Task, question: { plan_id: number; part_id: number }) {
    const levels: LabelLevel[] = []
    for (;;) {
      const parent_group_id = levels.at(-1)?.list[0]!.group_id
      const answer = await ask('getLabelsByPlanIdAndPartId', { ...question, parent_group_id }, task)
      const found = task.dataOrStop(answer)
      if (!found) return undefined
      const list = found.labels ?? []
      // A server that answers with the same group for ever would keep the page waiting.
      const isNew = levels.every((level) => level.list[0]!.group_id !== list[0]?.group_id)
      if (!list.length || !isNew) return levels
      levels.push({ title: found.group?.title ?? '', list, index: 0 })
    }
  }

  async function openPart(task: Task, of: BusyPlanPart) {
    task.showLoading('加载中')
    const question = { plan_id: look.detail.id, part_id: of.id }
    const [answer, labels] = await Promise.all([
      ask('getProductsByPlanIdAndPartId', question, task),
      takeLabels(task, question),
    ])
    const found = task.dataOrStop(answer)
    if (!found || !labels) return undefined
    return shallowReactive<PartWithProduct>({
      ...of,
      labels,
      path: { product: { items: found.list ?? [], index: -1 } },
      applied: {},
      accessoryColors: [],
      hasAccessoryLayers: false,
      accessories: {},
    })
  }

  const productCascade = (on: PartWithProduct): Cascade<MatchLevels> => ({
    loadOptions: {
      async color(task, above) {
        task.showLoading('加载中')
        const product = chosenOf(above.product)!
        const question = {
          plan_id: look.detail.id,
          product_id: product.id,
          view_id: look.detail.views[0]?.id,
        }
        const [details, colors] = await Promise.all([
          ask('getProductDetail', question, task),
          ask('getProductColors', question, task),
        ])
        const [found, offered] = [task.dataOrStop(details), task.dataOrStop(colors)]
        if (!found || !offered) return
        accessoriesOf.set(product, found.product?.accessorys ?? [])
        return { items: offered.colors ?? [], index: offered.colors?.length ? 0 : -1 }
      },
    },
    async prepare(task, at) {
      const color = chosenOf(at.color)!
      const folder = folders.microProduct(look.detail.id, color.id)
      if (!(await engine.swapLayers([{ key: on.title, ...faces(folder) }]))) return task.stop('')
      // It is on screen now, whatever was tapped meanwhile.
      if (on.hasAccessoryLayers) accessories.remove(on.title)
      const items = accessoriesOf.get(chosenOf(at.product)!)!
      Object.assign(on, {
        path: at,
        applied: at,
        accessoryColors: defaultAccessoryColors(color),
        hasAccessoryLayers: false,
        accessories: { accessory: { items, index: -1 } },
      })
      return () => {}
    },
    openLists: (at) => void (on.path = at),
  })

  const accessoryWay = (on: PartWithProduct): Cascade<AccessoryLevels> => {
    const product = chosenOf(on.applied.product)!
    /** Staff choose both by themselves. */
    async function offered(task: Task, accessory: BusyAccessory, parent_attr_group_id?: number) {
      task.showLoading('加载中')
      const question = { product_id: product.id, accessory_id: accessory.id, parent_attr_group_id }
      return task.dataOrStop(await ask('getProductAccessoryAttr', question, task))
    }
    const layerOf = ({ accessory, material, hue }: PartWithProduct['accessoryColors'][number]): Layer => {
      const name = [accessory.named, material, hue].map(encodeURIComponent).join('-')
      return { key: accessory.title, ...faces(folders.microAccessory(look.plan.year_id, product.id, name)) }
    }
    return {
      loadOptions: {
        async material(task, above) {
          const found = await offered(task, chosenOf(above.accessory)!)
          if (!found) return
          materialsTitle.value = found.attrGroup?.title ?? ''
          return { items: found.attrs ?? [], index: -1 }
        },
        async hue(task, above) {
          const found = await offered(task, chosenOf(above.accessory)!, chosenOf(above.material)!.group_id)
          return found && { items: found.attrs ?? [], index: -1 }
        },
      },
      async prepare(task, at) {
        task.showLoading('加载中')
        const accessory = chosenOf(at.accessory)!
        const [material, hue] = [chosenOf(at.material)!, chosenOf(at.hue)!]
        const byHand = {
          attr_title3: accessory.title,
          attr_title4: material.title,
          attr_title5: hue.title,
        }
        const cover = { accessory, material: material.named, hue: hue.named, byHand }
        const isSame = (covered: PartWithProduct['accessoryColors'][number]) =>
          covered.accessory.id === accessory.id
        const isCovered = on.accessoryColors.some(isSame)
        const accessoryColors = isCovered
          ? on.accessoryColors.map((covered) => (isSame(covered) ? cover : covered))
          : [...on.accessoryColors, cover]
        let outcome
        if (on.hasAccessoryLayers && isCovered) outcome = await accessories.swap(on.title, layerOf(cover))
        else {
          // Some may lie there already, of a tap before this one.
          accessories.remove(on.title)
          outcome = await accessories.add(on.title, accessoryColors.map(layerOf))
        }
        if (outcome !== 'shown') return task.stop('')
        Object.assign(on, { accessoryColors, hasAccessoryLayers: true, accessories: at })
        return () => {}
      },
      openLists: (at) => void (on.accessories = at),
    }
  }

  /** What lies on the part, in the lists that are open. */
  function appliedAt(level: keyof AccessoryLevels): Level<unknown> | undefined {
    const open = part.value?.accessories
    // Opening one changes nothing.
    if (level === 'accessory') return open?.accessory
    const cover = part.value?.accessoryColors.find(
      ({ accessory }) => accessory.id === chosenOf(open?.accessory)?.id,
    )
    const material = open?.material && named(open.material, cover?.material)
    if (level === 'material') return material
    return open?.hue && material!.index === open.material!.index ? named(open.hue, cover?.hue) : undefined
  }
  const listOf = (level: keyof MatchLevels | keyof AccessoryLevels) =>
    level === 'product' || level === 'color'
      ? { open: part.value?.path[level], applied: part.value?.applied[level] }
      : { open: part.value?.accessories[level], applied: appliedAt(level) }

  return reactive({
    parts,
    step,
    part,
    materialsTitle,
    /** Those that carry every chosen label, each with its place in the whole list. */
    products: computed(() => {
      const { path, labels } = part.value ?? { labels: [] }
      return (path?.product?.items ?? [])
        .map((entry, index) => ({ ...entry, index }))
        .filter((entry) =>
          labels.every(({ list, index }) => entry.labels?.some(({ id }) => id === list[index]?.id)),
        )
    }),
    markOf(level: keyof MatchLevels | keyof AccessoryLevels) {
      const { open, applied } = listOf(level)
      return indexIn<unknown>(open, applied)
    },
    loadingAt(level: keyof MatchLevels | keyof AccessoryLevels) {
      const { open, applied } = listOf(level)
      return loadingIn<unknown>(open, applied, taps.pendingIndex(level))
    },
    loadingPart: computed(() => taps.pendingIndex('part')),
    /** Waits for what was tapped. False when it came to nothing, which staff have been told. */
    settled: taskRunner.settled,

    /** The products on the car's parts, each with its colour and what was covered otherwise by hand. */
    listed: (): PartGroup[] =>
      (parts.value ?? []).flatMap((of) => {
        const on = opened.get(of)
        const [product, color] = [chosenOf(on?.applied.product), chosenOf(on?.applied.color)]
        if (!on || !product || !color) return []
        const byHand = on.accessoryColors.map((cover) => cover.byHand).filter((choice) => !!choice)
        const hasOwnColor = byHand.length === 0 || byHand.length < on.accessoryColors.length
        const whole = { attr_title3: product.title, attr_title5: hasOwnColor ? color.title : undefined }
        return { ...of, named: String(of.id), show: true, child: [whole, ...byHand] }
      }),

    /** False when there is nothing to match: staff have been told why, and the next tap asks again. */
    async enter(): Promise<boolean> {
      if (parts.value) return true
      if (!(await plans.settled())) return false
      await taskRunner.run(async (task) => {
        if (!plans.look) return task.stop('该方案暂无数据')
        look = plans.look
        task.progress('正在切换产品搭配数据 ')
        const found = task.dataOrStop(await ask('getPartsByPlanId', { plan_id: look.detail.id }, task))
        if (!found) return
        const isShown = await engine.showLayers(scene(), { progress: '正在切换色区搭配数据' })
        if (!isShown) return task.stop('')
        plans.shown = 'layers'
        parts.value = found.list ?? []
      })
      return !!parts.value
    },
    leave() {
      taskRunner.end()
      opened.clear()
      parts.value = part.value = undefined
      step.value = 'parts'
    },

    setPart: (to: number) =>
      taps.run('part', to, () =>
        taskRunner.run(async (task) => {
          const of = parts.value![to]!
          const open = opened.get(of) ?? (await openPart(task, of))
          return (
            open &&
            (() => {
              opened.set(of, open)
              part.value = open
              step.value = 'products'
            })
          )
        }),
      ),
    /** Colours are offered again once a product was tapped. */
    setLabel(level: number, to: number) {
      const on = part.value!
      taskRunner.end()
      on.labels = on.labels.map((entry, at) => (at === level ? { ...entry, index: to } : entry))
      const { items } = on.path.product!
      on.path = { product: { items, index: indexIn(on.path.product, on.applied.product) } }
    },
    set(level: keyof MatchLevels, to: number) {
      const on = part.value!
      return taps.run(level, to, () =>
        taskRunner.run((task) => resolveCascade(task, productCascade(on), chooseIn(on.path, level, to))),
      )
    },
    setAccessory(level: keyof AccessoryLevels, to: number) {
      const on = part.value!
      return taps.run(level, to, () =>
        taskRunner.run((task) => resolveCascade(task, accessoryWay(on), chooseIn(on.accessories, level, to))),
      )
    },

    back() {
      step.value = step.value === 'accessories' ? 'products' : 'parts'
    },
    openAccessories() {
      step.value = 'accessories'
    },
  })
}
export type PartProducts = ReturnType<typeof usePartProducts>
