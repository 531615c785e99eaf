/*
 * Plays random taps against a fake shop and panorama, and checks that all texts and pictures
 * describe the same look. The functions in `starts` bring a harness to some point of the editor,
 * `onPage` offers the taps that are possible there, and `invariants` compares the editor's state
 * with the tiles shown and with the pages opened by shares. Pictures are turned back into items by
 * reading the ids and names in their paths. The back key and the share taps also work together
 * through `pagesWhenCancelled`, which limits how many pages may have opened by the next check.
 */
import { expect, test } from 'vitest'
import { findHue, findScheme, planTree } from '../../../server/shop/plans'
import { itemsOf } from '../../../server/shop/attributes'
import type { UserColor } from '../../../server/endpoints/interior'
import { type RandomResponses, runFuzzTest } from '../../../tests/fuzz'
import { createInteriorHarness } from '../../../tests/editorHarness'
import type { ShownLook } from '../../../tests/fakePanorama'
import type { PlanListContent, VrShareContent } from '../share/content'
import { interiorEditions, type InteriorEdition } from './editions'
import type { Menu } from './pageState'
import { layerKey } from './paths'
import { itemsOfColor } from './rules'
import { SHARE_POSE } from './share'
import type { DiyMaterial, HueGroupItem } from './types'

type Opened = ReturnType<typeof createInteriorHarness>
interface Harness extends Opened {
  /** Number of opened pages when staff cancelled a share. No further page may open then. */
  pagesWhenCancelled?: number
}

/**
 * The main edition with the zones and saved looks menus switched on, so that a start can open
 * them. The nested spread matters: without it, the other menus of the edition would be lost.
 */
const withZones: InteriorEdition = {
  ...interiorEditions.main,
  menus: { ...interiorEditions.main.menus, zones: 'is_hue', myPlans: 'always' },
}

/**
 * Starts the editor, then opens the menus one after another in the given order. The start is
 * awaited first, so the menus open on a page that has already loaded.
 */
async function opened(chance: RandomResponses, edition: InteriorEdition, ...menus: Menu[]): Promise<Harness> {
  const harness = createInteriorHarness({ chance, edition })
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
  // Taps in quick succession are held back so that the last one counts. Without this wait, the
  // harness could be handed out before the color is applied.
  await harness.editor.taps.flush()
  return harness
}
/**
 * Goes down one part step by step: the part with this `named`, its first sub-part, then its second
 * material. The order matters, because the sub-parts belong to the open part and the materials to
 * the open sub-part. Part and material go through the quick taps and need a flush, while the
 * sub-part is awaited directly.
 */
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
/** A recolored look with the open save panel, after a new plan was created. */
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
  // Both rounds save the same recolored look to the first card, since no color is chosen in
  // between. The two names leave two saved colors to switch between.
  for (const name of ['焦糖', '酒红']) {
    savePanel.isOpen = true
    savePanel.names.color = name
    savePanel.chooseCard(0)
    await savePanel.save()
  }
  await openMenu('saved')
  return harness
}
/** A shop with its own prices. The price of each plan is its id. */
async function withOwnPrices(chance: RandomResponses, edition: InteriorEdition, ...menus: Menu[]) {
  // The prices are stored before the editor starts, so it already finds them when it loads. Plan
  // 7, for example, gets the price `{"zd":7}`, and a price that shows 7 can then only belong to
  // that plan.
  const harness = createInteriorHarness({ chance, edition, accountId: 131 })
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

/** A page that also shows the exterior. The snapshot for a plan's list shows the first viewpoint. */
async function withPlanList(chance: RandomResponses) {
  // The list's snapshot is fixed to viewpoint 0, while the page is moved to viewpoint 1 below. A
  // snapshot that wrongly took the page's current viewpoint would therefore be noticed in
  // `checkPlanList`.
  const planList = { productId: '101', view: 0, pose: SHARE_POSE }
  const harness = createInteriorHarness({ chance, edition: withZones, host: { planList, toExterior() {} } })
  const { tree, taps } = harness.editor
  await harness.editor.start()
  tree.chooseViewpoint(1)
  await taps.flush()
  await harness.editor.openPlanLists()
  return harness
}

/** One text for each item, with part, sub-part, material and color, so that lists and pictures can be compared. */
const describeItems = (items: readonly Partial<HueGroupItem>[]) =>
  items
    .map((item) =>
      [item.type_named, item.attr_name3, item.attr_name7 || item.attr_name4, item.attr_name5].join(' '),
    )
    .sort()
/**
 * Reads back from the tile paths which items a picture shows, in the same text form as
 * `describeItems`. A scheme has one path for the whole picture, and its items come from the shop's
 * data. Otherwise the layers are read one by one.
 */
function describePicture({ img_path = '', layers }: ShownLook): string[] {
  // The scheme is the number before the viewpoint: a path that ends in `/7/34/0/cube_` gives
  // scheme 34. Without a path there is no match, and the layers decide.
  const [, scheme] = /(\d+)\/\d+\/cube_$/.exec(img_path) ?? []
  if (scheme) return describeItems(itemsOf(findScheme(scheme)!.look))
  return Object.entries(layers)
    .flatMap(([key, prefix]) => {
      // A layer of a ready-made hue names only the hue's number, so its items are looked up in the
      // shop.
      const [, hue] = /hue\/(\d+)\//.exec(prefix) ?? []
      if (hue) return describeItems(itemsOf(findHue(hue)!.look))
      // A layer of a single part carries its names itself. Key `a_b` with a prefix that ends in
      // `x-m-c/cube` gives `a b m c`: part, sub-part, material, color.
      const [, material, color] = /([^-]+)-([^-]+)\/cube$/.exec(prefix)!
      return [[...key.split('_'), material, color].join(' ')]
    })
    .sort()
}

/** Checks that picture, panorama, list, name and price of a share belong to the same look. */
function checkShare({ editor, contentOf }: Harness, id: number, content: VrShareContent) {
  const { type, merge_img, image_path, list_arr } = content
  // If a scheme's pictures failed to load, its list has no picture.
  const picture = merge_img
    ? contentOf(String(merge_img))!
    : { look: { kind: 'tiles' as const, img_path: `${String(image_path)}0/cube_`, layers: {} } }
  // `expect.anything()` doesn't match null or undefined, so the property may exist but must hold
  // no second look. A share shows one look, even if it was made while comparing.
  expect(picture).not.toHaveProperty('compared', expect.anything())
  // These two types have their own packed tiles, stored under the share's id, and they must equal
  // the snapshot's look. For the other types, the snapshot must come from the path that the share
  // names.
  const isPacked = type === 'hueColor' || type === 'diyColor'
  if (isPacked) expect(contentOf(id)?.look).toEqual(picture.look)
  else expect(picture.look!.img_path).toContain(image_path)

  /** A saved color is shown with the pictures that were packed for it. */
  const look = type === 'mycolor' ? contentOf(id)!.look! : picture.look!
  // The plan is found by the picture alone, not by the editor's state, which may have moved on
  // since. Scheme paths contain the plan's id after the product, and layers of parts contain its
  // `named` between hyphens.
  const text = JSON.stringify(look)
  const { plan, series } = planTree(101)
    .flatMap(({ child }) => child.flatMap((series) => series.plans.map((plan) => ({ plan, series }))))
    .find(({ plan }) => text.includes(`/101/${plan.id}/`) || text.includes(`-${plan.named}-`))!
  // Three outcomes: the plan's own price, the shop's price, or false. The shop's price equals the
  // plan's id, as `withOwnPrices` stores it. For plan 7, a look with single-part layers gives 7 if
  // the edition is 'detailed' and false if it is neither 'detailed' nor 'plan'.
  const priced = editor.edition.share.price
  const isByParts = Object.values(look.layers).some((prefix) => !prefix.includes('/hue/'))
  const price = priced === 'plan' ? plan.price : (priced === 'detailed' || !isByParts) && plan.id
  expect(content).toMatchObject({ plan_title: `${series.title} ${plan.title}`, price })
  if (type === 'planList') expect(decodeURIComponent(content.planList!)).toContain(content.planColor)
  // The items of a scheme are only known if the plan has zones.
  if (plan.is_hue)
    expect(describeItems(list_arr.flatMap(({ child }) => child ?? []))).toEqual(describePicture(look))
}

/**
 * The scheme in the snapshot's path must be the one named in the content, and its viewpoint must
 * be 0, as set in `withPlanList`. The list's text is URI-encoded and has to be decoded before it
 * is searched.
 */
function checkPlanList({ contentOf }: Harness, { merge_img, planColor, planList }: PlanListContent) {
  const [, scheme, view] = /(\d+)\/(\d+)\/cube_$/.exec(contentOf(String(merge_img))!.look!.img_path!)!
  expect([findScheme(scheme!)!.title, view]).toEqual([planColor, '0'])
  expect(decodeURIComponent(String(planList))).toContain(planColor)
}

/**
 * Holds between taps, whatever was tapped or failed before. Once the page is closed, nothing is
 * checked any more.
 */
function invariants(harness: Harness) {
  const { editor, state, shop, tapCheck, lost, openedPages } = harness
  const { pageState, tree, panorama, zones, look, myPlans, planLists, listPreview } = editor
  if (harness.ui.pageClosed.aborted) return
  tapCheck.check()

  expect(panorama.isComparing).toBe(state.compared !== undefined)
  if (panorama.shown === 'nothing') expect(state.look).toBeUndefined()
  else if (pageState.menu === 'plans') {
    const { current, scheme, viewpoint, plans, markedPlan } = tree
    expect(state.look!.img_path).toContain(`/${current!.plan.id}/${scheme!.id}/${viewpoint}/`)
    // The marked plan may be missing, because another tab or series can be open than the one of
    // the current plan. If a plan is marked, it must be the one on screen.
    expect([undefined, current!.plan]).toContain(plans[markedPlan])
  } else if (pageState.menu === 'saved')
    expect(state.look!.img_path ?? '').toContain(myPlans.color ? `/${myPlans.color.share_id}/0/` : '')
  else expect(describeItems(look.applied)).toEqual(describePicture(state.look!))
  // The chosen colors of the zones, taken apart into items, must add up to exactly the applied
  // look.
  if (pageState.menu === 'zones')
    expect(describeItems(zones.chosenColors.flatMap(itemsOfColor))).toEqual(describeItems(look.applied))
  if (planLists.isOpen) expect(planLists.content).toContain(tree.scheme!.title)
  for (const { named, price } of listPreview.parts)
    if (named === 'zd') expect(price).toBe(tree.current!.plan.id)

  // Without a cancelled share, the limit is Infinity and this passes. It has to come before the
  // `splice` below, which empties the list of pages.
  expect(openedPages.length).toBeLessThanOrEqual(harness.pagesWhenCancelled ?? Infinity)
  harness.pagesWhenCancelled = undefined
  // Taking the pages out means that each one is checked once, and later counts start from zero.
  for (const { query } of openedPages.splice(0))
    if (query.planContent) checkPlanList(harness, JSON.parse(query.planContent))
    else checkShare(harness, Number(query.share_id), JSON.parse(query.content!))
  // A color without a `share_id` was only half saved and must be deleted again. It may remain only
  // if the delete request itself was lost.
  const colors = shop.collection<UserColor>('userColors').all()
  if (!lost.includes('deleteUserPlanColor')) expect(colors.filter(({ share_id }) => !share_id)).toEqual([])
}

/**
 * `pick(2)` serves as a coin toss between two variants of a tap.
 */
type Act = (harness: Harness, pick: (from: number) => number) => unknown
/** The taps that are possible now, as the panels offer them. */
function onPage(harness: Harness): Record<string, Act> {
  const { editor, ui } = harness
  const { entry } = harness.tapCheck
  const {
    pageState,
    look,
    tree,
    zones,
    parts,
    myPlans,
    panorama,
    tools,
    savePanel,
    planLists,
    listPreview,
    prices,
  } = editor

  if (ui.pageClosed.aborted) return {}
  // A new share may open a page again, so the limit from an earlier cancelled one is lifted first.
  const share: Act = (_, pick) => {
    harness.pagesWhenCancelled = undefined
    return editor.share(pick(2) ? 1 : 0)
  }
  // Open panels come first: while one is open, only its own taps are offered, not those of the
  // page beneath.
  if (listPreview.parts.length > 0) return { share, close: () => listPreview.close() }
  if (prices.plans.editing !== undefined) return { close: () => prices.plans.edit() }
  if (planLists.isOpen)
    return {
      hand(_, pick) {
        harness.pagesWhenCancelled = undefined
        return editor.sharePlanList(pick(2) ? 1 : 2)
      },
      list: entry(planLists.lists, planLists.choose),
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

  // While two looks are compared, taps that change the menu, plan or viewpoint are left out.
  const isWhole = !panorama.isComparing
  const save = () => savePanel.open()
  if (pageState.menu === 'preview') return { share, save }
  const compare = () => tools.toggleCompare()
  if (pageState.menu === 'parts') {
    const { subParts } = parts
    // Part and sub-part are remembered as they are now. The functions below may run after further
    // taps and compare the state at that time with them.
    const part = parts.open?.part
    // If another part has opened meanwhile, this tap no longer counts.
    const isOpen = ({ id }: { id: number }) =>
      parts.open?.part !== part || parts.subParts.items[parts.subParts.index]?.id === id
    const subPart = subParts.items[subParts.index]
    const isColorApplied = ({ named }: { named: string }) =>
      look.items.some(
        (item) =>
          item.type_named === part?.named && item.attr_name3 === subPart?.named && item.attr_name5 === named,
      )
    /** With the "direct" flow, a tapped material is applied at once. Otherwise it is only selected. */
    const isMaterialShown = ({ id, named }: DiyMaterial) =>
      editor.edition.diy.flow === 'direct'
        ? harness.state.look!.layers[layerKey(part!.named, subPart!.named)]!.includes(`-${named}-`)
        : parts.open?.part !== part || parts.materials.items[parts.materials.index]?.id === id
    return {
      part: entry(parts.list, parts.choosePart, (part) => parts.open?.part === part),
      subPart: entry(subParts.items, parts.chooseSubPart, isOpen),
      material: entry(parts.materials.items, parts.chooseMaterial, isMaterialShown),
      system: entry(parts.systems, parts.chooseSystem),
      color: entry(parts.colors, parts.chooseColor, isColorApplied),
      ...(parts.lastColor.isShown && { 'last color': entry([0], parts.applyLastColor, () => true) }),
      ...(isWhole && { preview: () => tools.preview('6k') }),
      compare,
      share,
    }
  }

  // While a plan loads, tabs, series and plans can still be tapped, so a newer choice can overtake
  // it. Schemes, viewpoints and the bars have to wait.
  const isInert = tree.isPlanLoading
  const shared = editor.edition.share.kinds
  const others = editor.menus.flatMap(({ menu, show }) => (show && menu !== pageState.menu ? menu : []))
  const bars: Record<string, Act> = {
    ...(isWhole && {
      menu: entry(
        others,
        (at) => editor.openMenu(others[at]!),
        (menu) => pageState.menu === menu || pageState.menu === 'preview',
      ),
    }),
    compare,
    share,
  }
  if (pageState.menu === 'zones')
    return {
      zone: entry(zones.list, zones.choose),
      system: entry(zones.systems, zones.chooseSystem),
      color: entry(zones.colors, zones.chooseColor, (color) => zones.chosenColors.includes(color)),
      save,
      ...bars,
    }
  if (pageState.menu === 'saved')
    return {
      plan: entry(myPlans.plans, myPlans.choosePlan, (plan) => myPlans.plans[myPlans.planIndex] === plan),
      color: entry(
        myPlans.colors,
        myPlans.chooseColor,
        // A color without a share was half saved and could not be deleted. It has no pictures.
        (color) => myPlans.color === color || !color.share_id,
      ),
      ...bars,
    }
  return {
    ...(isWhole && {
      tab: entry(tree.tabs, tree.chooseTab, (tab) => tree.tabs[tree.position.top] === tab),
      series: entry(tree.series, tree.chooseSeries, (series) => tree.series[tree.position.series] === series),
      plan: entry(tree.plans, tree.choosePlan, (plan) => tree.current?.plan === plan),
    }),
    ...(!isInert && {
      scheme: entry(tree.schemes, tree.chooseScheme, (scheme) => tree.scheme === scheme),
      ...(isWhole && {
        viewpoint: entry([...tree.viewpoints.keys()], tree.chooseViewpoint, (at) => tree.viewpoint === at),
      }),
      // Only in editions that offer them.
      ...(shared.includes('preview') && { list: () => editor.openList() }),
      ...(prices.partTitles && { price: entry(tree.plans, (at) => prices.plans.edit(tree.plans[at]!.id)) }),
      ...(shared.includes('planLists') && { planLists: () => editor.openPlanLists() }),
      ...bars,
    }),
  }
}

test('after random taps and failures, picture, list, name and price belong to the same look, on screen and in shares', () =>
  runFuzzTest<Harness>({
    starts: {
      plans: (chance) => opened(chance, withZones),
      'small plans': openTab,
      zones: recolor,
      seats: (chance) => openPart(chance, 'zd'),
      wheel: (chance) => openPart(chance, 'bt'),
      'save panel': withNewPlan,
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
        // Back can cancel what earlier taps had started, so their effects are no longer expected.
        harness.tapCheck.forget()
        // Counted before the key is pressed. If back cancels something with no page waiting, the
        // limit is 0, and a page that still opens fails the next check.
        const openedCount = harness.openedPages.length
        if (harness.pressBack()) harness.pagesWhenCancelled = openedCount
      },
    },
    leave: ({ ui }) => ui.dispose(),
    look: ({ editor: { pageState, tree, look, myPlans }, state }) => [
      pageState.menu,
      tree.markedPlan,
      tree.schemeIndex,
      tree.viewpoint,
      look.applied,
      myPlans.colorIndex,
      state,
    ],
    invariants,
  }))
