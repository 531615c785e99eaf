/*
 * Drives the editor of single products with random taps and responses, on a fake panorama and
 * shop. The start functions bring the editor to a menu, `onPage` offers the taps that its current
 * state allows, and `invariants` compares the editor's lists with the picture in `state`. Opened
 * share pages are drained there and passed to `checkShare`. The `back` key, the `share` tap and
 * `invariants` share `pagesWhenCancelled`, which shows whether a cancelled share still opened a
 * page.
 */
import { expect, test } from 'vitest'
import { selectedItem } from '@/editor/cascade'
import { folders } from '@/net/folders'
import type { PartGroup, VrShareContent } from '@/features/share/content'
import { type RandomResponses, runFuzzTest } from '../../../tests/fuzz'
import { microProduct, type MicroProduct, productLook } from '../../../server/shop/micro'
import { createPanoramaHarness } from '../../../tests/editorHarness'
import type { ShownLook } from '../../../tests/fakePanorama'
import { useMicro } from './useMicro'
import { folderOf } from './useMicroPlans'

async function open(chance: RandomResponses) {
  const harness = createPanoramaHarness({ chance })
  const { panorama, shop } = harness
  const micro = useMicro({
    ...harness,
    productId: '101',
    title: '北屿 S7',
    account: () => shop.account.info,
    loadAccount: () => Promise.resolve(true),
    accessories: {
      add: panorama.addSubLayers,
      // The fake panorama takes the key of a layer apart from its faces, so the layer is split
      // here.
      swap: (part, { key, ...faces }, signal) => panorama.swapSubLayer(part, key, faces, signal),
      remove: panorama.removeSubLayers,
    },
  })
  await micro.start()
  // The cast widens the type, because the `back` key later assigns a number.
  return { ...harness, micro, pagesWhenCancelled: undefined as number | undefined }
}
type Harness = Awaited<ReturnType<typeof open>>

async function openWithProduct(chance: RandomResponses) {
  const harness = await open(chance)
  const { openMenu, partProducts } = harness.micro
  await openMenu('products')
  await partProducts.setPart(2)
  await partProducts.set('product', 0)
  return harness
}
async function openWithAccessoryColor(chance: RandomResponses) {
  const harness = await openWithProduct(chance)
  const { partProducts } = harness.micro
  partProducts.openAccessories()
  await partProducts.setAccessory('accessory', 0)
  await partProducts.setAccessory('material', 1)
  await partProducts.setAccessory('hue', 2)
  return harness
}

/**
 * `pick` takes the length of a list and returns an index. The result can be negative, so check it
 * before using it as an index.
 */
type Act = (harness: Harness, pick: (from: number) => number) => unknown
function onPage(harness: Harness): Record<string, Act> {
  const { micro, ui } = harness
  if (ui.pageClosed.aborted) return {}
  const { plans, partProducts, menu } = micro
  const { entry } = harness.tapCheck
  // Leaves out the open menu, because tapping it would already fulfil the check `micro.menu ===
  // to`.
  const menus = (['plans', 'products'] as const).filter((other) => other !== menu)
  const bars = {
    menu: entry(
      menus,
      (at) => micro.openMenu(menus[at]!),
      (to) => micro.menu === to,
    ),
    compare: () => micro.compare(!micro.isComparing),
    share() {
      // A new share may open a page again, so the limit from an earlier cancellation must not
      // apply to it.
      harness.pagesWhenCancelled = undefined
      return micro.share()
    },
  }
  if (menu === 'plans') {
    // The entries come from the open lists in `path`, but a tap counts as done only when the
    // applied `look` has the same id. The two differ while staff browse another series or plan.
    const level = (name: 'series' | 'plan' | 'color') =>
      entry<{ id: number }>(
        plans.path[name]?.items,
        (at) => plans.set(name, at),
        ({ id }) => plans.look?.[name].id === id,
      )
    return { series: level('series'), plan: level('plan'), color: level('color'), ...bars }
  }
  // A tap on a product sends the `index` stored in its entry, not its place in `products`.
  const { step, part, products } = partProducts
  const back = () => partProducts.back()
  if (step === 'parts')
    return {
      part: entry(partProducts.parts, partProducts.setPart, ({ id }) => partProducts.part?.id === id),
      ...bars,
    }
  if (step === 'products')
    return {
      label(_, pick) {
        // Choosing a label cancels a product that is loading.
        harness.tapCheck.forget()
        const level = pick(part!.labels.length)
        if (level >= 0) partProducts.setLabel(level, pick(part!.labels[level]!.list.length))
      },
      product: entry(
        products,
        (at) => partProducts.set('product', products[at]!.index),
        ({ id }) => selectedItem(part!.applied.product)?.id === id,
      ),
      color: entry(
        part!.path.color?.items,
        (at) => partProducts.set('color', at),
        ({ id }) => selectedItem(part!.applied.color)?.id === id,
      ),
      ...(partProducts.markOf('color') >= 0 && { diy: partProducts.openAccessories }),
      back,
      ...bars,
    }
  // The same hue can be applied to several accessories, so a hue counts as applied only together
  // with the open accessory.
  const open = selectedItem(part!.accessories.accessory)
  return {
    accessory: entry(part!.accessories.accessory?.items, (at) => partProducts.setAccessory('accessory', at)),
    material: entry(part!.accessories.material?.items, (at) => partProducts.setAccessory('material', at)),
    hue: entry(
      part!.accessories.hue?.items,
      (at) => partProducts.setAccessory('hue', at),
      ({ named }) => part!.accessoryColors.some(({ accessory, hue }) => accessory === open && hue === named),
    ),
    back,
    ...bars,
  }
}

/** The separate accessory layers of a part in the picture: accessory and folder name. */
const accessoriesIn = ({ layers }: ShownLook, part: string) =>
  Object.entries(layers).flatMap(([key, prefix]) =>
    key.startsWith(`${part}/`) ? [[key.split('/')[1]!, prefix.split('/').at(-2)!]] : [],
  )
/** The folder names of a product's accessories in its n-th color. */
function accessoryNames(product: MicroProduct, n: number) {
  // `n` counts from 1, whereas `productLook` takes an index from 0.
  const look = productLook(product, n - 1)!
  return Object.entries(look).map(([key, cover]) => `${key.split('_')[1]}-${cover!.material}-${cover!.color}`)
}

/** Checks that the list and the picture of a share contain the same products and accessories. */
function checkShare({ contentOf }: Harness, id: number, content: VrShareContent) {
  // The shared picture must show the look alone, even if staff were comparing when they shared it.
  const picture = contentOf(String(content.merge_img))!
  expect(picture.compared).toBeUndefined()
  const look = picture.look!
  expect(content.color_title).toBeTruthy()
  if (look.kind === 'tiles') {
    expect([content.type, content.list_arr]).toEqual(['bestColor', []])
    expect(look.img_path).toContain(content.image_path)
    return
  }
  expect(content.type).toBe('hueColor')
  // The picture in the list and the one stored under the share's id are separate, and both must
  // show the same look.
  expect(contentOf(id)?.look).toEqual(look)
  const listed = (content.list_arr as PartGroup[]).map(({ title, child }) => {
    const [product, ...accessories] = child!
    return [title, product!.attr_title3, accessories.map(({ attr_title3 }) => attr_title3)]
  })
  // The list must follow the order of the picture's layers. Layers without a known product, such
  // as those whose address doesn't match, are left out.
  expect(listed).toEqual(
    Object.entries(look.layers).flatMap(([title, prefix]) => {
      const [, color] = /busyPlanProduct\/\d+_(\d+)\//.exec(prefix) ?? []
      // A color id holds the product and the number of the color. For 1203 the product is 12 and
      // the color is its third, which `accessoryNames` looks up at index 2.
      const product = color && microProduct(Math.floor(Number(color) / 100))
      if (!product) return []
      const own = accessoriesIn(look, title)
      const inColor = accessoryNames(product, Number(color) % 100)
      // Accessories that already look like this in the product's own color aren't listed. Only
      // those whose folder name differs are expected.
      return [
        [title, product.title, own.filter(([, cover]) => !inColor.includes(cover!)).map(([name]) => name)],
      ]
    }),
  )
}

function invariants(harness: Harness) {
  const { micro, state, tapCheck, openedPages } = harness
  // Once the page is closed, `onPage` offers no taps either, and the state is no longer compared.
  if (harness.ui.pageClosed.aborted) return
  const { plans, partProducts, menu } = micro
  tapCheck.check()
  expect(micro.isComparing).toBe(state.compared !== undefined)
  const { look } = plans
  if (plans.shown === 'nothing') expect(state.look).toBeUndefined()
  else if (plans.shown === 'tiles') {
    expect([menu, state.look!.kind]).toEqual(['plans', 'tiles'])
    expect(state.look!.img_path).toContain(folderOf(look!.color))
  } else {
    expect([menu, state.look!.kind]).toEqual(['products', 'layers'])
    for (const [title, prefix] of Object.entries(state.look!.layers)) {
      const part = partProducts.part
      // Only the open part is compared, because its record holds the choices. Keys of accessory
      // layers contain a "/" after the part's title and are skipped here too.
      if (part?.title !== title) continue
      const color = selectedItem(part.applied.color)
      if (color) expect(prefix).toContain(folders.microProduct(look!.detail.id, color.id))
      // Has the same form as the folder names in the picture: accessory, material and hue, joined
      // by "-".
      const covers = part.accessoryColors.map(({ accessory, material, hue }) => [
        accessory.title,
        `${accessory.named}-${material}-${hue}`,
      ])
      // The order counts as well. Without separate accessory layers the picture must contain none,
      // even if the part has accessory colors.
      expect(accessoriesIn(state.look!, title)).toEqual(part.hasAccessoryLayers ? covers : [])
    }
  }
  // If no page was open when staff cancelled, one that opens afterwards makes 1 > 0 and fails.
  // Without a cancellation there is no limit.
  expect(openedPages.length).toBeLessThanOrEqual(harness.pagesWhenCancelled ?? Infinity)
  harness.pagesWhenCancelled = undefined
  // `splice(0)` empties the list, so each page is checked once and the next count starts at zero.
  // This has to come after the limit is checked.
  for (const { query } of openedPages.splice(0))
    checkShare(harness, Number(query.share_id), JSON.parse(query.content!) as VrShareContent)
}

test('after random taps and failures, plan, products, picture and list belong to the same look, on screen and in shares', () =>
  runFuzzTest<Harness>({
    starts: { plans: open, products: openWithProduct, accessories: openWithAccessoryColor },
    taps: onPage,
    keys: {
      back(harness) {
        if (harness.ui.pageClosed.aborted) return
        // The cancelled tap may never take effect, so the check must not wait for its result.
        harness.tapCheck.forget()
        const own = harness.loadings.find(({ cancel }) => cancel)
        if (!own) return
        own.cancel!()
        // Noted after cancelling, so that pages opened up to this moment remain allowed.
        harness.pagesWhenCancelled = harness.openedPages.length
      },
    },
    leave: ({ ui }) => ui.dispose(),
    look: ({ micro, state }) => [micro.menu, state.look, micro.plans.markOf('color')],
    invariants,
  }))
