import { expect, test } from 'vitest'
import { findHue, findScheme, planTree } from '../../../server/shop/plans'
import { itemsOf } from '../../../server/shop/attributes'
import type { UserColor } from '../../../server/endpoints/interior'
import { type RandomResponses, runFuzzTest } from '../../../tests/fuzz'
import { testDesk } from '../../../tests/editorHarness'
import type { Sight } from '../../../tests/fakePanorama'
import type { PlanListContent, VrShareContent } from '../share/content'
import { interiorEditions, type InteriorEdition } from './editions'
import type { Menu } from './pageState'
import { layerKey } from './paths'
import { SHARE_POSE } from './share'
import type { DiyMaterial, HueGroupItem } from './types'

type Opened = ReturnType<typeof testDesk>
interface Harness extends Opened {
  /** Staff have ended a share: so many had been handed over by then, and no more will be. */
  ended?: number
}

const withZones: InteriorEdition = {
  ...interiorEditions.main,
  menus: { ...interiorEditions.main.menus, zones: 'is_hue', myPlans: 'always' },
}

async function opened(chance: RandomResponses, edition: InteriorEdition, ...menus: Menu[]): Promise<Harness> {
  const harness = testDesk({ chance, edition })
  await harness.editor.start()
  for (const menu of menus) await harness.editor.openMenu(menu)
  return harness
}
async function openTab(chance: RandomResponses) {
  const harness = await opened(chance, withZones)
  await harness.editor.tree.chooseTab(1)
  return harness
}
async function recolor(chance: RandomResponses) {
  const harness = await opened(chance, withZones, 'zones')
  harness.editor.zones.chooseColor(3)
  await harness.editor.taps.flush()
  return harness
}
async function openPart(chance: RandomResponses, named: string) {
  const harness = await opened(chance, withZones, 'parts')
  const { parts, taps } = harness.editor
  parts.choosePart(parts.list.findIndex((part) => part.named === named))
  await taps.flush()
  await parts.chooseSubPart(0)
  parts.chooseMaterial(1)
  await taps.flush()
  return harness
}
/** Another look has a name, and waits to be saved. */
async function withNewPlan(chance: RandomResponses) {
  const harness = await recolor(chance)
  const { savePanel } = harness.editor
  savePanel.open()
  savePanel.names.plan = '张先生'
  await savePanel.save()
  return harness
}
async function withSavedLooks(chance: RandomResponses) {
  const harness = await withNewPlan(chance)
  const { savePanel, openMenu } = harness.editor
  for (const name of ['焦糖', '酒红']) {
    savePanel.isOpen = true
    savePanel.names.color = name
    savePanel.chooseCard(0)
    await savePanel.save()
  }
  await openMenu('saved')
  return harness
}
/** A shop that has set prices of its own: a plan costs as much as its id says. */
async function withOwnPrices(chance: RandomResponses, edition: InteriorEdition, ...menus: Menu[]) {
  const harness = testDesk({ chance, edition, accountId: 131 })
  const plans = planTree(101).flatMap(({ child }) => child.flatMap((series) => series.plans))
  for (const { id } of plans)
    await harness.shop.answer('setPlanPrice', {
      product_id: 101,
      category: 0,
      plan_id: id,
      price: `{"zd":${id}}`,
    })
  await harness.editor.start()
  for (const menu of menus) await harness.editor.openMenu(menu)
  return harness
}

/** A page that shows the car's outside, too: the list of a plan is photographed from the first viewpoint. */
async function withPlanList(chance: RandomResponses) {
  const planList = { productId: '1', view: 0, pose: SHARE_POSE }
  const harness = testDesk({ chance, edition: withZones, host: { planList, toExterior() {} } })
  const { tree, taps } = harness.editor
  await harness.editor.start()
  tree.chooseViewpoint(1)
  await taps.flush()
  await harness.editor.openInventory()
  return harness
}

/** Piece by piece, with material and colour: what a list tells, and what a picture shows. */
const told = (items: readonly Partial<HueGroupItem>[]) =>
  items
    .map((item) =>
      [item.type_named, item.attr_name3, item.attr_name7 || item.attr_name4, item.attr_name5].join(' '),
    )
    .sort()
function shown({ img_path = '', layers }: Sight): string[] {
  const [, scheme] = /(\d+)\/\d+\/cube_$/.exec(img_path) ?? []
  if (scheme) return told(itemsOf(findScheme(scheme)!.look))
  return Object.entries(layers)
    .flatMap(([key, prefix]) => {
      const [, hue] = /hue\/(\d+)\//.exec(prefix) ?? []
      if (hue) return told(itemsOf(findHue(hue)!.look))
      const [, material, color] = /([^-]+)-([^-]+)\/cube$/.exec(prefix)!
      return [[...key.split('_'), material, color].join(' ')]
    })
    .sort()
}

/** One moment: picture, panorama, list, name and price of a share are those of one look. */
function checkShare({ editor, pictured }: Harness, id: number, content: VrShareContent) {
  const { type, merge_img, image_path, list_arr } = content
  // A scheme whose pictures didn't come is listed without one.
  const picture = merge_img
    ? pictured(String(merge_img))!
    : { look: { kind: 'tiles' as const, img_path: `${String(image_path)}0/cube_`, layers: {} } }
  expect(picture).not.toHaveProperty('compared', expect.anything())
  const isPacked = type === 'hueColor' || type === 'diyColor'
  if (isPacked) expect(pictured(id)?.look).toEqual(picture.look)
  else expect(picture.look!.img_path).toContain(image_path)

  /** A saved colour shows what was packed for it. */
  const look = type === 'mycolor' ? pictured(id)!.look! : picture.look!
  const text = JSON.stringify(look)
  const { plan, series } = planTree(101)
    .flatMap(({ child }) => child.flatMap((series) => series.plans.map((plan) => ({ plan, series }))))
    .find(({ plan }) => text.includes(`/101/${plan.id}/`) || text.includes(`-${plan.named}-`))!
  const priced = editor.edition.share.price
  const isByParts = Object.values(look.layers).some((prefix) => !prefix.includes('/hue/'))
  const price = priced === 'plan' ? plan.price : (priced === 'detailed' || !isByParts) && plan.id
  expect(content).toMatchObject({ plan_title: `${series.title} ${plan.title}`, price })
  if (type === 'planList') expect(decodeURIComponent(content.planList!)).toContain(content.planColor)
  // Only zones tell what a scheme is made of.
  if (plan.is_hue) expect(told(list_arr.flatMap(({ child }) => child ?? []))).toEqual(shown(look))
}

function checkPlanList({ pictured }: Harness, { merge_img, planColor, planList }: PlanListContent) {
  const [, scheme, view] = /(\d+)\/(\d+)\/cube_$/.exec(pictured(String(merge_img))!.look!.img_path!)!
  expect([findScheme(scheme!)!.title, view]).toEqual([planColor, '0'])
  expect(decodeURIComponent(String(planList))).toContain(planColor)
}

function invariants(harness: Harness) {
  const { editor, seen, shop, staff, lost, handedOver } = harness
  const { frame, tree, panorama, zones, look, myPlans, inventory, listPreview } = editor
  if (harness.ui.pageClosed.aborted) return
  staff.check()

  expect(panorama.isComparing).toBe(seen.compared !== undefined)
  if (panorama.shown === 'nothing') expect(seen.look).toBeUndefined()
  else if (frame.menu === 'plans') {
    const { current, scheme, viewpoint, plans, markedPlan } = tree
    expect(seen.look!.img_path).toContain(`/${current!.plan.id}/${scheme!.id}/${viewpoint}/`)
    expect([undefined, current!.plan]).toContain(plans[markedPlan])
  } else if (frame.menu === 'saved')
    expect(seen.look!.img_path ?? '').toContain(myPlans.color ? `/${myPlans.color.share_id}/0/` : '')
  else expect(told(look.applied)).toEqual(shown(seen.look!))
  if (frame.menu === 'zones')
    expect(told(zones.chosenColors.flatMap(({ hueGroup }) => hueGroup))).toEqual(told(look.applied))
  if (inventory.isOpen) expect(inventory.content).toContain(tree.scheme!.title)
  for (const { named, price } of listPreview.parts)
    if (named === 'zd') expect(price).toBe(tree.current!.plan.id)

  expect(handedOver.length).toBeLessThanOrEqual(harness.ended ?? Infinity)
  harness.ended = undefined
  for (const { query } of handedOver.splice(0))
    if (query.planContent) checkPlanList(harness, JSON.parse(query.planContent))
    else checkShare(harness, Number(query.share_id), JSON.parse(query.content!))
  const colors = shop.collection<UserColor>('userColors').all()
  if (!lost.includes('deleteUserPlanColor')) expect(colors.filter(({ share_id }) => !share_id)).toEqual([])
}

type Act = (harness: Harness, pick: (from: number) => number) => unknown
/** What the page has to tap at this moment, as its panels show it. */
function onPage(harness: Harness): Record<string, Act> {
  const { editor, ui } = harness
  const { entry } = harness.staff
  const {
    frame,
    look,
    tree,
    zones,
    parts,
    myPlans,
    panorama,
    tools,
    savePanel,
    inventory,
    listPreview,
    prices,
  } = editor

  if (ui.pageClosed.aborted) return {}
  const share: Act = (_, pick) => {
    harness.ended = undefined
    return editor.share(pick(2) ? 1 : 0)
  }
  if (listPreview.parts.length > 0) return { share, close: () => listPreview.close() }
  if (prices.plans.editing !== undefined) return { close: () => prices.plans.edit() }
  if (inventory.isOpen)
    return {
      hand(_, pick) {
        harness.ended = undefined
        return editor.sharePlanList(pick(2) ? 1 : 2)
      },
      list: entry(inventory.lists, inventory.choose),
    }
  if (savePanel.isOpen) {
    const { step, plans, names } = savePanel
    const save = () => {
      Object.assign(names, { plan: '李先生', color: '夜色' })
      if (step === 'color') savePanel.chosenCards = [0, -1]
      return savePanel.save()
    }
    return {
      tab: (_, pick) => savePanel.chooseTab(pick(2) ? 'newPlan' : 'plans'),
      ...(step === 'choosePlan' ? { plan: entry(plans, savePanel.choosePlan) } : { save }),
    }
  }

  const isWhole = !panorama.isComparing
  const save = () => savePanel.open()
  if (frame.menu === 'preview') return { share, save }
  const compare = () => tools.toggleCompare()
  if (frame.menu === 'parts') {
    const { subParts } = parts
    const part = parts.open?.part
    // A part that was tapped just before has sub-parts of its own.
    const isOpen = ({ id }: { id: number }) =>
      parts.open?.part !== part || parts.subParts.items[parts.subParts.index]?.id === id
    const subPart = subParts.items[subParts.index]
    const isWorn = ({ named }: { named: string }) =>
      look.items.some(
        (item) =>
          item.type_named === part?.named && item.attr_name3 === subPart?.named && item.attr_name5 === named,
      )
    /** Some pages only open a material, and wait for its colour; the others put it on at once. */
    const isMaterialThere = ({ id, named }: DiyMaterial) =>
      editor.edition.diy.flow === 'direct'
        ? harness.seen.look!.layers[layerKey(part!.named, subPart!.named)]!.includes(`-${named}-`)
        : parts.open?.part !== part || parts.materials.items[parts.materials.index]?.id === id
    return {
      part: entry(parts.list, parts.choosePart, (part) => parts.open?.part === part),
      subPart: entry(subParts.items, parts.chooseSubPart, isOpen),
      material: entry(parts.materials.items, parts.chooseMaterial, isMaterialThere),
      system: entry(parts.systems, parts.chooseSystem),
      color: entry(parts.colors, parts.chooseColor, isWorn),
      ...(parts.lastColor.isShown && { 'last colour': entry([0], parts.useLastColor, () => true) }),
      ...(isWhole && { preview: () => tools.preview('6k') }),
      compare,
      share,
    }
  }

  const isInert = tree.isPlanLoading
  const shared = editor.edition.share.kinds
  const others = editor.menus.flatMap(({ menu, show }) => (show && menu !== frame.menu ? menu : []))
  const bars: Record<string, Act> = {
    ...(isWhole && {
      menu: entry(
        others,
        (at) => editor.openMenu(others[at]!),
        (menu) => frame.menu === menu || frame.menu === 'preview',
      ),
    }),
    compare,
    share,
  }
  if (frame.menu === 'zones')
    return {
      zone: entry(zones.list, zones.choose),
      system: entry(zones.systems, zones.chooseSystem),
      color: entry(zones.colors, zones.chooseColor, (color) => zones.chosenColors.includes(color)),
      save,
      ...bars,
    }
  if (frame.menu === 'saved')
    return {
      plan: entry(myPlans.plans, myPlans.choosePlan, (plan) => myPlans.plans[myPlans.planIndex] === plan),
      color: entry(
        myPlans.colors,
        myPlans.chooseColor,
        // One without a share was half saved, and taking it back failed: there is nothing to show.
        (color) => myPlans.color === color || !color.share_id,
      ),
      ...bars,
    }
  return {
    ...(isWhole && {
      tab: entry(tree.tabs, tree.chooseTab, (tab) => tree.tabs[tree.place.top] === tab),
      series: entry(tree.series, tree.chooseSeries, (series) => tree.series[tree.place.series] === series),
      plan: entry(tree.plans, tree.choosePlan, (plan) => tree.current?.plan === plan),
    }),
    ...(!isInert && {
      scheme: entry(tree.schemes, tree.chooseScheme, (scheme) => tree.scheme === scheme),
      ...(isWhole && {
        viewpoint: entry([...tree.viewpoints.keys()], tree.chooseViewpoint, (at) => tree.viewpoint === at),
      }),
      // Each in the editions that offer it.
      ...(shared.includes('preview') && { list: () => editor.openList() }),
      ...(prices.lines && { price: entry(tree.plans, (at) => prices.plans.edit(tree.plans[at]!.id)) }),
      ...(shared.includes('inventory') && { inventory: () => editor.openInventory() }),
      ...bars,
    }),
  }
}

test('whatever staff tap, mark, picture, name, list and price tell the same look, and so does each share', () =>
  runFuzzTest<Harness>({
    starts: {
      plans: (chance) => opened(chance, withZones),
      'small plans': openTab,
      zones: recolor,
      seats: (chance) => openPart(chance, 'zd'),
      wheel: (chance) => openPart(chance, 'bt'),
      'a look to save': withNewPlan,
      'saved looks': withSavedLooks,
      'zone by zone': (chance) => withOwnPrices(chance, interiorEditions.zoneByZone, 'zones'),
      'zone by zone, parts': (chance) => withOwnPrices(chance, interiorEditions.zoneByZone, 'parts'),
      'list of a plan': withPlanList,
      'own prices': (chance) => withOwnPrices(chance, interiorEditions.bottomBar),
      'own prices, parts': (chance) => withOwnPrices(chance, interiorEditions.bottomBar, 'parts'),
    },
    taps: onPage,
    keys: {
      back(harness) {
        if (harness.ui.pageClosed.aborted) return
        harness.staff.forget()
        const handedOver = harness.handedOver.length
        if (harness.pressBack()) harness.ended = handedOver
      },
    },
    leave: ({ ui }) => ui.end(),
    look: ({ editor: { frame, tree, look, myPlans }, seen }) => [
      frame.menu,
      tree.markedPlan,
      tree.schemeIndex,
      tree.viewpoint,
      look.applied,
      myPlans.colorIndex,
      seen,
    ],
    invariants,
  }))
