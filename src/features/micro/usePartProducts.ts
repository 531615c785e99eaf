import { computed, reactive, ref, shallowReactive, shallowRef } from 'vue'
import {
  loadingIndexIn,
  pathTo,
  selectedItem,
  resolveCascade,
  type Level,
  selectByName,
  type Path,
  appliedIndexIn,
  type Cascade,
} from '@/editor/cascade'
import { useTaps } from '@/editor/taps'
import { type Task, createTaskRunner } from '@/editor/taskRunner'
import type { Layer } from '@/engine/panorama/types'
import type { PartChoice, PartGroup } from '@/features/share/content'
import { cdnAddress } from '@/net/address'
import { isUnanswered } from '@/net/apiResult'
import { folders } from '@/net/folders'
import type { MicroContext } from './editorContext'
import type { BusyAccessory, BusyAttr, BusyLabel, BusyPlanPart, BusyProduct, BusyProductColor } from './types'
import type { MicroLook, MicroPlans } from './useMicroPlans'

/** Labels of one group. Staff choose one label in each group to filter the products. */
export interface LabelLevel {
  title: string
  list: BusyLabel[]
  index: number
}
interface ProductLevels {
  product: BusyProduct
  color: BusyProductColor
}
interface AccessoryLevels {
  accessory: BusyAccessory
  material: BusyAttr
  hue: BusyAttr
}

/** A part of the car with its available products and the applied one. */
interface PartWithProduct extends BusyPlanPart {
  labels: LabelLevel[]
  path: Path<ProductLevels>
  applied: Path<ProductLevels>
  /** Material and color of each accessory of the applied product. The product's own until staff choose others. */
  accessoryColors: { accessory: BusyAccessory; material: string; hue: string; diyChoice?: PartChoice }[]
  /** Whether the accessories are shown as separate layers. */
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

/** The products menu: staff put single products on parts of the car, and color the products' accessories. */
export function usePartProducts(
  { productId, ask, ui, engine, accessories }: MicroContext,
  plans: MicroPlans,
) {
  const taskRunner = createTaskRunner(ui)
  const taps = useTaps<'part' | keyof ProductLevels | keyof AccessoryLevels>()
  const parts = shallowRef<BusyPlanPart[]>()
  /** What staff choose in the panel now. */
  const step = ref<'parts' | 'products' | 'accessories'>('parts')
  const part = shallowRef<PartWithProduct>()
  /** The parts that staff have opened, with their products. */
  const opened = new Map<BusyPlanPart, PartWithProduct>()
  const accessoriesOf = new Map<BusyProduct, BusyAccessory[]>()
  const materialsTitle = ref('')
  /** The plan and color that the products are put on. */
  let look: MicroLook

  /** The car without products as the base, and the products of the plan's color as layers. */
  function planLayers(): { base: string; layers: Layer[] } {
    const products = [...(look.colorDetail.productColors ?? [])]
    products.sort((a, b) => a.product.part.view_sort - b.product.part.view_sort)
    return {
      base: cdnAddress(`${folders.microCar(productId)}cube_`),
      layers: products.map(({ id, product }) => ({
        key: product.part.title,
        ...faces(folders.microProduct(look.detail.id, id)),
      })),
    }
  }

  /** Loads the label groups of a part. Each request contains the id of the previous group. */
  async function loadLabels(task: Task, params: { plan_id: number; part_id: number }) {
    const levels: LabelLevel[] = []
    for (;;) {
      const parent_group_id = levels.at(-1)?.list[0]!.group_id
      const answer = await ask('getLabelsByPlanIdAndPartId', { ...params, parent_group_id }, task)
      // Some servers refuse the request if there is no further group.
      if (!answer.ok && !isUnanswered(answer)) return levels
      const found = task.dataOrStop(answer)
      if (!found) return undefined
      const list = found.labels ?? []
      // Stop if the server returns a known group again. Otherwise this loop would never end.
      const isNew = levels.every((level) => level.list[0]!.group_id !== list[0]?.group_id)
      if (!list.length || !isNew) return levels
      levels.push({ title: found.group?.title ?? '', list, index: 0 })
    }
  }

  async function openPart(task: Task, planPart: BusyPlanPart) {
    task.showLoading('加载中')
    const params = { plan_id: look.detail.id, part_id: planPart.id }
    const [answer, labels] = await Promise.all([
      ask('getProductsByPlanIdAndPartId', params, task),
      loadLabels(task, params),
    ])
    const found = task.dataOrStop(answer)
    if (!found || !labels) return undefined
    return shallowReactive<PartWithProduct>({
      ...planPart,
      labels,
      path: { product: { items: found.list ?? [], index: -1 } },
      applied: {},
      accessoryColors: [],
      hasAccessoryLayers: false,
      accessories: {},
    })
  }

  const productCascade = (target: PartWithProduct): Cascade<ProductLevels> => ({
    loadOptions: {
      async color(task, above) {
        task.showLoading('加载中')
        const product = selectedItem(above.product)!
        const params = {
          plan_id: look.detail.id,
          product_id: product.id,
          view_id: look.detail.views?.[0]?.id,
        }
        const [details, colors] = await Promise.all([
          ask('getProductDetail', params, task),
          ask('getProductColors', params, task),
        ])
        const [found, offered] = [task.dataOrStop(details), task.dataOrStop(colors)]
        if (!found || !offered) return
        accessoriesOf.set(product, found.product?.accessorys ?? [])
        return { items: offered.colors ?? [], index: offered.colors?.length ? 0 : -1 }
      },
    },
    async prepare(task, at) {
      task.showLoading('加载中')
      const color = selectedItem(at.color)!
      const layer = { key: target.title, ...faces(folders.microProduct(look.detail.id, color.id)) }
      if (!(await engine.swapLayers([layer], task.signal))) return task.stop('')
      // Apply it even if something else was tapped meanwhile, because it is on screen now.
      if (target.hasAccessoryLayers) accessories.remove(target.title)
      const items = accessoriesOf.get(selectedItem(at.product)!)!
      Object.assign(target, {
        path: at,
        applied: at,
        accessoryColors: defaultAccessoryColors(color),
        hasAccessoryLayers: false,
        accessories: { accessory: { items, index: -1 } },
      })
      return () => {}
    },
    openLists: (at) => void (target.path = at),
  })

  const accessoryCascade = (target: PartWithProduct): Cascade<AccessoryLevels> => {
    const product = selectedItem(target.applied.product)!
    /** Loads an accessory's materials, or the colors of one material. */
    async function loadAttrs(task: Task, accessory: BusyAccessory, parent_attr_group_id?: number) {
      task.showLoading('加载中')
      const params = { product_id: product.id, accessory_id: accessory.id, parent_attr_group_id }
      return task.dataOrStop(await ask('getProductAccessoryAttr', params, task))
    }
    const layerOf = ({ accessory, material, hue }: PartWithProduct['accessoryColors'][number]): Layer => {
      const name = [accessory.named, material, hue].map(encodeURIComponent).join('-')
      return { key: accessory.title, ...faces(folders.microAccessory(look.plan.year_id, product.id, name)) }
    }
    return {
      loadOptions: {
        async material(task, above) {
          const found = await loadAttrs(task, selectedItem(above.accessory)!)
          if (!found) return
          materialsTitle.value = found.attrGroup?.title ?? ''
          return { items: found.attrs ?? [], index: -1 }
        },
        async hue(task, above) {
          const found = await loadAttrs(
            task,
            selectedItem(above.accessory)!,
            selectedItem(above.material)!.group_id,
          )
          return found && { items: found.attrs ?? [], index: -1 }
        },
      },
      async prepare(task, at) {
        task.showLoading('加载中')
        const accessory = selectedItem(at.accessory)!
        const [material, hue] = [selectedItem(at.material)!, selectedItem(at.hue)!]
        const diyChoice = {
          attr_title3: accessory.title,
          attr_title4: material.title,
          attr_title5: hue.title,
        }
        const accessoryColor = { accessory, material: material.named, hue: hue.named, diyChoice }
        const isSame = (entry: PartWithProduct['accessoryColors'][number]) =>
          entry.accessory.id === accessory.id
        const hasColor = target.accessoryColors.some(isSame)
        const accessoryColors = hasColor
          ? target.accessoryColors.map((entry) => (isSame(entry) ? accessoryColor : entry))
          : [...target.accessoryColors, accessoryColor]
        const { title, hasAccessoryLayers } = target
        const missing = hasAccessoryLayers ? [accessoryColor] : accessoryColors
        const result = await (hasAccessoryLayers && hasColor
          ? accessories.swap(title, layerOf(accessoryColor), task.signal)
          : accessories.add(title, missing.map(layerOf), task.signal))
        if (result !== 'shown') return task.stop('')
        Object.assign(target, { accessoryColors, hasAccessoryLayers: true, accessories: at })
        return () => {}
      },
      openLists: (at) => void (target.accessories = at),
    }
  }

  /** The open list of a level, with the index of the accessory's current material or color. */
  function appliedAt(level: keyof AccessoryLevels): Level<unknown> | undefined {
    const open = part.value?.accessories
    // Choosing an accessory only opens its materials, so the list's own index is valid.
    if (level === 'accessory') return open?.accessory
    const accessoryColor = part.value?.accessoryColors.find(
      ({ accessory }) => accessory.id === selectedItem(open?.accessory)?.id,
    )
    const material = open?.material && selectByName(open.material, accessoryColor?.material)
    if (level === 'material') return material
    return open?.hue && material!.index === open.material!.index
      ? selectByName(open.hue, accessoryColor?.hue)
      : undefined
  }
  const listOf = (level: keyof ProductLevels | keyof AccessoryLevels) =>
    level === 'product' || level === 'color'
      ? { open: part.value?.path[level], applied: part.value?.applied[level] }
      : { open: part.value?.accessories[level], applied: appliedAt(level) }

  return reactive({
    parts,
    step,
    part,
    materialsTitle,
    /** The products that have all chosen labels, each with its index in the unfiltered list. */
    products: computed(() => {
      const { path, labels } = part.value ?? { labels: [] }
      return (path?.product?.items ?? [])
        .map((entry, index) => ({ ...entry, index }))
        .filter((entry) =>
          labels.every(({ list, index }) => entry.labels?.some(({ id }) => id === list[index]?.id)),
        )
    }),
    markOf(level: keyof ProductLevels | keyof AccessoryLevels) {
      const { open, applied } = listOf(level)
      return appliedIndexIn<unknown>(open, applied)
    },
    loadingAt(level: keyof ProductLevels | keyof AccessoryLevels) {
      const { open, applied } = listOf(level)
      return loadingIndexIn<unknown>(open, applied, taps.pendingIndex(level))
    },
    loadingPart: computed(() => taps.pendingIndex('part')),
    /** Waits for the running task. Returns false if it failed; an error message has been shown then. */
    settled: taskRunner.settled,

    /** The applied products for the share's list, each with its color and the accessories that staff changed. */
    shareList: (): PartGroup[] =>
      (parts.value ?? []).flatMap((planPart) => {
        const target = opened.get(planPart)
        const [product, color] = [selectedItem(target?.applied.product), selectedItem(target?.applied.color)]
        if (!target || !product || !color) return []
        const diyChoice = target.accessoryColors
          .map((accessoryColor) => accessoryColor.diyChoice)
          .filter((choice) => !!choice)
        const hasOwnColor = diyChoice.length === 0 || diyChoice.length < target.accessoryColors.length
        const productEntry = {
          attr_title3: product.title,
          attr_title5: hasOwnColor ? color.title : undefined,
        }
        return { ...planPart, named: String(planPart.id), show: true, child: [productEntry, ...diyChoice] }
      }),

    /** Loads the parts and shows the products. Returns false if that failed; an error message has been shown then. */
    async enter(): Promise<boolean> {
      if (parts.value) return true
      if (!(await plans.settled())) return false
      await taskRunner.run(async (task) => {
        if (!plans.look) return task.stop('该方案暂无数据')
        look = plans.look
        task.progress('正在切换产品搭配数据 ')
        const found = task.dataOrStop(await ask('getPartsByPlanId', { plan_id: look.detail.id }, task))
        if (!found) return
        const isShown = await engine.showLayers(planLayers(), { progress: '正在切换色区搭配数据' })
        if (!isShown) return task.stop('')
        plans.shown = 'layers'
        parts.value = found.list ?? []
      })
      return !!parts.value
    },
    leave() {
      taskRunner.cancel()
      opened.clear()
      parts.value = part.value = undefined
      step.value = 'parts'
    },

    setPart: (to: number) =>
      taps.run('part', to, () =>
        taskRunner.run(async (task) => {
          const planPart = parts.value![to]!
          const open = opened.get(planPart) ?? (await openPart(task, planPart))
          return (
            open &&
            (() => {
              opened.set(planPart, open)
              part.value = open
              step.value = 'products'
            })
          )
        }),
      ),
    /** Filters the products. The colors are hidden until staff choose a product again. */
    setLabel(level: number, to: number) {
      const target = part.value!
      taskRunner.cancel()
      target.labels = target.labels.map((entry, at) => (at === level ? { ...entry, index: to } : entry))
      const { items } = target.path.product!
      target.path = { product: { items, index: appliedIndexIn(target.path.product, target.applied.product) } }
    },
    set(level: keyof ProductLevels, to: number) {
      const target = part.value!
      return taps.run(level, to, () =>
        taskRunner.runCancellable((task) =>
          resolveCascade(task, productCascade(target), pathTo(target.path, level, to)),
        ),
      )
    },
    setAccessory(level: keyof AccessoryLevels, to: number) {
      const target = part.value!
      return taps.run(level, to, () =>
        taskRunner.runCancellable((task) =>
          resolveCascade(task, accessoryCascade(target), pathTo(target.accessories, level, to)),
        ),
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
