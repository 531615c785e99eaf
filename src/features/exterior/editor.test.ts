/*
 * Drives the exterior editor as staff would, with taps on menus, products, colors and the car, and
 * compares what comes out: strings logged in `drawn`, requests in `sent`, toasts, dialogs and the
 * content of a share. A test that needs an editor opens a fresh one, so no look carries over.
 * Failures and slow answers are put into `next` under the name of a step or request; an entry
 * serves one call, after which the normal answer returns. `held()` stops such a step until
 * `release()`. Actions that would wait for a held step are started with `void`, and `settle()`
 * then lets pending work go on.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { combinedEditions } from '@/features/combined/editions'
import type { ExteriorShareContent } from '@/features/share/content'
import { hubTitles } from '@/features/share/exteriorList'
import { cdnAddress } from '@/net/address'
import { noResponse } from '@/net/apiResult'
import { held, settle } from '../../../tests/editorHarness'
import { createExteriorHarness } from '../../../tests/exteriorHarness'
import { type ExteriorEdition, exteriorEditions } from './editions'
import type { ExteriorEditor } from './editor'
import { colorCardsOf } from './products'
import { stepAt } from './suspension'
import type { AppearanceProduct, ColorCard, LiverySeries } from './types'

// Time moves only when a test advances it, which the limits for double taps and the flashing of
// parts depend on. `void` makes the hook return nothing, because Vitest would call a returned
// function as cleanup.
beforeEach(() => void vi.useFakeTimers())

/**
 * Arguments that are left out add no key at all, so the harness sees an options object without
 * them rather than one with `undefined` values.
 */
const open = (edition?: ExteriorEdition, productId?: string) =>
  createExteriorHarness({ ...(edition && { edition }), ...(productId && { productId }) })
/**
 * Joins film or product title and color title with a space, as in "金属漆感 雾屿灰". `list_title` is
 * optional in the type, so use this only for pages whose content has the list; without it the call
 * throws.
 */
const titles = ({ list_title }: ExteriorShareContent) =>
  list_title!.map(({ plan_title, color_title }) => `${plan_title} ${color_title}`)

test('a car opens with the first color of its first film, and its share keeps special characters', async () => {
  // The company in the harness contains "&share_id=9" as well as "#" and "%". If it went into the
  // address unescaped, it would add a second `share_id` and cut off what follows the "#". Reading
  // back the whole company and a `share_id` of "1" proves the escaping.
  const { editor, share, shop, drawn, openedPages } = await open()
  expect(editor.menuState.product?.title).toBe('金属漆感')
  await editor.scenes.choose(1)
  const { query, content } = await share()
  expect(query).toMatchObject({
    company: 'A&share_id=9#%',
    share_id: '1',
    product_id: '101',
    scenes_type: '1',
  })
  // A kind of product that isn't on the car is `false` in the content, not absent, and colors are
  // given by their index, here 0 for the first one.
  expect(content).toMatchObject({
    scenes_index: 1,
    plan_title: '金属漆感',
    share_planColor_index: 0,
    painting: false,
    hub: false,
  })
  expect(titles(content)).toEqual(['金属漆感 雾屿灰'])
  expect(drawn).toContain(`setScene ${JSON.stringify(content.scenes)}`)
  expect(JSON.stringify(content.scenes)).toContain('/inside/')
  // The shop stores the content as a JSON string. Parsing the first stored share must give the
  // same object that the opened page received.
  expect(JSON.parse(shop.collection<{ id: number; content: string }>('shares').all()[0]!.content)).toEqual(
    content,
  )
  await editor.toListPage()
  // Entry 0 is the page that the share opened, so the list page is entry 1. Its content is still a
  // string here, hence the search for text instead of a field.
  expect(openedPages[1]!.query.content).toContain('"merge_img":"http')
})

// `fields` holds what a page adds to the request. Only the main page adds `is_diy` and
// `is_series`; `toEqual` compares the whole body, so either field on one of the other three pages
// would fail.
test.each([
  ['main', exteriorEditions.main, { is_diy: 0, is_series: 1 }],
  ['sanh', combinedEditions.sanh.exterior, {}],
  ['chyu', combinedEditions.chyu.exterior, {}],
  ['shlg', combinedEditions.shlg.exterior, {}],
])('the page "%s" requests liveries in series only if it shows series', async (_, edition, fields) => {
  const { editor, menu, sent } = await open(edition)
  await menu('涂装')
  expect(sent.at(-1)).toEqual({
    name: 'getProductsV2',
    body: { brand_id: 191, product_car_id: '101', ...fields },
  })
  // The first livery has to be the same whether the answer nests liveries in series or lists them
  // directly.
  expect(editor.menuState.products[0]?.title).toBe('双条赛道')
})

test('opening another series or brand lists its liveries and keeps the applied one', async () => {
  const { editor, menu, brand, product, share } = await open()
  await menu('涂装')
  expect(editor.menuState.product?.title).toBe('双条赛道')
  // `menuState.product` is the applied product only if it is in the list on show. Another series
  // or brand therefore leaves it undefined, while `look.applied` keeps the livery under its type,
  // 19.
  void editor.menus.setSeries(1)
  await settle()
  expect(editor.menuState.product).toBeUndefined()
  await brand('碎光工作室')
  expect(editor.menuState.product).toBeUndefined()
  expect((await share()).content.painting).toMatchObject({ title: '双条赛道' })
  // The first tap on the applied livery after opening the menu is ignored.
  await brand('山野涂装')
  await product('双条赛道')
  expect(editor.look.applied.has(19)).toBe(true)
  await product('双条赛道')
  expect((await share()).content.painting).toBe(false)
})

test('a film with a material file removes the livery, a film without one keeps it', async () => {
  const { menu, brand, card, product, editor } = await open()
  // The film 轻纱透彩 has no material file, in contrast to 金属漆感 further down.
  await brand('青屿车膜')
  await product('轻纱透彩')
  await card('赤陶红')
  // Opening the menu of liveries while the car has none applies the first livery. That is how type
  // 19 gets into the look here without a tap on a product.
  await menu('涂装')
  await menu('改色')
  expect(editor.menuState.product?.title).toBe('轻纱透彩')
  expect(editor.look.applied.has(19)).toBe(true)
  await brand('霓岚膜业')
  await product('金属漆感')
  await card('赤陶红')
  expect(editor.look.applied.has(19)).toBe(false)
})

// On the page used here a second color of the same film only repaints the body, so the livery
// stays on top. On the main page a tap on a color loads the material file again and takes the
// livery off.
test('on pages that load the files of a film once, its other colors are applied below the livery', async () => {
  const { menu, product, card, share, car } = await open(exteriorEditions.third)
  await menu('涂装')
  await product('疾风')
  await menu('改色')
  await card('深海蓝')
  expect(car.seen()).toMatchObject({ color: '#0c2747', livery: expect.stringContaining('arrow') })
  expect((await share()).content).toMatchObject({ plan_title: '金属漆感', painting: { title: '疾风' } })
  // A different film needs its own file, and loading it removes the livery on this page too.
  await product('水晶亮面')
  expect(car.seen().livery).toBeUndefined()
})

test('a second tap on wheels removes them and their price, and resets track and camber', async () => {
  const { editor, menu, product, share, drawn } = await open()
  await menu('轮毂')
  await product('星刃五辐')
  // The step trails the knob on the way up: from step 0, a knob at 4 draws track 3 and a knob at 3
  // draws camber 2.
  editor.suspension.slide(1, 4)
  editor.suspension.slide(2, 3)
  expect(drawn.slice(-2)).toEqual(['setTrack 3', 'setCamber 2'])
  expect(titles((await share()).content)).toContain('星刃五辐 亮银')
  await product('星刃五辐')
  const { content } = await share()
  expect(content).toMatchObject({ hub: false, hub_color_index: 0 })
  // Only the film is left in the list, so the wheels no longer count towards the price.
  expect(titles(content)).toHaveLength(1)
  // The first slider wasn't moved and keeps its step 5. Track and camber, the second and third, go
  // back to 0 together with the wheels they were set for.
  expect(editor.suspension.list.map(({ step }) => step)).toEqual([5, 0, 0])
  expect(drawn).toContain('removeAccessory 11')
})

test('opening menus changes nothing on the car and selects the applied products', async () => {
  const { editor, menu, product, card, drawn, share } = await open()
  const { menuState, look } = editor
  await card('深海蓝')
  await menu('轮毂')
  await product('密骨十五辐')
  await card('古铜')
  editor.suspension.slide(1, 9)
  // The first visit to this menu applies a livery and so draws. It has to come before the log is
  // cleared, or the check for an empty log below would fail.
  await menu('涂装')
  drawn.length = 0

  await menu('改色')
  expect([menuState.product?.title, menuState.cardIndex]).toEqual(['金属漆感', 3])
  await menu('轮毂')
  expect([menuState.product?.title, menuState.cardIndex]).toEqual(['密骨十五辐', 3])
  expect(drawn).toEqual([])
  expect(look.applied.has(19)).toBe(true)

  // A tap on the applied film removes the livery above it.
  await menu('改色')
  await product('金属漆感')
  expect(look.applied.has(19)).toBe(false)
  // The tap takes off the livery, not the film: color index 3, chosen before, is still in the
  // share.
  expect((await share()).content).toMatchObject({ painting: false, share_planColor_index: 3 })
  // With type 19 free again, opening the menu applies the first livery once more.
  await menu('涂装')
  expect(look.applied.get(19)?.product.title).toBe('双条赛道')
})

test('a tapped product is selected once it is applied, and a tap on the applied product cancels the pending one', async () => {
  const { editor, menu, product, next, drawn } = await open()
  const { menuState, look } = editor
  // `productId` marks the product that is on the car, `loadingId` the one that was tapped and is
  // still loading.
  const marked = () => [menuState.marks.productId, menuState.marks.loadingId]
  const idOf = (title: string) => menuState.products.find((one) => one.title === title)!.id
  // Each row names the type of product and the step that is held while it loads: liveries wait for
  // a picture, films for materials.
  for (const [where, type, file, applied, other] of [
    ['涂装', 19, 'picture', '双条赛道', '疾风'],
    ['改色', 9, 'materials', '金属漆感', '水晶亮面'],
  ] as const) {
    await menu(where)
    const late = held()
    next[file] = late.step
    await product(other)
    expect(marked()).toEqual([idOf(applied), idOf(other)])
    // With nothing pending, a tap on an applied product can remove it or the livery above it.
    // While another product loads, the same tap only drops that one, so the late file released
    // next must have no effect.
    await product(applied)
    late.release()
    await settle()
    expect(marked()).toEqual([idOf(applied), undefined])
    expect(look.applied.get(type)?.product.title).toBe(applied)
  }
  // Covers both rounds: neither the cancelled livery nor the cancelled film may have taken the
  // livery off.
  expect(drawn.filter((step) => step.startsWith('removeLivery'))).toEqual([])
})

test('colors of parts stay until a product is applied that ends the color-mix', async () => {
  const { editor, menu, tab, product, card, tapCar, share, next } = await open()
  const { menuState, colorMix } = editor
  await menu('套件')
  await product('运动前包围')
  await tab('后视镜')
  await product('刀锋后视镜')
  await menu('改色')
  editor.pickColor('#84b825')
  await settle()
  void colorMix.open()
  await settle()
  tapCar({ mesh: 'door', parent: 'carBody_diy' })
  await settle()
  // A part that has just been selected has no color of its own yet, so nothing is marked, although
  // the body has a color from the picker.
  expect(editor.color).toEqual({})
  await card('深海蓝')
  expect(editor.color.card?.title).toBe('深海蓝')

  // In the color-mix, opening this menu applies no livery. Otherwise the colors of the parts would
  // be gone before the share below.
  await menu('涂装')
  await menu('套件')
  // The body kit is hidden, because it overlaps the body.
  expect(menuState.product).toBeUndefined()
  const { content } = await share()
  // The hidden body kit is left out of the share and its titles, while the mirror, which doesn't
  // overlap the body, stays. The picked color remains as the color of the body beside the colored
  // door.
  expect(content).toMatchObject({ is_diyMode: true, anterior: false, diy_color: '#84b825' })
  expect(titles(content)).toEqual(['金属漆感 雾屿灰', '刀锋后视镜 亮黑'])
  await tab('后视镜')
  expect(menuState.product?.title).toBe('刀锋后视镜')

  await tab('包围')
  // The first attempt to load the body kit fails, and the colored door must survive it: the
  // color-mix ends only once the new product can be put on the car. The second tap loads normally
  // and ends it.
  next.model = () => false
  await product('运动前包围')
  expect(colorMix.painted.size).toBe(1)
  await product('运动前包围')
  expect(colorMix.isOn).toBe(false)
  expect((await share()).content).toMatchObject({ is_diyMode: false, anterior: { title: '运动前包围' } })

  // A livery is applied after staff have returned to the colors.
  await menu('改色')
  void colorMix.open()
  await settle()
  const late = held()
  next.picture = late.step
  await menu('涂装')
  await product('疾风')
  await menu('改色')
  late.release()
  await settle()
  // The late livery ends the color-mix although another menu is open by now, and the list must
  // still show films, not liveries.
  expect([colorMix.isOn, menuState.products[0]?.title]).toEqual([false, '金属漆感'])
})

test('every action that ends the color-mix asks for confirmation before colors of parts are lost', async () => {
  const { editor, menu, tab, product, card, tapCar, next, dialogs, car, drawn } = await open()
  const { colorMix } = editor
  await menu('套件')
  await tab('前唇')
  await product('刀刃前唇')
  await menu('改色')
  await colorMix.open()
  // The same mode is added a second time so that there is an index 1 to switch to. No part is
  // colored at this point, so the switch must not ask.
  colorMix.modes.push(colorMix.modes[0]!)
  await colorMix.setMode(1)
  tapCar({ mesh: 'door', parent: 'carBody_diy' })
  await settle()
  expect(dialogs).toEqual([])
  // Now the door has a color that could be lost; without it none of the questions below would
  // appear.
  await card('深海蓝')
  // Opening menus and removing products doesn't end the color-mix.
  await menu('套件')
  await tab('前唇')
  await product('刀刃前唇')
  expect(dialogs).toEqual([])

  // Taken after the removal above, so whatever a refused action changes shows up as a difference.
  const before = JSON.stringify([car.seen(), editor.look])
  drawn.length = 0
  for (const [where, what, title] of [
    ['套件', '包围', '运动前包围'],
    ['套件', '尾翼', '双支架尾翼'],
    ['套件', '后视镜', '刀锋后视镜'],
    ['套件', '前唇', '宽体前唇'],
    ['套件', '风刀', '双刃风刀'],
    ['涂装', '涂装', '疾风'],
    ['拉花', '拉花', '群山'],
  ] as const) {
    await menu(where)
    await tab(what)
    // The refusal counts for one question only, so it is set again before each action.
    next.question = () => false
    await product(title)
    expect(editor.menuState.marks).toMatchObject({ productId: undefined })
  }
  await menu('改色')
  next.question = () => false
  await colorMix.setMode(0)
  next.question = () => false
  await editor.leaveColorMix()
  // Seven refused products, one refused change of mode and one refused exit make nine questions,
  // all with the same text.
  expect(dialogs).toEqual(Array(9).fill('继续后当前拼色效果将消失，是否继续'))
  expect(JSON.stringify([car.seen(), editor.look])).toBe(before)
  expect(drawn).toEqual([])

  // This time no refusal is set, so the question is accepted, the color-mix ends and the livery is
  // applied.
  await menu('涂装')
  await product('疾风')
  expect([colorMix.isOn, editor.look.applied.get(19)?.product.title]).toEqual([false, '疾风'])
})

// `film` is the start of what follows the color in the log: an object with the settings of the
// rainbow, or `false` for plain paint. Only its first fields are compared.
test.each([
  ['with laser films shows a laser color with a rainbow', exteriorEditions.main, '{"color2":"","num":1,'],
  ['without laser films shows a laser color as a plain color', exteriorEditions.old, 'false'],
])('a page %s', async (_, edition, film) => {
  const { product, card, drawn } = await open(edition)
  await product('幻彩珠光')
  await card('镭射银')
  expect(drawn.at(-1)).toContain(`paint carBody #b9bec4 ${film}`)
})

test('a product of another brand is applied only after one of its colors is tapped', async () => {
  const { editor, menu, brand, product, card, drawn, car } = await open(exteriorEditions.old)
  await menu('轮毂')
  await product('星刃五辐')
  await brand('环山锻造')
  // Clearing the log here separates the tap on the product from the tap on its color: the first
  // may only show colors, the second has to load the file.
  drawn.length = 0
  await product('蛛网')
  expect(editor.menuState.cards.length).toBeGreaterThan(0)
  expect(drawn).toEqual([])
  await card('曜黑')
  expect(drawn[0]).toContain('wheels/web.glb')
  // Another color of the same wheel loads no file.
  drawn.length = 0
  await card('古铜')
  // The whole log is compared, so loading the wheel again for a mere change of color would fail.
  expect(drawn).toEqual(['paint rim_01 #6f5436'])
  // A card with two colors paints rim and inside separately. Going back to a card with one color
  // must also reset the inside to #777777, or the red of the previous card would stay.
  await card('红黑双色')
  expect(Object.values(car.seen().fitted)).toMatchObject([{ rim_01: '#0d0e10', inside_01: '#b8141c' }])
  await card('古铜')
  expect(Object.values(car.seen().fitted)).toMatchObject([{ rim_01: '#6f5436', inside_01: '#777777' }])
})

test('if the response with the colors of the parts is lost, the previous wheels stay; after an error response the wheels have one color', async () => {
  const { menu, brand, product, card, next, car, toasts, share } = await open()
  await menu('轮毂')
  await brand('环山锻造')
  await product('双骨五辐')
  await product('蛛网')
  await card('古铜')
  const bronze = car.seen()

  // Without any response it isn't known how the colors are spread over the parts, so nothing
  // changes: the bronze wheels stay on the car and in the share, and a message is shown.
  next.productParts = () => false
  await card('红黑双色')
  expect([car.seen(), toasts]).toEqual([bronze, ['网络异常，请稍后再试']])
  expect(titles((await share()).content)).toContain('蛛网 古铜')

  // An error response is an answer, so the wheels are still applied, with the rim painted and the
  // inside left at #777777. No second message appears.
  next.productParts = () => ({ code: 0, msg: '稍后再试', data: null })
  await card('红黑双色')
  expect(Object.values(car.seen().fitted)).toMatchObject([{ rim_01: '#0d0e10', inside_01: '#777777' }])
  expect(toasts).toHaveLength(1)
})

test('the back key ends the loading of wheels, and the previous ones stay until the next tap', async () => {
  const { editor, next, menu, product, loadings, car } = await open()
  const { menuState } = editor
  await menu('轮毂')
  await product('密骨十五辐')
  const before = [car.seen(), menuState.product, menuState.cardIndex]

  const model = held()
  next.model = model.step
  await product('星刃五辐')
  expect(loadings).toHaveLength(1)
  loadings[0]!.cancel!()
  await settle()
  expect(loadings).toEqual([])
  // The file arrives after the cancel and must not be fitted; car, selected product and color stay
  // as they were before the tap.
  model.release()
  await settle()
  expect([car.seen(), menuState.product, menuState.cardIndex]).toEqual(before)

  // Cancelling ends only that one attempt: the same wheels can be tapped again and then replace
  // the previous ones. The keys of `fitted` are file paths, so a single key means a single set of
  // wheels.
  await product('星刃五辐')
  expect(Object.keys(car.seen().fitted)).toEqual(['uploads/models/wheels/star.glb'])
})

// The second column is the step that is held. The color-mix appears twice because it can be
// interrupted at two points: while its modes are requested and while the split body loads.
test.each([
  ['the price list', 'priceAppearance', (editor) => editor.prices.open()],
  ['photos', 'realPhotos', (editor) => editor.photos.open()],
  ['the color-mix', 'colorMix', (editor) => editor.colorMix.open()],
  ['the split body', 'model', (editor) => editor.colorMix.open()],
] satisfies [string, string, (editor: ExteriorEditor) => unknown][])(
  'the back key ends the loading of %s, and the look stays',
  async (_, what, openIt) => {
    const { editor, next, card, loadings, toasts, car } = await open()
    await card('赤陶红')
    const before = car.seen()
    const late = held()
    next[what] = late.step
    // Awaiting this would block the test, since the held step is released only further down.
    void openIt(editor)
    await settle()
    expect(loadings).toHaveLength(1)
    loadings[0]!.cancel!()
    await settle()
    late.release()
    await settle()
    // A cancel isn't a failure, so no message is shown, and the late answer neither opens a panel
    // nor changes the car.
    expect([car.seen(), loadings, toasts]).toEqual([before, [], []])
    expect([editor.prices.isOpen, editor.photos.isOpen, editor.colorMix.isOn]).toEqual([false, false, false])
    expect(editor.menuState.card?.title).toBe('赤陶红')
  },
)

test('wheels that load slowly don’t replace wheels that were tapped later', async () => {
  const { menu, product, next, car } = await open(exteriorEditions.old)
  await menu('轮毂')
  await product('星刃五辐')
  const late = held()
  next.model = late.step
  await product('涡流')
  // The star wheels are already on the car, so this tap gives up the pending ones instead of
  // removing the fitted ones.
  await product('星刃五辐')
  late.release()
  await settle()
  expect(Object.keys(car.seen().fitted)).toEqual(['uploads/models/wheels/star.glb'])
})

test('a color with its own material file uses that file and keeps the camber', async () => {
  const { editor, shop, menu, tab, product, card, share, drawn, car } = await open(exteriorEditions.old)
  // The original function is kept before it is replaced. Calling `shop.answer` inside the
  // replacement would call the replacement itself without end.
  const { answer } = shop
  shop.answer = async (name, body) => {
    const found = await answer(name, body)
    const { list = [] } = (found.data ?? {}) as { list?: AppearanceProduct[] }
    if (name === 'getProductsV2')
      for (const one of list) {
        // The file of the product is emptied and each color gets one instead: "blue" if its title
        // contains 蓝, "other" if not. So 深海蓝 and 冰川蓝 share a file, while the first color of the
        // film uses a different one.
        one.json_file = ''
        for (const card of colorCardsOf(one))
          card.json_file_path = card.title.includes('蓝') ? 'blue' : 'other'
      }
    return found
  }
  await menu('改色')
  await product('水晶亮面')
  expect(car.seen().film).toBe('other')
  await menu('涂装')
  await menu('改色')
  await card('深海蓝')
  // The color needs another file than the one in use, yet the livery that came with the visit to
  // its menu stays on top.
  expect(car.seen()).toMatchObject({ film: 'blue', livery: expect.stringContaining('stripes') })
  expect((await share()).content.plan_json_path).toBe('blue')
  drawn.length = 0
  // Both blues use the same file, so painting is all that happens.
  await card('冰川蓝')
  expect(drawn.map((step) => step.split(' ')[0])).toEqual(['paint'])

  await menu('轮毂')
  await tab('卡钳')
  await product('四活塞卡钳')
  // The knob at 3 sets camber to step 2. The next color loads the caliper again with its own file,
  // and that must not reset the camber as removing wheels does.
  editor.suspension.slide(2, 3)
  drawn.length = 0
  await card('电光蓝')
  expect(drawn[0]).toMatch(/^applyAccessory .* blue$/)
  expect(editor.suspension.list[2]!.step).toBe(2)
})

// The knife goes on first, so that the kit has something to remove. It must vanish from the car,
// the share and the list of titles, or it would be counted beside a kit that includes one.
test('a body kit removes the air knife, because it contains one', async () => {
  const { menu, tab, product, share, drawn } = await open()
  await menu('套件')
  await tab('风刀')
  await product('双刃风刀')
  await tab('包围')
  await product('运动前包围')
  const { content } = await share()
  expect(content).toMatchObject({ airKnife: false, anterior: { title: '运动前包围' } })
  expect(titles(content)).toEqual(['金属漆感 雾屿灰', '运动前包围 原厂质感'])
  expect(drawn).toContain('removeAccessory 23')
})

test('each car loads the body kits for its own body', async () => {
  // The second argument selects the car; for this one the same product leads to a file in the
  // "suv" folder.
  const { menu, product, drawn } = await open(exteriorEditions.main, '102')
  await menu('套件')
  await product('运动前包围')
  expect(drawn.join()).toContain('kits/suv/front_sport.glb')
})

test('leaving a changed car asks for confirmation', async () => {
  // No tap is needed for a change: the film that the car opens with is enough for the question.
  // The first answer is no, the second, with nothing set, is yes.
  const { editor, next, leave } = await open()
  next.question = () => false
  await editor.back()
  expect(leave).not.toHaveBeenCalled()
  await editor.back()
  expect(leave).toHaveBeenCalledOnce()
})

test('leaving a car with a decal asks for confirmation, but not after the decal is removed', async () => {
  // This page opens without any product, so the decal alone decides whether the question appears.
  const { editor, menu, product, tapCar, next, dialogs, leave } = await open(exteriorEditions.paint)
  await menu('拉花')
  await product('群山')
  const placeDecal = async () => {
    // A pause of 400 ms is longer than the 300 ms limit for a double tap, so the two taps below
    // can't pair with an earlier one.
    await vi.advanceTimersByTimeAsync(400)
    tapCar({ mesh: 'carBody' })
    tapCar({ mesh: 'carBody' })
    await settle()
  }
  // Both methods are taken off `editor.decals` and called without it, so they must not depend on
  // being called as its members.
  for (const remove of [editor.decals.remove, editor.decals.removeAll]) {
    await placeDecal()
    next.question = () => false
    await editor.back()
    expect(leave).not.toHaveBeenCalled()
    remove()
    await editor.back()
    expect(leave).toHaveBeenCalledOnce()
    // The mock is shared by both rounds; without clearing it, the second round would start with a
    // call already counted.
    leave.mockClear()
  }
  // One question for each round, and none after the decal is gone.
  expect(dialogs).toHaveLength(2)
})

test('photos and formula are requested for the applied color', async () => {
  const { editor, card, sent } = await open(exteriorEditions.old)
  await card('深海蓝')
  await editor.photos.open()
  // Both requests carry the id of the color, 91104, but under different names: `product_color_id`
  // for photos and `color_id` for the formula.
  expect(sent.at(-1)).toEqual({
    name: 'realPhotos',
    body: { product_car_id: '101', product_color_id: 91104 },
  })
  editor.photos.close()
  await editor.formula.unlock('123456')
  expect(sent.at(-1)).toEqual({ name: 'getFormula', body: { password: '123456', color_id: 91104 } })
})

test('a photo that is closed while "长按对比" is held leaves the panel visible', async () => {
  const { photos } = (await open(exteriorEditions.old)).editor
  await photos.open()
  photos.enlarge(0)
  // Holding the button fades the panel, and letting go would show it again. If the large photo
  // closes first, that second call doesn't come, so closing has to end the fading itself; the list
  // of photos stays open.
  photos.fade(true)
  photos.closeLarge()
  expect(photos).toMatchObject({ isOpen: true, isFaded: false })
})

test('a color card replaces a color from the picker', async () => {
  const { editor, share } = await open()
  const { colorSearch } = editor
  editor.pickColor('#123456')
  await settle()
  expect((await share()).content.diy_color).toBe('#123456')
  colorSearch.text = '海蓝'
  colorSearch.run()
  // A part of the title is enough to find 深海蓝. The result carries the index of the card in the
  // full list, 3, which is what `applyCard` needs, not its place among the results.
  await editor.applyCard(colorSearch.found[0]!.index)
  const { content } = await share()
  expect(content).toMatchObject({ diy_color: false, share_planColor_index: 3 })
  expect(titles(content)).toEqual(['金属漆感 深海蓝'])
})

test('if a product fails to load, car, share and selection stay unchanged', async () => {
  const { editor, menu, product, card, share, next, toasts, loadings } = await open()
  next.materials = () => false
  await card('赤陶红')
  expect(editor.menuState.cardIndex).toBe(0)
  await menu('轮毂')
  next.model = () => false
  await product('涡流')
  // There were no wheels before, so a failed load leaves none selected, and the list of titles
  // holds just the film. Each of the two failures gives one message.
  expect(editor.menuState.product).toBeUndefined()
  expect(titles((await share()).content)).toEqual(['金属漆感 雾屿灰'])
  expect(toasts).toHaveLength(2)
  expect(loadings).toEqual([])
})

test('a picture that is missing in a material file is reported for wheels, but not for a film', async () => {
  const { menu, product, next, toasts, editor } = await open()
  // The material refers to picture 7, which the data doesn't contain. The same data serves a film,
  // through `carBody`, and wheels, through the rim. Both are applied in the end; only the wheels
  // give a message.
  const material = { userData: { map_img_id: 7 } }
  const materials = () => ({
    data: { carBody: { material }, left_front: { children: [{ name: 'rim_01', material }] } },
  })
  next.materials = materials
  await product('水晶亮面')
  expect([editor.look.applied.get(9)?.product.title, toasts]).toEqual(['水晶亮面', []])
  await menu('轮毂')
  next.materials = materials
  await product('星刃五辐')
  expect([editor.look.applied.get(11)?.product.title, toasts]).toEqual(['星刃五辐', ['导入图片失败']])
})

test('a late response with brands is ignored after another type was opened', async () => {
  const { editor, menu, next } = await open()
  const late = held()
  next.getBrands = late.step
  // The brands for this menu are held while the next menu loads with a normal answer. When they
  // arrive, the open menu is another one, and its list must not be replaced.
  void editor.menus.openMenu(1)
  await menu('套件')
  late.release()
  await settle()
  expect(editor.menuState.products.map(({ title }) => title)).toEqual(['运动前包围'])
})

test('colors are found in the filled one of two lists, and a livery shows no colors', async () => {
  const { editor, menu, product, card, shop, share } = await open()
  const { answer } = shop
  shop.answer = async (name, body) => {
    const found = await answer(name, body)
    const { list = [] } = (found.data ?? {}) as { list?: (AppearanceProduct & Partial<LiverySeries>)[] }
    if (name === 'getProductsV2')
      for (const one of list) {
        // Liveries come nested in series and get a color that the menu must not show. For other
        // products the colors move to `productColor` and an empty list stays in `productColors`,
        // so a reader that takes the first list it finds, even an empty one, would show no colors.
        if (one.list)
          for (const livery of one.list) livery.productColors = [{ id: 1, title: '默认' } as ColorCard]
        else Object.assign(one, { productColor: one.productColors, productColors: [] })
      }
    return found
  }
  await menu('轮毂')
  await product('星刃五辐')
  await card('古铜')
  const { content } = await share()
  expect(titles(content)).toContain('星刃五辐 古铜')
  expect(hubTitles(content)).toEqual(['星刃五辐', '古铜'])
  await menu('涂装')
  expect([editor.menuState.product?.title, editor.menuState.cards]).toEqual(['双条赛道', []])
})

test('a livery series without a list is shown as empty, and the search finds the others', async () => {
  const { editor, menu, next } = await open()
  // The function receives the real request as `real`, changes its answer and passes it on. The
  // first series gains a livery whose title is null, and the second has null instead of a list.
  next.getProductsV2 = async (real) => {
    const answer = (await real()) as { data: { list: { list: object[] | null }[] } }
    const [first, second] = answer.data.list
    first!.list = [...first!.list!, { id: 9, title: null }]
    second!.list = null
    return answer
  }
  await menu('涂装')
  const { menuState, liverySearch, menus } = editor
  expect([menuState.isLoading, menuState.hasFailed, menuState.product?.title]).toEqual([
    false,
    false,
    '双条赛道',
  ])
  // The search goes through the livery with the null title as well and must not fail on it; only
  // 双条赛道 matches.
  liverySearch.text = '双条'
  liverySearch.run()
  expect(liverySearch.found).toHaveLength(1)
  void menus.setSeries(1)
  await settle()
  expect(menuState.products).toEqual([])
})

test.each([null, []])('a menu without product types shows a message: %j', async (types) => {
  const { editor, menu, next, toasts } = await open()
  await menu('轮毂')
  // Builds the answer from the menus already on show: the films stay usable, and the second menu
  // becomes 空 with no types. `start()` then reads the menus again.
  next.getMenuTypes = () => {
    const [films, wheels] = editor.menuState.menus
    return { code: 1, msg: '', data: { list: [films, { ...wheels, short_title: '空', types }] } }
  }
  await editor.menus.start()
  // The message belongs to opening the empty menu, not to loading the menus, so nothing may be
  // shown yet.
  expect(toasts).toEqual([])
  await menu('空')
  expect([toasts, editor.menuState.products]).toEqual([['该定制项目暂无授权'], []])
})

test('an invalid list shows the retry button, unless a later list is still loading', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { editor, menu, next } = await open()
  const { menuState } = editor
  // The code says success, but the entry in the list is null. That is treated like a failed load:
  // an empty list with the retry button.
  const unreadable = { code: 1, msg: '', data: { list: [null] } }
  next.getBrands = () => unreadable
  await menu('轮毂')
  expect([menuState.isLoading, menuState.hasFailed, menuState.products]).toEqual([false, true, []])
  void editor.menus.retry()
  await settle()
  expect([menuState.hasFailed, menuState.products.length > 0]).toEqual([false, true])

  const [first, second] = [held(), held()]
  // The first request is held and then rejected, after a second menu has begun to load. Its
  // failure must neither show the retry button nor end the loading state of the second.
  next.getBrands = () => first.step(() => Promise.reject(new Error('unreadable')), {})
  await menu('套件')
  next.getBrands = second.step
  await menu('轮毂')
  first.release()
  await settle()
  expect([menuState.isLoading, menuState.hasFailed]).toEqual([true, false])
  second.release()
  await settle()
  expect([menuState.isLoading, menuState.products.length > 0]).toEqual([false, true])
})

test('a tap on the selected scene loads it again only if a file is missing', async () => {
  const { editor, next, drawn } = await open()
  // Scene 0 is the one the car opens with, so choosing it again has nothing to load until a file
  // is reported as lacking.
  await editor.scenes.choose(0)
  expect(drawn.filter((step) => step.startsWith('setScene'))).toEqual([])
  next.lacksScene = () => true
  await editor.scenes.choose(0)
  expect(drawn.at(-1)).toContain('/outside/')
})

test('two taps within 300 ms place a decal, slower taps don’t', async () => {
  const { editor, menu, product, tapCar, drawn } = await open()
  await menu('拉花')
  await product('群山')
  const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)
  // The taps come at 400, 750 and 1000 ms. The first two are 350 ms apart and do nothing; the
  // third follows the second by 250 ms and places the decal, so a tap that came too late still
  // counts as the start of the next pair.
  await wait(400)
  tapCar({ mesh: 'carBody' })
  await wait(350)
  tapCar({ mesh: 'carBody' })
  expect(drawn.join()).not.toContain('placeDecal')
  await wait(250)
  tapCar({ mesh: 'carBody' })
  await settle()
  expect(drawn).toContain('pick {"x":-0.375,"y":0.25,"leftPx":400,"topPx":300} car')
  expect(drawn.filter((step) => step.startsWith('placeDecal'))).toHaveLength(1)
  // A decal is selected as soon as it is placed.
  expect(editor.decals.selected?.name).toBe('o_velnor_map_1')
})

test('parts of the body get separate colors, and the share contains each part once', async () => {
  const { editor, menu, product, card, tapCar, toasts, share, drawn } = await open()
  void editor.colorMix.open()
  await settle()
  // No part is selected yet, so the color has nowhere to go and a message asks for a part first.
  await card('赤陶红')
  expect(toasts).toEqual(['请先选中部位'])
  // Glass can't be colored. The tap on the door, whose parent is `carBody_diy`, selects a part.
  tapCar({ mesh: 'glass' })
  tapCar({ mesh: 'door', parent: 'carBody_diy' })
  await settle()
  await card('赤陶红')
  editor.colorMix.setMaterial(1)
  await card('深海蓝')
  const { content } = await share()
  expect(content.is_diyMode).toBe(true)
  // The door was colored twice, with a change of material in between. `toMatchObject` also
  // compares the length of an array, so one entry with the last color and its material is
  // required.
  expect(content.diyMode_arr).toMatchObject([
    {
      name: 'door',
      diyModeData: {
        json_file: cdnAddress('uploads/models/films/gloss.json'),
        title: '深海蓝',
        fresnel: false,
      },
    },
  ])
  // Colors in other menus are for the products there.
  await menu('轮毂')
  await product('星刃五辐')
  await card('古铜')
  expect(drawn).toContain('paint rim_01 #6f5436')
  expect(drawn.join()).not.toContain('paint door #6f5436')
  void editor.leaveColorMix()
  await settle()
  expect((await share()).content).toMatchObject({ is_diyMode: false, diyMode_arr: [] })
})

test('after quick taps on two parts the second is colored, and a share waits until it stops flashing', async () => {
  const { editor, card, tapCar, drawn } = await open()
  await editor.colorMix.open()
  tapCar({ mesh: 'door', parent: 'carBody_diy' })
  await vi.advanceTimersByTimeAsync(200)
  tapCar({ mesh: 'hood', parent: 'carBody_diy' })
  // A tapped part flashes for a while. The share starts during that time and is still waiting 300
  // ms later, so the flashing can't get into the picture.
  void editor.goShare(0)
  await vi.advanceTimersByTimeAsync(300)
  expect(drawn).not.toContain('snapshot')
  await settle()
  expect(drawn).toContain('snapshot')
  await card('深海蓝')
  // The door was selected first but never received a color, so only the hood is in the map.
  expect([...editor.colorMix.painted.keys()]).toEqual(['hood'])
})

test('taps on decals select the part below in the color-mix', async () => {
  const { editor, menu, tapCar, drawn } = await open()
  const { colorMix } = editor
  const decals = [{ mesh: 'o_velnor_map_2' }, { mesh: 'o_velnor_map_1' }]
  const door = { mesh: 'door', parent: 'carBody_diy' }
  await colorMix.open()
  // The arguments are what the tap hits, from front to back. Decals are skipped, but glass isn't:
  // it hides the door behind it, so no part is selected.
  tapCar(...decals, { mesh: 'glass' }, door)
  expect(colorMix.part).toBeUndefined()
  tapCar(...decals, door)
  expect(colorMix.part).toBe('door')

  // Taps place or select decals only while the menu of decals is open.
  await menu('拉花')
  await menu('改色')
  expect(colorMix.isShown).toBe(true)
  await vi.advanceTimersByTimeAsync(400)
  drawn.length = 0
  // Two quick taps would place a decal in the menu of decals. Here they must not even search the
  // car for a position, which the log would show as a line ending in " car".
  tapCar(...decals, door)
  tapCar(...decals, door)
  await settle()
  expect(editor.decals.selected).toBeUndefined()
  expect(drawn.filter((step) => step.endsWith(' car'))).toEqual([])
})

test('a film that can’t be used for parts shows a message, and the body isn’t split if no film can', async () => {
  const { editor, menu, brand, tapCar, toasts } = await open()
  await brand('曜石贴膜')
  void editor.colorMix.open()
  await settle()
  tapCar({ mesh: 'door', parent: 'carBody_diy' })
  await settle()
  void editor.pickColor('#12ab9f')
  await settle()
  // The color-mix itself opens with this film, but a freely picked color is refused and the door
  // stays unpainted.
  expect(toasts).toEqual(['该材质暂不支持自选颜色'])
  expect(editor.colorMix.painted.size).toBe(0)
  void editor.leaveColorMix()
  await settle()

  // This visit puts a livery on the car, to show below that a refused color-mix leaves it there.
  await menu('涂装')
  await menu('改色')
  await brand('青屿车膜')
  void editor.colorMix.open()
  await settle()
  expect(toasts.slice(1)).toEqual(['该材质暂不支持拼色'])
  expect(editor.colorMix.isOn).toBe(false)
  expect(editor.look.applied.get(19)?.product.title).toBe('双条赛道')
})

// The message of the shop is preferred. A default text replaces it if it is empty, and also if the
// request succeeds without any modes; no response at all is reported as a network problem.
test.each([
  ['an error response', () => ({ code: 0, msg: '稍后再试', data: null }), '稍后再试'],
  ['an error response without a message', () => ({ code: 0, msg: '', data: null }), '该车型暂不支持拼色模式'],
  ['no modes', () => ({ code: 1, msg: '', data: { list: [] } }), '该车型暂不支持拼色模式'],
  ['no response', () => false, '网络异常，请稍后再试'],
])('after %s the color-mix closes and the films are shown', async (_, answer, message) => {
  const { editor, next, toasts, loadings } = await open()
  next.colorMix = answer
  void editor.colorMix.open()
  await settle()
  expect(toasts).toEqual([message])
  expect(editor.colorMix.isOn).toBe(false)
  expect(editor.menuState.product?.title).toBe('金属漆感')
  expect(loadings).toEqual([])
})

test('a share contains the look of its picture, even if the look changes during the upload', async () => {
  const { editor, card, next, openedPages } = await open()
  const late = held()
  // The picture is already taken when its upload is held, and only then is another color tapped.
  // The share must describe the look in the picture: index 0, not 3.
  next.base64ToImage = late.step
  void editor.goShare(0)
  await settle()
  await card('深海蓝')
  late.release()
  await settle()
  const content = JSON.parse(openedPages[0]!.query.content!) as ExteriorShareContent
  expect([content.share_planColor_index, titles(content)]).toEqual([0, ['金属漆感 雾屿灰']])
})

test('the back key cancels a share at once and stays on the page', async () => {
  const { editor, next, loadings, sent, openedPages, leave } = await open()
  const late = held()
  next.snapshot = late.step
  void editor.goShare(0)
  await settle()
  const before = sent.length
  // Of the loadings on show, the one with a `cancel` is what the back key would end. After that no
  // further request may be sent, even when the snapshot arrives, and the page isn't left.
  loadings.find(({ cancel }) => cancel)!.cancel!()
  late.release()
  await settle()
  expect([loadings, sent.length, openedPages, leave.mock.calls]).toEqual([[], before, [], []])
})

test('a look has the name of its livery, or else of its film; decals don’t change it', async () => {
  const { menu, product, share } = await open()
  const name = async () => (await share()).content.plan_title
  await menu('拉花')
  await product('群山')
  expect(await name()).toBe('金属漆感')
  await menu('涂装')
  expect(await name()).toBe('双条赛道')
  // The first tap on the applied livery after opening the menu is ignored.
  for (let tap = 0; tap < 3; tap++) await product('疾风')
  // Of the three taps, the first replaces the other livery, the second is ignored and the third
  // removes 疾风, so the name falls back to the film.
  expect(await name()).toBe('金属漆感')
})

test('an error response for the picture or the share shows a message and opens no page', async () => {
  const { editor, next, toasts, openedPages, loadings } = await open()
  // Uploading the picture and creating the share are two requests; each fails once here. With an
  // empty message from the shop, both give the same text and both must end their loading.
  for (const name of ['base64ToImage', 'createShare']) {
    next[name] = () => ({ code: 0, msg: '', data: null })
    void editor.goShare(0)
    await settle()
  }
  expect(toasts).toEqual(['跳转失败，图片生成错误', '跳转失败，图片生成错误'])
  expect(openedPages).toEqual([])
  expect(loadings).toEqual([])
})

test('a share that timed out shows no second message', async () => {
  const { editor, next, toasts, openedPages } = await open()
  for (const name of ['base64ToImage', 'createShare']) {
    // `isReported` says that the user has already been told, so the share has to end silently.
    next[name] = () => noResponse({ isReported: true })
    void editor.goShare(0)
    await settle()
  }
  expect([toasts, openedPages]).toEqual([[], []])
})

test('a price list waits for the color that was tapped before', async () => {
  const { editor, card, next } = await open()
  const late = held()
  next.materials = late.step
  await card('深海蓝')
  // The color is still loading, so the list must not open with the previous one; once released, it
  // shows the color that was tapped.
  void editor.prices.open()
  await settle()
  expect(editor.prices.isOpen).toBe(false)
  late.release()
  await settle()
  expect(editor.prices.entries.map(({ color_title }) => color_title)).toEqual(['深海蓝'])
})

test('a replaced livery is never applied, even if the new one waits for a film', async () => {
  const { editor, menu, product, next, car } = await open()
  const [first, film] = [held(), held()]
  await menu('涂装')
  next.picture = first.step
  await product('疾风')
  await menu('改色')
  next.materials = film.step
  await product('水晶亮面')
  await menu('涂装')
  // Replaces the pending 疾风 while the film tapped in between is still loading. The picture of 疾风
  // arrives next and must be dropped: the car keeps its stripes.
  await product('双条赛道')
  first.release()
  await settle()
  expect(car.seen().livery).toContain('stripes')
  film.release()
  await settle()
  // A new film normally removes the livery, but this one was tapped before 双条赛道, so the livery is
  // on top again once the film has loaded.
  expect([car.seen().film, car.seen().livery]).toEqual([
    expect.stringContaining('gloss'),
    expect.stringContaining('stripes'),
  ])
  expect(editor.look.applied.get(19)?.product.title).toBe('双条赛道')
})

test('the price list leaves out the film below a livery', async () => {
  const { editor, menu } = await open()
  await menu('涂装')
  void editor.prices.open()
  await settle()
  expect(editor.prices.entries.map(({ color_title }) => color_title)).toEqual(['双条赛道'])
  // The total is the price of the livery alone, because the film under it can't be seen.
  expect(editor.prices.total).toBe(13800)
})

test('without any product there is no price list, only a message', async () => {
  const { editor, toasts } = await open(exteriorEditions.paint)
  await editor.prices.open()
  expect(editor.prices.isOpen).toBe(false)
  expect(toasts).toEqual(['请先选择定制项目'])
})

test('a share contains the total of the last price list only if the look hasn’t changed', async () => {
  const { editor, menu, product, share } = await open()
  await menu('轮毂')
  await product('星刃五辐')
  void editor.prices.open()
  await settle()
  // The list covers the film and the wheels, two entries. Taking the wheels off makes it out of
  // date, and the next share then has a total of 0 and no entries instead of old prices.
  expect((await share()).content).toMatchObject({ totalPrice: 16400, list_arr: [{}, {}] })
  await product('星刃五辐')
  expect((await share()).content).toMatchObject({ totalPrice: 0, list_arr: [] })
})

test.each([
  ['an empty list', () => ({ code: 1, msg: '', data: { photos: [] } }), '暂无实拍图'],
  ['an error response', () => ({ code: 0, msg: '照片正在整理', data: null }), '照片正在整理'],
  ['an error response without a message', () => ({ code: 0, msg: '', data: null }), '暂无实拍图'],
])('after %s the photo panel shows a message, with the car beside it', async (_, answer, message) => {
  const { editor, next, drawn } = await open()
  next.realPhotos = answer
  await editor.photos.open()
  // `isListed` is true even without photos, so the panel stays open with the message in it, and
  // the car moves aside by 50 until the panel closes.
  expect(editor.photos).toMatchObject({ isListed: true, message })
  expect(drawn.at(-1)).toBe('offset 50 0 0')
  editor.photos.close()
  expect(drawn.at(-1)).toBe('offset 0 0 0')
})

// The columns are knob, current step, slack and result. With slack 0.5, a knob at 7.5 gives 7 and
// one at 7.6 gives 8. With slack 1, a knob at 1.5 is too close to step 2 to move it, yet 10 and 0
// are still reached at the ends.
test.each([
  ['just past the middle between two steps', 7.6, 5, 0.5, 8],
  ['halfway between two steps', 7.5, 5, 0.5, 7],
  ['moved to the end', 10, 0, 1, 10],
  ['moved back to the start', 0, 3, 1, 0],
  ['one step away', 1.5, 2, 1, 2],
])('a slider %s gives the right step', (_, knob, step, slack, result) => {
  expect(stepAt(knob, step, slack)).toBe(result)
})

// The pages come from `exteriorEditions` itself, so a page that is added there runs through this
// test as well.
test.each(Object.entries<ExteriorEdition>(exteriorEditions))(
  'the page "%s" starts and shares its look',
  async (_, edition) => {
    const { editor, share, menu, tab, product, car } = await open(edition)
    expect(editor.menuState.menus.map(({ id }) => id)).not.toContain(4)
    await menu('轮毂')
    await product('星刃五辐')
    const { content } = await share()
    expect(content.hub).toMatchObject({ title: '星刃五辐' })
    // Pages without these features leave the fields out entirely, so the checks ask whether the
    // key exists, not what its value is.
    expect('list_title' in content).toBe(edition.shareContent.priceList)
    expect('logo' in content).toBe(edition.shareContent.logo)
    expect('scenes' in content).toBe(edition.scenes.isShared)

    await menu('套件')
    // `own` is the original part of the car that the product covers. It is hidden after the wheel
    // hub while the product is on and returns when it is removed; each round ends without its
    // product, so the next one starts with only the hub hidden.
    for (const [title, name, field, own] of [
      ['后视镜', '刀锋后视镜', 'mirror', 'Mirror_master'],
      ['前唇', '刀刃前唇', 'frontLip', 'frontLip'],
      ['风刀', '双刃风刀', 'airKnife', 'airKnife'],
    ] as const) {
      await tab(title)
      await product(name)
      expect((await share()).content[field]).toMatchObject({ title: name })
      expect(car.seen().hidden).toEqual(['wheelHub', own])
      await product(name)
      expect((await share()).content[field]).toBe(false)
      expect(car.seen().hidden).toEqual(['wheelHub'])
    }
  },
)
