import { expect, test } from 'vitest'
import { isOnWheels } from '@/engine/model/accessories'
import { PartTypeId } from '@/engine/model/partTypes'
import type { ExteriorShareContent } from '@/features/share/content'
import { type RandomResponses, runFuzzTest } from '../../../tests/fuzz'
import { createExteriorHarness } from '../../../tests/exteriorHarness'
import type { Seen } from '../../../tests/headlessCar'
import { exteriorEditions, type ExteriorEdition } from './editions'
import { colorCardsOf, materialFileOf } from './products'
import { buildExteriorShare } from './shareContent'
import { PART_SLOTS } from './slots'
import { type AppearanceProduct, type ColorCard, type ColorMixMode, isDecal } from './types'

const { WrapFilm, Livery, BodyKit, AirKnife } = PartTypeId
const PICKER_COLORS = ['#12ab9f', '#f04020']
const DELAY_MS = 3000
const PARTS = ['door', 'hood', 'lip']

const delayed = async (real: () => Promise<unknown>) => {
  await new Promise((resolve) => setTimeout(resolve, DELAY_MS))
  return real()
}

async function open(chance: RandomResponses, edition = exteriorEditions.main as ExteriorEdition) {
  const harness = await createExteriorHarness({ chance, edition })
  const { editor, toasts, dialogs, shop } = harness
  const { answer } = shop
  let airKnifeId: number | undefined
  shop.answer = async (name, body) => {
    const found = await answer(name, body)
    const { list = [] } = (found.data ?? {}) as { list?: (ColorMixMode & AppearanceProduct)[] }
    // Add a second model of the split body, and an air knife with part colors. The sample shop has neither.
    if (name === 'colorMix') list.push({ ...list[0]!, model_path: 'panels/two.glb' })
    for (const product of list) {
      if (product.type_id !== AirKnife) continue
      airKnifeId = product.id
      for (const card of colorCardsOf(product)) card.product_part_count = 1
    }
    if (name === 'productParts' && (body as { product_id: number }).product_id === airKnifeId) list.length = 0
    return found
  }

  /**
   * The last choice for each product type or part of the car. It must be applied in the end, unless a message or dialog
   * appeared after the tap.
   */
  const expectations = new Map<number | string, { isApplied(): unknown; messageCount: number }>()
  const messageCount = () => toasts.length + dialogs.length
  const removeExpectations = (...targets: (number | string)[]) =>
    targets.forEach((target) => expectations.delete(target))
  const expectProduct = (type: number, product: AppearanceProduct, card: number) => {
    const isApplied = () => {
      const applied = editor.look.applied.get(type)
      return applied?.product.id === product.id && applied.card === card
    }
    expectations.set(type, { isApplied, messageCount: messageCount() })
    if (type === WrapFilm) removeExpectations('free')
    // Some pages load the material of a film only once, so its other colors keep the livery.
    const isLoaded =
      edition.products.loadFor === 'newFiles' && editor.look.applied.get(type)?.product.id === product.id
    if (type === WrapFilm && !isLoaded && materialFileOf(edition, product, colorCardsOf(product)[card]))
      removeExpectations(Livery)
    if (type === BodyKit) removeExpectations(AirKnife)
    if (type !== WrapFilm && !isOnWheels(type)) removeExpectations('mix', ...PARTS)
  }
  return {
    ...harness,
    expectations,
    messageCount,
    removeExpectations,
    expectProduct,
    /** Continuing with the color-mix cancels pending products that would restore the whole body. */
    removeExpectationsOfWholeBody: () =>
      removeExpectations(
        ...[...editor.menuState.pending.keys()].filter((type) => type !== WrapFilm && !isOnWheels(type)),
      ),
    /** Taps a product with a slow file or response. */
    tapSlowProduct(what: string, title: string) {
      const { type, products } = editor.menuState
      const product = products.find((one) => one.title === title)!
      expectProduct(type!.id, product, type!.id === Livery ? -1 : 0)
      harness.next[what] = delayed
      return harness.product(title)
    },
  }
}
type Harness = Awaited<ReturnType<typeof open>>

const shareContentOf = ({ editor }: Harness) =>
  buildExteriorShare(
    { edition: editor.edition, host: { launch: () => editor.launch, account: () => false } as never },
    { ...editor, car: () => editor.car },
  )

/** Checks that the content of a share matches the visible car. */
function expectMatch(content: ExteriorShareContent, seen: Seen) {
  const film = content.share_planColor_arr[content.share_planColor_index] as ColorCard | undefined
  const livery = (content.painting || {}) as Partial<AppearanceProduct>
  expect(seen.livery).toBe(livery.sticker_file)
  if (film) expect(seen.color).toBe(content.diy_color || film.color_hex)
  if (content.plan_json_path) expect(seen.film).toBe(content.plan_json_path)

  expect(!!seen.parts).toBe(!!content.diyMode_model_path)
  const mixed = new Map(content.diyMode_arr.map(({ name, diyModeData }) => [name, diyModeData.colorHex]))
  for (const [part, color] of Object.entries(seen.parts ?? {}))
    expect(color).toBe(mixed.get(part) ?? seen.color)
  if (!mixed.has('lip')) expect(seen.ownLip).toBe('#777777')

  const fitted = Object.values(PART_SLOTS).flatMap(({ field }) => {
    const product = content[field] as AppearanceProduct | false
    if (!product) return []
    const card = colorCardsOf(product)[content[`${field}_color_index`] ?? 0]!
    const colors = seen.fitted[product.model_path!]
    for (const part of product.change_mesh_name!.split(','))
      if (part && !card.product_part_count) expect(colors?.[part]).toBe(card.color_hex)
    return [product.model_path]
  })
  expect(Object.keys(seen.fitted).sort()).toEqual(fitted.sort())
  expect(content.list_title).toHaveLength(fitted.length + (film ? 1 : 0) + (livery.id ? 1 : 0))
  // The total doesn't include a film below a livery.
  const paid = content.list_title!.filter(({ type_id }) => !livery.id || type_id !== WrapFilm)
  const total = paid.reduce((sum, { price }) => sum + Number(price), 0)
  expect([0, total]).toContain(content.totalPrice)
}

test('after random taps, selection, car, price list and every share show the same look', () =>
  runFuzzTest<Harness>({
    starts: {
      /** A film is still loading. */
      async film(chance) {
        const harness = await open(chance)
        await harness.tapSlowProduct('materials', '水晶亮面')
        return harness
      },
      /** This page loads files only for a new product, and applies the first livery of every opened series. */
      olderPage: (chance) => open(chance, exteriorEditions.old),
      /** A film is still loading, and so is the livery above it. */
      async liveryOnFilm(chance) {
        const harness = await open(chance)
        await harness.tapSlowProduct('materials', '水晶亮面')
        await harness.menu('涂装')
        harness.expectProduct(Livery, harness.editor.menuState.products[0]!, -1)
        return harness
      },
      /** A livery is still loading, and the menu of films is open again. */
      async lateLivery(chance) {
        const harness = await open(chance)
        harness.next.picture = delayed
        await harness.menu('涂装')
        await harness.menu('改色')
        return harness
      },
      /** An air knife is still loading, and the list of body kits is open. */
      async lateKnife(chance) {
        const harness = await open(chance)
        await harness.menu('套件')
        await harness.tab('前唇')
        await harness.product('刀刃前唇')
        await harness.tab('风刀')
        await harness.tapSlowProduct('productParts', '双刃风刀')
        await harness.tab('包围')
        return harness
      },
      /** One part has a color, and the color of another one is still loading. */
      async mix(chance) {
        const harness = await open(chance)
        await harness.editor.colorMix.open()
        harness.tapCar({ mesh: 'door', parent: 'carBody_diy' })
        await harness.card('赤陶红')
        harness.tapCar({ mesh: 'lip' })
        harness.next.materials = delayed
        await harness.card('深海蓝')
        return harness
      },
      /** A livery is still loading that would end the color-mix, and the color-mix is open again. */
      async liveryOverMix(chance) {
        const harness = await open(chance)
        await harness.editor.colorMix.open()
        await harness.menu('涂装')
        await harness.tapSlowProduct('picture', '疾风')
        await harness.menu('改色')
        harness.tapCar({ mesh: 'door', parent: 'carBody_diy' })
        return harness
      },
    },
    leave: ({ ui }) => ui.dispose(),
    keys: {
      /** Cancels a share, or an accessory that is loading. */
      back({ loadings, editor, removeExpectations }) {
        const cancelled = loadings.find(({ cancel }) => cancel)
        if (cancelled?.title === '加载中')
          removeExpectations(...[...editor.menuState.pending.keys()].filter((type) => PART_SLOTS[type]))
        if (editor.colorMix.isOn && !editor.look.isBodySplit) removeExpectations('mix')
        cancelled?.cancel!()
      },
    },
    taps: {
      menu({ editor: { edition, menus, menuState }, removeExpectations }, pick) {
        if (edition.livery.chosen === 'first') removeExpectations(Livery)
        // Half of the time open the menu of colors.
        void menus.openMenu(pick(2) && pick(menuState.menus.length))
      },
      /** Opens a tab, a brand or a series. */
      list({ editor: { edition, menus, menuState, look, colorMix }, removeExpectations }, pick) {
        if (colorMix.isShown) return
        if (edition.livery.chosen === 'first') removeExpectations(Livery)
        const { series, brands, menu } = menuState
        // With a body kit there is no tab for air knives.
        const tabs = menu!.types.filter(({ id }) => id !== AirKnife || !look.applied.has(BodyKit))
        if (series.length && pick(2)) menus.setSeries(pick(series.length))
        else if (tabs.length > 1 && pick(2))
          void menus.openType(menu!.types.indexOf(tabs[pick(tabs.length)]!))
        else void menus.setBrand(pick(brands.length))
      },
      product({ editor, expectProduct, removeExpectations }, pick) {
        const { menus, menuState, look, colorMix } = editor
        const { type, marks, brand } = menuState
        if (colorMix.isShown) {
          removeExpectations(Livery, ...PARTS)
          if (colorMix.modes.length) void colorMix.setMode(pick(colorMix.modes.length))
          return
        }
        const product = menuState.products[pick(menuState.products.length)]
        if (!product || !type || menuState.isLoading) return
        const applied = look.visibleProduct(type.id)
        const isBrowsing =
          (applied && applied.brand?.id !== brand?.id) || (type.id === WrapFilm && look.pickedColor)
        // A tap on the applied film cancels a pending one and removes what covers it.
        if (marks.productId === product.id)
          removeExpectations(type.id, ...(type.id === WrapFilm ? ['free', Livery] : []))
        else if (!isDecal(type) && (type.id === Livery || !isBrowsing))
          expectProduct(type.id, product, type.id === Livery ? -1 : 0)
        if (isDecal(type)) removeExpectations('mix', ...PARTS)
        void menus.tapProduct(product)
      },
      card({ editor, expectations, messageCount, expectProduct, removeExpectationsOfWholeBody }, pick) {
        const { menuState, colorMix } = editor
        const { part } = colorMix
        const index = pick(menuState.cards.length)
        const card = menuState.cards[index]
        if (!card) return
        if (!colorMix.isShown) expectProduct(menuState.type!.id, menuState.product!, index)
        // Films without a material file can't be used for parts.
        else if (part && materialFileOf(editor.edition, colorMix.materials[colorMix.material]!, card)) {
          removeExpectationsOfWholeBody()
          expectations.set(part, {
            isApplied: () => colorMix.painted.get(part)?.title === card.title,
            messageCount: messageCount(),
          })
        }
        void editor.applyCard(index)
      },
      free({ editor, expectations, messageCount, removeExpectations, removeExpectationsOfWholeBody }, pick) {
        const color = PICKER_COLORS[pick(PICKER_COLORS.length)]!
        if (!editor.isPainting) return
        if (editor.colorMix.isShown) {
          removeExpectations(editor.colorMix.part ?? '')
          removeExpectationsOfWholeBody()
        } else
          expectations.set('free', {
            isApplied: () => editor.look.pickedColor === color,
            messageCount: messageCount(),
          })
        void editor.pickColor(color)
      },
      /** Opens the color-mix, or leaves it by its back button. */
      mix({ editor, removeExpectations, expectations, messageCount }) {
        const { colorMix, menuState, look } = editor
        if (colorMix.isShown) {
          removeExpectations('mix', ...PARTS)
          return void editor.leaveColorMix()
        }
        if (menuState.type?.id !== WrapFilm || !menuState.products.length) return
        removeExpectations(Livery)
        expectations.set('mix', { isApplied: () => look.isBodySplit, messageCount: messageCount() })
        void colorMix.open()
      },
      part({ tapCar }, pick) {
        const mesh = PARTS[pick(PARTS.length)]!
        tapCar({ mesh, parent: mesh === 'lip' ? '' : 'carBody_diy' })
      },
      async prices({ editor: { prices } }) {
        await prices.open()
        prices.close()
      },
      share: ({ editor }) => editor.goShare(0),
    },
    look({ editor: { menuState, colorMix }, car }) {
      const isPending = menuState.pending.size + colorMix.pending.size > 0
      return isPending ? undefined : [menuState.marks, colorMix.marks, car.seen()]
    },
    invariants(harness) {
      const { editor, car, openedPages, expectations, messageCount } = harness
      expectMatch(shareContentOf(harness), car.seen())
      for (const { query, seen } of openedPages)
        expectMatch(JSON.parse(query.content!) as ExteriorShareContent, seen!)
      for (const [target, { isApplied, messageCount: before }] of expectations)
        if (before === messageCount()) expect([target, isApplied()]).toEqual([target, true])

      const { menuState, look, colorMix } = editor
      const { type, marks } = menuState
      // In the sample shop the id of a product begins with the id of its brand.
      for (const [type, { product, brand }] of look.applied)
        if (type !== Livery) expect([product.type_id, Math.floor(product.id / 10)]).toEqual([type, brand!.id])
      expect(look.applied.has(BodyKit) && look.applied.has(AirKnife)).toBe(false)
      if (colorMix.isShown)
        expect(menuState.cards).toEqual(colorCardsOf(colorMix.materials[colorMix.material]!))
      if (!type || colorMix.isShown || isDecal(type)) return
      const applied = look.visibleProduct(type.id)
      expect(marks.productId).toBe(applied?.product.id)
      if (menuState.card)
        expect([menuState.productId, menuState.cardIndex]).toEqual([applied?.product.id, applied?.card])
    },
  }))
