/*
 * Lets staff pick a part of the car, then a product and its color, or cover that product accessory
 * by accessory, and puts the matching pictures on the engine. What the panel shows sits in one
 * reactive object; a choice loads the lists of the next step and clears those that depended on the
 * former one. The requests run as tasks on one shared line. Entering has to come first, since it
 * needs the current plan's detail and loads the parts; leaving resets the state.
 */
import { computed, reactive } from 'vue'
import { type Task, taskLine } from '@/editor/taskLine'
import type { Layer } from '@/engine/panorama/types'
import { cdnAddress } from '@/net/address'
import type { MicroDesk } from './desk'
import type { BusyAccessory, BusyAttr, BusyLabel, BusyPlanPart, BusyProduct, BusyProductColor } from './types'
import type { MicroPlans } from './useMicroPlans'

/** Labels of one kind; each narrows the products further. */
export interface LabelLevel {
  title: string
  list: BusyLabel[]
  index: number
}

const layersRoot = cdnAddress('uploads/images/')
const faces = (folder: string) => ({ prefix: `${layersRoot}${folder}/cube`, type: 'png' as const })

/** Lays single products on the parts of a plan's colour, and dresses them accessory by accessory. */
export function useMatching({ productId, ask, ui, engine, accessories }: MicroDesk, plans: MicroPlans) {
  const line = taskLine(ui)
  const nothing = () => ({
    isOpen: false,
    /** What the panel asks for next. */
    step: 'parts' as 'parts' | 'products' | 'accessories',
    parts: [] as BusyPlanPart[],
    partIndex: -1,
    levels: [] as LabelLevel[],
    products: [] as BusyProduct[],
    productIndex: -1,
    colors: [] as BusyProductColor[],
    colorIndex: -1,
    accessories: [] as BusyAccessory[],
    accessoryIndex: -1,
    materialsTitle: '',
    materials: [] as BusyAttr[],
    materialIndex: -1,
    hues: [] as BusyAttr[],
    hueIndex: -1,
  })
  const view = reactive(nothing())
  /** Parts that are dressed accessory by accessory. */
  const dressed = new Set<string>()

  const part = computed(() => view.parts[view.partIndex])
  const product = computed(() => view.products[view.productIndex])
  // With labels 110 and 120 selected on two levels, a product needs both. With no levels all
  // products are offered, and one without labels fails at the first level.
  const isOffered = ({ labels }: BusyProduct) =>
    view.levels.every(({ list, index }) => labels?.some(({ id }) => id === list[index]?.id))

  // These empty arrays are shared by all resets, so lists in the view have to be replaced, not
  // pushed into.
  const noMaterials = { materials: [], materialIndex: -1, hues: [], hueIndex: -1 }
  const noColors = { colors: [], colorIndex: -1, accessories: [], accessoryIndex: -1, ...noMaterials }

  /** The car without any product, and what the colour on screen puts on its parts. */
  function scene(): { base: string; layers: Layer[] } {
    // Sorting works in place, so a copy keeps the plan's own list in its order.
    const products = [...(plans.view.colorDetail?.productColors ?? [])]
    products.sort((a, b) => a.product.part.view_sort - b.product.part.view_sort)
    return {
      base: `${layersRoot}busyCar/${productId}/0/cube_`,
      layers: products.map(({ id, product }) => ({
        key: product.part.title,
        ...faces(`busyPlanProduct/${plans.view.detail!.id}_${id}/0`),
      })),
    }
  }

  /** A part's label groups: each is asked for with the one above it. */
  async function takeLevels(task: Task, question: { plan_id: number; part_id: number }) {
    // If the groups are 11 and 12, the questions carry no parent, then 11, then 12; an empty third
    // answer ends the loop with two levels, each with its first label selected. A result of
    // undefined means that an answer could not be taken, an empty array that the part has no
    // labels.
    const levels: LabelLevel[] = []
    for (;;) {
      const parent_group_id = levels.at(-1)?.list[0]!.group_id
      const answer = await ask('getLabelsByPlanIdAndPartId', { ...question, parent_group_id }, task)
      const found = task.take(answer)
      if (!found) return undefined
      const list = found.labels ?? []
      // A server that answers with the same group for ever would keep the page waiting.
      const isNew = levels.every((level) => level.list[0]!.group_id !== list[0]?.group_id)
      if (!list.length || !isNew) return levels
      levels.push({ title: found.group?.title ?? '', list, index: 0 })
    }
  }

  // Puts one color of the selected product on the selected part. An index without a color, as with
  // an empty list, changes nothing, and the mark moves only once the engine has swapped the
  // picture.
  async function lay(task: Task, index: number) {
    const [on, color] = [part.value, view.colors[index]]
    if (!on || !color) return
    const folder = `busyPlanProduct/${plans.view.detail!.id}_${color.id}/0`
    if (!(await engine.swapLayers([{ key: on.title, ...faces(folder) }]))) return
    view.colorIndex = index
    // delete returns true just for a part that was dressed. Its accessory layers go after the
    // whole picture is in place.
    if (dressed.delete(on.title)) accessories.remove(on.title)
  }

  const accessoryFaces = (accessory: string, material: string, color: string) => {
    // The names are encoded one by one, so a slash in a name can't add a folder: a1, carpet and
    // suede give a1-carpet-suede.
    const name = [accessory, material, color].map(encodeURIComponent).join('-')
    return faces(`busyDiy/${plans.plan?.year_id}/0/${product.value!.id}/${name}`)
  }

  /** The product's own covering of each accessory. */
  function ownAccessories(): Layer[] {
    const attrs = view.colors[view.colorIndex]?.attrs ?? []
    return attrs
      .filter(({ attr }) => Number(attr.group_id) === 1)
      .map(({ accessory, attr }) => {
        // The color is expected last among an accessory's entries: 'hide' in group 1 and then 'c1'
        // in group 2 give a1-hide-c1. An accessory with just a material finds that entry itself,
        // so the name repeats it.
        const color = attrs.findLast((other) => other.accessory.id === accessory.id)!
        return { key: accessory.title, ...accessoryFaces(accessory.named, attr.named, color.attr.named) }
      })
  }

  // The offered products keep their index from the full list, because setProduct looks it up there
  // and not in the filtered one.
  return reactive({
    view,
    part,
    products: computed(() => view.products.map((entry, index) => ({ ...entry, index })).filter(isOffered)),
    end: line.end,

    /** False when there is nothing to match: staff have been told why, and the next tap asks again. */
    async enter(): Promise<boolean> {
      if (view.isOpen) return true
      await line.run(async (task) => {
        const { detail } = plans.view
        if (!detail) return task.stop('该方案暂无数据')
        task.progress('正在切换产品搭配数据 ')
        const found = task.take(await ask('getPartsByPlanId', { plan_id: detail.id }, task))
        if (!found) return
        const isShown = await engine.showLayers(scene(), { progress: '正在切换色区搭配数据' })
        // isOpen stays false here, so enter returns false and a later call starts again.
        if (!task.isCurrent() || !isShown) return
        plans.view.shown = 'layers'
        Object.assign(view, { parts: found.list ?? [], isOpen: true })
      })
      return view.isOpen
    },
    leave() {
      line.end()
      // The set lies outside the view, so the reset below doesn't empty it.
      dressed.clear()
      Object.assign(view, nothing())
    },

    setPart: (index: number) =>
      line.run(async (task) => {
        task.busy('加载中')
        const question = { plan_id: plans.view.detail!.id, part_id: view.parts[index]!.id }
        const [answer, levels] = await Promise.all([
          ask('getProductsByPlanIdAndPartId', question, task),
          takeLevels(task, question),
        ])
        const found = task.take(answer)
        if (!found || !levels) return
        const products = found.list ?? []
        // Written once both answers are there, so until then, and after a failure, the panel keeps
        // the former part with its lists.
        Object.assign(view, { partIndex: index, step: 'products', products, productIndex: -1, levels })
        Object.assign(view, noColors)
      }),
    setLabel(level: number, index: number) {
      line.end()
      view.levels[level]!.index = index
      Object.assign(view, noColors)
    },
    setProduct: (index: number) =>
      line.run(async (task) => {
        const before = view.productIndex
        // Set before the requests, because the computed product, which the question reads, depends
        // on it.
        view.productIndex = index
        task.busy('加载中')
        const question = {
          plan_id: plans.view.detail!.id,
          product_id: product.value!.id,
          view_id: plans.view.detail!.views[0]?.id,
        }
        const [details, colors] = await Promise.all([
          ask('getProductDetail', question, task),
          ask('getProductColors', question, task),
        ])
        const [found, offered] = [task.take(details), task.take(colors)]
        // An overtaken task leaves the index alone, as a newer one may have set it; a refused one
        // puts the former index back.
        if (!task.isCurrent()) return
        if (!found || !offered) {
          view.productIndex = before
          return
        }
        Object.assign(view, noColors, {
          accessories: found.product?.accessorys ?? [],
          colors: offered.colors ?? [],
        })
        await lay(task, 0)
      }),
    setColor: (index: number) => line.run((task) => lay(task, index)),

    back() {
      view.step = view.step === 'accessories' ? 'products' : 'parts'
    },
    openAccessories() {
      view.step = 'accessories'
    },
    setAccessory: (index: number) =>
      line.run(async (task) => {
        Object.assign(view, { accessoryIndex: index, ...noMaterials })
        task.busy('加载中')
        const question = { product_id: product.value!.id, accessory_id: view.accessories[index]!.id }
        const found = task.take(await ask('getProductAccessoryAttr', question, task))
        if (found)
          Object.assign(view, { materialsTitle: found.attrGroup?.title ?? '', materials: found.attrs ?? [] })
      }),
    setMaterial: (index: number) =>
      line.run(async (task) => {
        Object.assign(view, { materialIndex: index, hues: [], hueIndex: -1 })
        task.busy('加载中')
        const question = {
          product_id: product.value!.id,
          accessory_id: view.accessories[view.accessoryIndex]!.id,
          parent_attr_group_id: view.materials[index]!.group_id,
        }
        const found = task.take(await ask('getProductAccessoryAttr', question, task))
        if (found) view.hues = found.attrs ?? []
      }),
    /** The first tap takes the product apart, in its own colours; from then on each dresses one accessory. */
    setHue: (index: number) =>
      line.run(async () => {
        view.hueIndex = index
        const { title } = part.value!
        if (!dressed.has(title)) {
          // Marked before the wait, so a tap during it finds the part already dressed.
          dressed.add(title)
          await accessories.add(title, ownAccessories())
          return
        }
        const accessory = view.accessories[view.accessoryIndex]!
        const [material, hue] = [view.materials[view.materialIndex]!, view.hues[index]!]
        const layer = accessoryFaces(accessory.named, material.named, hue.named)
        // The key is built as in ownAccessories, so the swap meets the layer added there.
        await accessories.swap(title, { key: accessory.title, ...layer })
      }),
  })
}
export type Matching = ReturnType<typeof useMatching>
