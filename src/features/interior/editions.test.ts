/*
 * Runs the interior editor inside a harness under several editions and checks what staff would
 * notice: shared pages, toasts, dialogs, loading messages, menus and drawn pictures. A test starts
 * the editor, acts on it, lets pending work settle and then reads what the harness recorded.
 * Failures and delays are injected by putting a step into `next` under the name of a request, and
 * this must happen before the action that sends the request. Such a step serves one request, so a
 * test that needs a second failure sets it again.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import type { VrShareContent } from '@/features/share/content'
import { interiorEditions } from './editions'
import type { InteriorEditor as Editor } from './editor'
import { held, settle, createInteriorHarness } from '../../../tests/editorHarness'

// Fake timers must be in place before a test builds its harness. Vitest treats a function returned
// from `beforeEach` as cleanup, so `void` discards the return value here.
beforeEach(() => void vi.useFakeTimers())

type Harness = ReturnType<typeof createInteriorHarness>
/**
 * Starts an edition and lets the rest of its loading finish. The extra `settle` matters because
 * `start` doesn't wait for prices. Tests that must replace an answer of the start itself can't use
 * this function: they build the harness and set `next` before `start`.
 */
async function opened(edition: keyof typeof interiorEditions, accountId = 131) {
  const harness = createInteriorHarness({ edition: interiorEditions[edition], accountId })
  await harness.editor.start()
  await settle()
  return harness
}
/**
 * Deliberately doesn't await the promise of the action, only the settling after it. An action that
 * is still waiting for something therefore doesn't block the test.
 */
const tap = async (act: () => unknown) => {
  void act()
  await settle()
}
/**
 * Reads the page that was opened last, and throws if there is none. The content travels as JSON
 * inside the query, so its price is still a number or `false`, while the other query fields are
 * plain strings.
 */
const sharedPage = (harness: Harness) => {
  const { query } = harness.openedPages.at(-1)!
  return { query, content: JSON.parse(query.content!) as VrShareContent }
}

describe("a shop's own prices", () => {
  const price = { zd: 888.8, jd: 0, bt: 99.9 }

  test('the price of a plan is the sum of its parts, in the panel and in shares', async () => {
    const harness = await opened('ownPrices')
    const { prices } = harness.editor
    expect(prices.totalOf(10101)).toBe(0)
    // Needs no await, because the prices arrived while the editor was being opened. Where they are
    // still missing, `edit` has to load them first.
    prices.plans.edit(10101)
    expect(await prices.savePlan(10101, price)).toBe(true)
    // A successful save closes the dialog, so `editing` is undefined again. The total is 888.8 + 0
    // + 99.9, compared exactly: a sum with a floating-point remainder would fail.
    expect([prices.plans.editing, prices.totalOf(10101)]).toEqual([undefined, 988.7])

    await harness.editor.share(0)
    const plan = sharedPage(harness)
    // The same total appears twice, as the number 988.7 in the content and as text in
    // `factory_price`.
    expect([plan.content.price, plan.query.factory_price]).toEqual([988.7, '988.7'])
    expect(plan.query).not.toHaveProperty('price')

    // A look of the parts menu doesn't have the plan's price.
    await harness.editor.openMenu('parts')
    await harness.editor.share(0)
    // `false` means that the look has no price, which differs from a total of 0. In the query it
    // becomes the text 'false'.
    expect([sharedPage(harness).content.price, sharedPage(harness).query.factory_price]).toEqual([
      false,
      'false',
    ])
    await harness.editor.back()

    // Open another series and return, so that the price comes from the server.
    await tap(() => harness.editor.tree.chooseSeries(1))
    await tap(() => harness.editor.tree.chooseSeries(0))
    // Parts with a price of 0 come back as well, so the whole object must match and not only its
    // sum.
    expect(prices.partsOf(10101)).toEqual(price)
  })

  test('a plan keeps its price when another series opens; a missing price is loaded before it can be edited', async () => {
    const harness = await opened('ownPrices')
    const { editor, next, toasts } = harness
    const { prices, tree } = editor
    await prices.savePlan(10101, price)
    // With both requests failing, plan 10101 stays the current one while `tree.plans` already
    // lists the other series. Its total must survive that.
    next.getVrColors = next.getPlansPrice = () => false
    await tap(() => tree.chooseSeries(1))
    expect([tree.current!.plan.id, prices.totalOf(10101)]).toEqual([10101, 988.7])

    const [other] = tree.plans
    // Stores the price at the server directly, without the editor, which therefore has to request
    // it before it can show it.
    await harness.shop.answer('setPlanPrice', {
      product_id: '101',
      category: 0,
      plan_id: other!.id,
      price: '{"zd":900}',
    })
    next.getPlansPrice = () => false
    await prices.plans.edit(other!.id)
    expect([prices.plans.editing, toasts.at(-1)]).toEqual([undefined, '网络异常，请稍后再试'])
    // The second attempt loads the price and opens the dialog. Only `zd` was stored, so the other
    // two parts of this edition are filled with 0.
    await prices.plans.edit(other!.id)
    expect([prices.plans.editing, prices.partsOf(other!.id)]).toEqual([other!.id, { zd: 900, jd: 0, bt: 0 }])
  })

  test('a look isn’t shared if its price can’t be loaded', async () => {
    const harness = createInteriorHarness({ edition: interiorEditions.ownPrices, accountId: 131 })
    harness.next.getPlansPrice = () => false
    await harness.editor.start()
    await harness.shop.answer('setPlanPrice', {
      product_id: '101',
      category: 0,
      plan_id: 10101,
      price: '{"zd":900}',
    })
    // The failure set before the start is used up by now. Sharing requests the missing price
    // again, and this makes that request fail too.
    harness.next.getPlansPrice = () => false
    await harness.editor.share(0)
    // Exactly one toast is expected, so the failed request during the start must have stayed
    // silent. No loading message may remain after the failed share.
    expect([harness.openedPages, harness.toasts, harness.loadings]).toEqual([
      [],
      ['网络异常，请稍后再试'],
      [],
    ])
    await harness.editor.share(0)
    expect(sharedPage(harness).content.price).toBe(900)
  })

  test('a look can be shared if the server refuses the prices', async () => {
    const harness = createInteriorHarness({ edition: interiorEditions.ownPrices })
    // A refusal is an answer, unlike the network failure in the test above. Sharing goes on
    // without a toast, and the price counts as 0.
    const refused = () => ({ code: 0, msg: '没有权限', data: null })
    harness.next.getPlansPrice = refused
    await harness.editor.start()
    harness.next.getPlansPrice = refused
    await harness.editor.share(0)
    expect([harness.toasts, sharedPage(harness).content.price]).toEqual([[], 0])
  })

  test('prices that failed to load are requested again with the next plan', async () => {
    const harness = createInteriorHarness({ edition: interiorEditions.ownPrices, accountId: 131 })
    harness.next.getPlansPrice = () => false
    await harness.editor.start()
    await harness.editor.tree.choosePlan(1)
    await harness.editor.tree.choosePlan(0)
    const asked = harness.sent.filter(({ name }) => name === 'getPlansPrice')
    // Each request asks for both plans of the series. The first one fails at the start, the second
    // one is sent with plan 10102, and returning to 10101 sends none because its price is known by
    // then.
    expect(asked.map(({ body }) => body.plan_ids)).toEqual(['10101,10102', '10101,10102'])
    expect(harness.editor.prices.plans.get(10102)).toEqual({ price: '' })
  })

  // Each row names the request to hold back and the action that sends it. All three actions must
  // behave alike when the back key interrupts them.
  test.each([
    ['a price', 'getPlansPrice', ({ prices }: Editor) => prices.plans.edit(10101)],
    ['a list', 'getPlanHue', ({ openList }: Editor) => openList()],
    ['a plan’s list', 'getPlanList', ({ openPlanLists }: Editor) => openPlanLists()],
  ])('if staff cancel while %s is loading, nothing opens later', async (_, name, open) => {
    const harness = createInteriorHarness({ edition: interiorEditions.bottomBar })
    const { editor, next } = harness
    // Lets the prices fail at the start. Otherwise `edit` would find the price already loaded and
    // there would be no request to hold.
    next.getPlansPrice = () => false
    await editor.start()
    const slow = held()
    next[name] = slow.step
    const opening = open(editor)
    await settle()
    // The array is evaluated from left to right: the loading message is counted first, and only
    // then the back key is pressed. `true` shows that the key was used to cancel.
    expect([harness.loadings.length, harness.pressBack()]).toEqual([1, true])
    // The answer arrives after the cancellation and must not open anything. The first toast is
    // left unchecked below, but a second one would fail the test.
    slow.release()
    await opening
    expect([harness.loadings, harness.dialogs, harness.toasts.slice(1)]).toEqual([[], [], []])
    expect([editor.prices.plans.editing, editor.listPreview.parts, editor.planLists.isOpen]).toEqual([
      undefined,
      [],
      false,
    ])
  })

  test('if the server refuses a new price, the old one stays and so does the dialog', async () => {
    const harness = await opened('ownPrices', 101)
    harness.next.setPlanPrice = () => ({ code: 0, msg: '仅工厂账号可以修改价格', data: null })
    const { prices } = harness.editor
    prices.plans.edit(10101)
    expect(await prices.savePlan(10101, price)).toBe(false)
    expect(harness.toasts).toEqual(['仅工厂账号可以修改价格'])
    expect([prices.plans.editing, prices.totalOf(10101)]).toEqual([10101, 0])
  })

  test('the shared list contains the price of the applied material only', async () => {
    const harness = await opened('ownPrices')
    await harness.editor.openMenu('parts')
    const { parts, prices } = harness.editor
    const listed = async () => {
      await harness.editor.share(0)
      const seats = sharedPage(harness).content.list_arr.find(({ named }) => named === 'zd')
      return seats!.child!.find(({ attr_name3 }) => attr_name3 === 'qz')
    }
    // This edition has the "guided" flow, where choosing a material alone doesn't apply it, so the
    // first color is chosen too before the list is shared.
    const paint = async (material: number) => {
      await tap(() => parts.chooseMaterial(material))
      await tap(() => parts.chooseColor(0))
      return listed()
    }
    await tap(() => parts.chooseSubPart(parts.subParts.items.findIndex(({ named }) => named === 'qz')))
    expect(harness.sent.findLast(({ name }) => name === 'getMtlsPrice')!.body).toMatchObject({
      category: 2,
      type_id: parts.open!.part.id,
      part_id: parts.subParts.items[parts.subParts.index]!.id,
      plan_id: 10101,
    })
    await prices.materials.save(parts.materials.items[1]!.id, '3600')
    expect(await paint(1)).toMatchObject({ factory_price: '3600' })
    // Changes the price without painting again. The next shared list must contain 3900, so the
    // price is looked up when sharing and not stored when the color is applied.
    await prices.materials.save(parts.materials.items[1]!.id, '3900')
    expect(await listed()).toMatchObject({ factory_price: '3900' })
    // Searches the whole entry as text, so that no field with "price" in its name remains from the
    // material applied before.
    expect(JSON.stringify(await paint(0))).not.toContain('price')
  })

  test('plans and materials are shown even if the prices never arrive', async () => {
    const harness = createInteriorHarness({ edition: interiorEditions.ownPrices })
    harness.next.getPlansPrice = harness.next.getMtlsPrice = () => new Promise(() => {})
    await harness.editor.start()
    expect(harness.editor.panorama.shown).toBe('tiles')
    await harness.editor.openMenu('parts')
    const { parts } = harness.editor
    // Not awaited, since the price request behind it never ends. The materials must appear and the
    // loading message must go regardless.
    void parts.chooseSubPart(0)
    await settle(3000)
    expect([parts.materials.items.length > 0, harness.loadings]).toEqual([true, []])
  })
})

describe('edition zoneByZone', () => {
  test('the first two zone types come first, and each zone has the colors of all its systems', async () => {
    const harness = await opened('zoneByZone')
    expect(harness.editor.tree.viewpoints).toEqual(['主驾', '二排', '后排'])
    await harness.editor.openMenu('zones')
    const { zones } = harness.editor
    expect(zones.list.map(({ hue_type_id }) => hue_type_id).slice(0, 2)).toEqual([1, 2])
    expect(zones.tiles).toHaveLength(zones.list.length)
    // The request asks for grouped colors (`askSystems`), but the page shows one list, so the
    // groups of all systems are merged and `systems` stays empty.
    expect([zones.systems, zones.hasRows]).toEqual([[], false])
    expect(zones.colors.length).toBeGreaterThan(8)
  })

  test('a zone of the scheme that the plan doesn’t have is skipped', async () => {
    const harness = await opened('zoneByZone')
    // Changes the loaded scheme in place and puts the unknown zone first, so that skipping it must
    // not stop the zones after it.
    Object.assign(harness.editor.tree.scheme!, {
      hue: [{ hue_type_id: 77, hue_id: 1 }, ...harness.editor.tree.scheme!.hue],
    })
    await harness.editor.openMenu('zones')
    expect([harness.editor.panorama.shown, harness.toasts]).toEqual(['zones', []])
  })

  test('if a scheme has no color for one of the zones, the parts menu shows a message and doesn’t open', async () => {
    const harness = await opened('zoneByZone')
    const { editor, toasts } = harness
    editor.tree.scheme!.hue.pop()
    // Tried from two menus, because a refused change must leave staff in the menu where they were.
    // The toasts are emptied in each round so that an old message can't satisfy the check.
    for (const menu of ['plans', 'zones'] as const) {
      if (menu === 'zones') await editor.openMenu('zones')
      toasts.length = 0
      await editor.openMenu('parts')
      expect([toasts, editor.pageState.menu]).toEqual([['暂无搭配数据'], menu])
    }
  })

  test('a part opens with its first sub-part, material and color', async () => {
    const harness = await opened('zoneByZone')
    await harness.editor.openMenu('parts')
    const { parts } = harness.editor
    expect(harness.editor.panorama.shown).toBe('parts')
    expect(parts.subParts.index).toBe(0)
    // An index of -1 would mean that nothing is chosen.
    expect([parts.materials.index, parts.color].every((index) => index >= 0)).toBe(true)
    // Another material is applied at once, in its first color.
    const other = parts.materials.index === 0 ? 1 : 0
    await tap(() => parts.chooseMaterial(other))
    expect(parts.color).toBe(0)
    // Only the changed layers are exchanged; the look isn't drawn anew.
    expect(harness.drawn.at(-1)?.step).toBe('swapLayers')
    expect(harness.loadings).toEqual([])
  })
})

test('the first material of a floor mat’s bottom can be applied again, and the list contains the applied one', async () => {
  const harness = await opened('zoneByZone')
  await harness.editor.openMenu('parts')
  const { parts, look } = harness.editor
  await tap(() => parts.choosePart(parts.list.findIndex(({ named }) => named === 'jd')))
  await tap(() => parts.chooseSubPart(parts.subParts.items.findIndex(({ named }) => named === 'dc')))
  const first = parts.materials.index
  // Switches away first, so that the second round really applies the original material again. If
  // it is at index 0, the order is 1, 0; if it is at index 2, the order is 0, 2.
  for (const index of [first === 0 ? 1 : 0, first]) {
    await tap(() => parts.chooseMaterial(index))
    const { title, named } = parts.materials.items[index]!
    // `applyColor` writes the material of a mat's bottom a second time at the texture level, so
    // both titles must follow each change. If only one did, lists could name the earlier material.
    expect(look.items.find(({ attr_name3 }) => attr_name3 === 'dc')).toMatchObject({
      attr_title4: title,
      attr_title7: title,
    })
    expect(harness.state.look!.layers.jd_dc).toContain(`-${named}-`)
  }
})

test('the showroom has neither parts nor saved looks, and closes without confirmation', async () => {
  const harness = await opened('showroom')
  expect(harness.editor.menus.filter(({ show }) => show)).toHaveLength(2)
  expect(harness.editor.menus.find(({ menu }) => menu === 'saved')?.show).toBe(false)
  expect(harness.editor.hasExterior).toBe(true)
  // The back key ends the loading of another plan, but the menu entry leaves at once.
  harness.next.getVrPartsAndOthers = () => new Promise(() => {})
  // This loading never ends, so the page can only close if `toExterior` doesn't wait for it.
  void harness.editor.tree.choosePlan(1)
  harness.editor.toExterior()
  expect([harness.dialogs, harness.ui.pageClosed.aborted]).toEqual([[], true])
})

describe('edition bottomBar', () => {
  const price = { zd: 12.5, jd: 0, bt: 7, mb: 0, zk: 0, ybt: 0, yx: 0 }

  test('the list with the price of each part opens before it is shared', async () => {
    const harness = await opened('bottomBar')
    const { prices, listPreview } = harness.editor
    await prices.savePlan(10101, price)
    // All seven parts are sent, zeros included. The comparison is with text, so the order of the
    // keys counts as well.
    expect(harness.sent.at(-1)!.body.price).toBe('{"zd":12.5,"jd":0,"bt":7,"mb":0,"zk":0,"ybt":0,"yx":0}')
    await harness.editor.openList()
    const costs = () => listPreview.parts.map(({ named, price }) => [named, price])
    expect(costs()).toContainEqual(['zd', 12.5])
    // A part whose price is 0 is listed with `false`, that is, without a price.
    expect(costs()).toContainEqual(['mb', false])

    await harness.editor.share(1)
    const { query, content } = sharedPage(harness)
    // The total is 12.5 + 7 = 19.5, as the other five parts cost nothing.
    expect([query.shareType, query.factory_price, content.price]).toEqual(['1', '19.5', 19.5])
    expect(content.list_arr.filter(({ show }) => show)).toEqual(listPreview.parts)
  })

  test('a price that arrives during sharing appears only in the next share', async () => {
    const harness = createInteriorHarness({ edition: interiorEditions.bottomBar, accountId: 131 })
    const { editor, next, shop } = harness
    const own = { product_id: '101', category: 0, plan_id: 10101, price: JSON.stringify(price) }
    await shop.answer('setPlanPrice', own)
    // Two gates fix the order: the price request of the start stays open, sharing begins and waits
    // for its picture, the price arrives, and only then the picture is finished.
    const [late, picture] = [held(), held()]
    next.getPlansPrice = late.step
    await editor.start()
    // Answers the price request that sharing sends itself. The refusal lets sharing continue
    // without a price while the first request is still open.
    next.getPlansPrice = () => ({ code: 0, msg: '没有权限', data: null })
    next.base64ToImage = picture.step
    void editor.share(1)
    await settle()
    late.release()
    await settle()
    picture.release()
    await settle()
    const sharedPrices = () => {
      const { content } = sharedPage(harness)
      return [content.price, content.list_arr.find(({ named }) => named === 'zd')?.price]
    }
    // The late price must not slip into a share already under way, neither as the total nor at a
    // single part, or the two could disagree.
    expect(sharedPrices()).toEqual([false, undefined])
    await editor.share(1)
    expect(sharedPrices()).toEqual([19.5, 12.5])
  })

  test('a saved color contains the list of its own look, not of an earlier one', async () => {
    const harness = await opened('bottomBar')
    // Opens and closes a list of the plan's look first, so that there is an earlier list which
    // saving could wrongly reuse.
    await harness.editor.openList()
    harness.editor.listPreview.close()
    await harness.editor.openMenu('zones')
    const { zones, savePanel, look } = harness.editor
    // Picks a color that isn't applied yet and that has cube pictures to show.
    const other = zones.colors.findIndex(
      ({ cube_zip, is_cube }, index) => index !== zones.color && (cube_zip || is_cube),
    )
    await tap(() => zones.chooseColor(other))
    // Sorted here and below, because the list groups the items by part and may order them
    // differently from the look.
    const applied = look.applied.map(({ attr_name5 }) => attr_name5).sort()

    savePanel.open()
    savePanel.names.plan = '自驾'
    await savePanel.save()
    savePanel.names.color = '夜色'
    savePanel.chooseCard(0)
    // Saving takes two steps: the first save stores the plan's name, the second one the color with
    // its name and preview card.
    await savePanel.save()
    expect(harness.toasts.at(-1)).toBe('已保存到我的方案')
    const stored = harness.sent.findLast(({ name }) => name === 'editShare')!.body.content
    const content = JSON.parse(decodeURIComponent(String(stored))) as VrShareContent
    const storedColors = content.list_arr.flatMap(({ child }) =>
      (child ?? []).map(({ attr_name5 }) => attr_name5),
    )
    expect(storedColors.sort()).toEqual(applied)
  })

  test('an unknown zone in a scheme is skipped, an unknown color shows a message', async () => {
    const harness = await opened('bottomBar')
    const scheme = harness.editor.tree.scheme!
    const [first, ...others] = scheme.hue
    Object.assign(scheme, { hue: [{ hue_type_id: 77, hue_id: 1 }, first, ...others] })
    await harness.editor.openMenu('zones')
    expect(harness.editor.panorama.shown).toBe('zones')
    await harness.editor.openMenu('plans')
    // The zone is known this time, but its color isn't. With `skipZone` only unknown zones are
    // passed over, so the menu must refuse to open.
    Object.assign(scheme, { hue: [{ ...first, hue_id: -1 }, ...others] })
    await harness.editor.openMenu('zones')
    expect(harness.toasts.at(-1)).toMatch(/中没有对应的颜色$/)
    expect(harness.editor.pageState.menu).toBe('plans')
  })

  test('without pictures of the original interior, compare view, zones and parts show a message', async () => {
    const harness = createInteriorHarness({ edition: interiorEditions.bottomBar })
    // The step receives the real answer as a function, so only `views` is replaced and the rest of
    // the plan stays valid.
    harness.next.getVrPartsAndOthers = async (real) => {
      const answer = (await real()) as { data: { views: unknown } }
      return { ...answer, data: { ...answer.data, views: [] } }
    }
    await harness.editor.start()
    await harness.editor.tools.toggleCompare()
    await harness.editor.openMenu('zones')
    await harness.editor.openMenu('parts')
    expect(harness.toasts.slice(-3)).toEqual(['该方案暂无对比数据', '该方案未上底图', '该方案未上底图'])
    // Nothing may be drawn after the start: each of the three actions has to stop before it
    // touches the panorama.
    expect(harness.drawn.map(({ step }) => step)).toEqual(['start'])
    expect([harness.editor.panorama.shown, harness.editor.pageState.menu, harness.loadings]).toEqual([
      'tiles',
      'plans',
      [],
    ])
  })
})
