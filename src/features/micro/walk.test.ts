/*
 * Walks through the editor by chance and checks that its state, the panorama and the shares agree.
 * Three starting points lead to ever deeper states, onPage turns the current state into the
 * possible taps, and truths holds the assertions. For each share handed over, truths calls
 * checkShare, which compares the share's content with its stored picture. The desk carries one
 * value between these steps: ended, the number of handed-over pages that a back key has fixed as
 * the limit.
 */
import { expect, test } from 'vitest'
import { chosenOf } from '@/editor/choices'
import { folders } from '@/net/folders'
import type { PartGroup, VrShareContent } from '@/features/share/content'
import { type Chance, walkByChance } from '../../../tests/chance'
import { microProduct, type MicroProduct, productLook } from '../../../server/shop/micro'
import { panoramaDesk } from '../../../tests/editorDesk'
import type { Sight } from '../../../tests/playedPanorama'
import { useMicro } from './useMicro'
import { folderOf } from './useMicroPlans'

async function open(chance: Chance) {
  const desk = panoramaDesk({ chance })
  const { panorama, shop } = desk
  const micro = useMicro({
    ...desk,
    productId: '101',
    title: '北屿 S7',
    // A function, so the account is read at each call and not once at the start.
    account: () => shop.account.info,
    loadAccount: () => Promise.resolve(true),
    accessories: {
      add: panorama.addSubLayers,
      // The layer arrives as one object, but swapSubLayer takes its key and its faces separately.
      swap: (part, { key, ...faces }) => panorama.swapSubLayer(part, key, faces),
      remove: panorama.removeSubLayers,
    },
  })
  await micro.start()
  // The cast is needed because ended would otherwise have the type undefined and could not take a
  // number later.
  return { ...desk, micro, ended: undefined as number | undefined }
}
type Desk = Awaited<ReturnType<typeof open>>

/**
 * Each step is awaited because the next one needs its data: setPart reads the parts that opening
 * the menu loads, and set works on the part that setPart opens.
 */
async function matched(chance: Chance) {
  const desk = await open(chance)
  const { openMenu, matching } = desk.micro
  await openMenu('matching')
  await matching.setPart(2)
  await matching.set('product', 0)
  return desk
}
/**
 * The order matters: the materials are loaded for the chosen accessory, and the hues for the
 * chosen material's group. The layers change only after the hue, when all three levels are
 * selected.
 */
async function byHand(chance: Chance) {
  const desk = await matched(chance)
  const { matching } = desk.micro
  matching.openAccessories()
  await matching.setAccessory('accessory', 0)
  await matching.setAccessory('material', 1)
  await matching.setAccessory('hue', 2)
  return desk
}

/**
 * Takes the length of a list and gives an index in it; callers treat a negative index as no
 * choice.
 */
type Act = (desk: Desk, pick: (from: number) => number) => unknown
/**
 * Menu, step and lists are read once here, so the result fits only the state at the time of the
 * call. After the editor is left there is nothing to tap.
 */
function onPage(desk: Desk): Record<string, Act> {
  const { micro, ui } = desk
  if (ui.left.aborted) return {}
  const { plans, matching, menu } = micro
  const { entry } = desk.staff
  // Leaves out the open menu. With 'plans' open the list is ['matching'], so index 0 opens
  // 'matching'.
  const menus = (['plans', 'matching'] as const).filter((other) => other !== menu)
  const bars = {
    menu: entry(
      menus,
      (at) => micro.openMenu(menus[at]!),
      (to) => micro.menu === to,
    ),
    compare: () => micro.compare(!micro.isComparing),
    share() {
      // A new share may open a page again, so the limit from an earlier back key must go. With
      // ended still at 0, this share's page would fail the count in truths.
      desk.ended = undefined
      return micro.share()
    },
  }
  if (menu === 'plans') {
    // Compares with the applied look and not with the path, because the path can already show
    // lists for a choice whose picture is still loading.
    const level = (name: 'series' | 'plan' | 'color') =>
      entry<{ id: number }>(
        plans.path[name]?.items,
        (at) => plans.set(name, at),
        ({ id }) => plans.look?.[name].id === id,
      )
    return { series: level('series'), plan: level('plan'), color: level('color'), ...bars }
  }
  const { step, part, products } = matching
  const back = () => matching.back()
  if (step === 'parts')
    return { part: entry(matching.parts, matching.setPart, ({ id }) => matching.part?.id === id), ...bars }
  // A drawn product position counts in the filtered list, but set expects the unfiltered index. If
  // the labels hide the first two products, position 0 stands for index 2. The diy tap exists only
  // while a color is marked, since coloring accessories needs an applied product.
  if (step === 'products')
    return {
      label(_, pick) {
        // A product on its way is given up for it.
        desk.staff.forget()
        // Draws a group first and then a label within it. A negative level leaves the filter as it
        // is.
        const level = pick(part!.labels.length)
        if (level >= 0) matching.setLabel(level, pick(part!.labels[level]!.list.length))
      },
      product: entry(
        products,
        (at) => matching.set('product', products[at]!.index),
        ({ id }) => chosenOf(part!.worn.product)?.id === id,
      ),
      color: entry(
        part!.path.color?.items,
        (at) => matching.set('color', at),
        ({ id }) => chosenOf(part!.worn.color)?.id === id,
      ),
      ...(matching.markOf('color') >= 0 && { diy: matching.openAccessories }),
      back,
      ...bars,
    }
  const open = chosenOf(part!.accessories.accessory)
  // Accessory and material have no test for a finished choice, because choosing them only opens
  // the next list. The picture changes with the hue.
  return {
    accessory: entry(part!.accessories.accessory?.items, (at) => matching.setAccessory('accessory', at)),
    material: entry(part!.accessories.material?.items, (at) => matching.setAccessory('material', at)),
    hue: entry(
      part!.accessories.hue?.items,
      (at) => matching.setAccessory('hue', at),
      ({ named }) => part!.covers.some(({ accessory, hue }) => accessory === open && hue === named),
    ),
    back,
    ...bars,
  }
}

/** What covers single accessories of a part, in the picture. */
const accessoriesIn = ({ layers }: Sight, part: string) =>
  Object.entries(layers).flatMap(([key, prefix]) =>
    key.startsWith(`${part}/`) ? [[key.split('/')[1]!, prefix.split('/').at(-2)!]] : [],
  )
/** How a product comes by itself. */
function accessoryNames(product: MicroProduct, n: number) {
  // n counts from 1, but productLook takes an index from 0.
  const look = productLook(product, n - 1)!
  return Object.entries(look).map(
    ([key, cover]) => `${key.split('_')[1]}-${cover!.material}-${cover!.colour}`,
  )
}

/** What a list tells of each part, and what its picture shows. */
function checkShare({ pictured }: Desk, id: number, content: VrShareContent) {
  // Uses the look recorded with the stored picture, because the panorama may have changed since
  // the snapshot.
  const picture = pictured(String(content.merge_img))!
  expect(picture.compared).toBeUndefined()
  const look = picture.look!
  expect(content.color_title).toBeTruthy()
  if (look.kind === 'tiles') {
    expect([content.type, content.list_arr]).toEqual(['bestColor', []])
    expect(look.img_path).toContain(content.image_path)
    return
  }
  expect(content.type).toBe('hueColor')
  // A look with products is also archived, and the picture found under the share's id must show
  // the same look as the snapshot.
  expect(pictured(id)?.look).toEqual(look)
  const told = (content.list_arr as PartGroup[]).map(({ title, child }) => {
    // The product comes first in child, followed by the accessories that staff changed, as
    // shareList builds it.
    const [product, ...byHand] = child!
    return [title, product!.attr_title3, byHand.map(({ attr_title3 }) => attr_title3)]
  })
  expect(told).toEqual(
    Object.entries(look.layers).flatMap(([title, prefix]) => {
      // The second number holds both product and color. For 1203 the product is 12 (1203 / 100,
      // rounded down) and the color is 3 (1203 % 100). Layers without such a folder or a known
      // product are skipped.
      const [, colour] = /busyPlanProduct\/\d+_(\d+)\//.exec(prefix) ?? []
      const product = colour && microProduct(Math.floor(Number(colour) / 100))
      if (!product) return []
      // Pairs of accessory and cover: key 'door/handle' with a prefix ending in '/a-b-c/cube'
      // gives ['handle', 'a-b-c'].
      const own = accessoriesIn(look, title)
      const inColour = accessoryNames(product, Number(colour) % 100)
      return [
        [title, product.title, own.filter(([, cover]) => !inColour.includes(cover!)).map(([name]) => name)],
      ]
    }),
  )
}

function truths(desk: Desk) {
  const { micro, seen, staff, handedOver } = desk
  if (desk.ui.left.aborted) return
  const { plans, matching, menu } = micro
  staff.check()
  expect(micro.isComparing).toBe(seen.compared !== undefined)
  const { look } = plans
  if (plans.shown === 'nothing') expect(seen.look).toBeUndefined()
  else if (plans.shown === 'tiles') {
    // Tiles belong to the plans menu and layers to the products menu, so menu and picture must
    // change together.
    expect([menu, seen.look!.kind]).toEqual(['plans', 'tiles'])
    expect(seen.look!.img_path).toContain(folderOf(look!.color))
  } else {
    expect([menu, seen.look!.kind]).toEqual(['matching', 'layers'])
    for (const [title, prefix] of Object.entries(seen.look!.layers)) {
      const part = matching.part
      // Only the open part can be compared in detail, because the state gives the choices of that
      // part alone.
      if (part?.title !== title) continue
      const color = chosenOf(part.worn.color)
      if (color) expect(prefix).toContain(folders.microProduct(look!.detail.id, color.id))
      const covers = part.covers.map(({ accessory, material, hue }) => [
        accessory.title,
        `${accessory.named}-${material}-${hue}`,
      ])
      expect(accessoriesIn(seen.look!, title)).toEqual(part.isApart ? covers : [])
    }
  }
  // Must run before splice empties the list. Without a back key there is no limit, and ?? keeps a
  // limit of 0 valid.
  expect(handedOver.length).toBeLessThanOrEqual(desk.ended ?? Infinity)
  desk.ended = undefined
  // Taking the entries out means that each share is checked once.
  for (const { query } of handedOver.splice(0))
    checkShare(desk, Number(query.share_id), JSON.parse(query.content!) as VrShareContent)
}

// The later starts already have a product on a part, or an accessory colored by hand, so a walk
// need not reach these states by chance.
test('whatever staff tap, plan, products, picture and list tell the same look, and so does each share', () =>
  walkByChance<Desk>({
    starts: { plans: open, products: matched, 'by hand': byHand },
    taps: onPage,
    keys: {
      back(desk) {
        if (desk.ui.left.aborted) return
        desk.staff.forget()
        const own = desk.covers.find(({ end }) => end)
        if (!own) return
        own.end!()
        // Nothing more may be handed over once the back key has ended the cover, so the present
        // count becomes the limit.
        desk.ended = desk.handedOver.length
      },
    },
    leave: ({ ui }) => ui.end(),
    look: ({ micro, seen }) => [micro.menu, seen.look, micro.plans.markOf('color')],
    truths,
  }))
