import { expect, test } from 'vitest'
import { isOnWheels } from '@/engine/model/accessories'
import type { ExteriorShareContent } from '@/features/share/content'
import { type RandomResponses, runFuzzTest } from '../../../tests/fuzz'
import { exteriorDesk } from '../../../tests/exteriorHarness'
import type { Seen } from '../../../tests/headlessCar'
import { exteriorEditions, type ExteriorEdition } from './editions'
import { cardsOf, surfaceOf } from './products'
import { buildExteriorShare } from './shareContent'
import { PART_SLOTS } from './slots'
import { type AppearanceProduct, type ColorCard, type ColorMixMode, isDecal, PartTypeId } from './types'

const { WrapFilm, Livery, BodyKit, AirKnife } = PartTypeId
const FREE = ['#12ab9f', '#f04020']
const LATE_MS = 3000
const PARTS = ['door', 'hood', 'lip']

const late = async (real: () => Promise<unknown>) => {
  await new Promise((resolve) => setTimeout(resolve, LATE_MS))
  return real()
}

async function open(chance: RandomResponses, edition = exteriorEditions.main as ExteriorEdition) {
  const harness = await exteriorDesk({ chance, edition })
  const { editor, toasts, questions, shop } = harness
  const { answer } = shop
  let knife: number | undefined
  shop.answer = async (name, body) => {
    const found = await answer(name, body)
    const { list = [] } = (found.data ?? {}) as { list?: (ColorMixMode & AppearanceProduct)[] }
    // The sample cars have one way of parting the body, and no air knife whose parts are asked for.
    if (name === 'colorMix') list.push({ ...list[0]!, model_path: 'panels/two.glb' })
    for (const product of list) {
      if (product.type_id !== AirKnife) continue
      knife = product.id
      for (const card of cardsOf(product)) card.product_part_count = 1
    }
    if (name === 'productParts' && (body as { product_id: number }).product_id === knife) list.length = 0
    return found
  }

  /** What was tapped last for each surface of the car, and how much staff had been told by then. */
  const tapped = new Map<number | string, { stands(): unknown; words: number }>()
  const words = () => toasts.length + questions.length
  const forget = (...surfaces: (number | string)[]) => surfaces.forEach((surface) => tapped.delete(surface))
  const expectProduct = (type: number, product: AppearanceProduct, card: number) => {
    const stands = () => {
      const applied = editor.look.applied.get(type)
      return applied?.product.id === product.id && applied.card === card
    }
    tapped.set(type, { stands, words: words() })
    if (type === WrapFilm) forget('free')
    if (type === WrapFilm && surfaceOf(editor.edition, product, cardsOf(product)[card])) forget(Livery)
    if (type === BodyKit) forget(AirKnife)
    if (type !== WrapFilm && !isOnWheels(type)) forget('mix', ...PARTS)
  }
  return {
    ...harness,
    tapped,
    words,
    forget,
    expectProduct,
    /** Staff go on with the parts: a livery or kit on its way would make them whole. */
    forgetWhatEndsMix: () =>
      forget(
        ...[...editor.menuState.pending.keys()].filter((type) => type !== WrapFilm && !isOnWheels(type)),
      ),
    /** Taps a product of which a file or answer takes its time. */
    late(what: string, title: string) {
      const { type, products } = editor.menuState
      const product = products.find((one) => one.title === title)!
      expectProduct(type!.id, product, type!.id === Livery ? -1 : 0)
      harness.next[what] = late
      return harness.product(title)
    },
  }
}
type Harness = Awaited<ReturnType<typeof open>>

const recordOf = ({ editor }: Harness) =>
  buildExteriorShare(
    { edition: editor.edition, host: { launch: () => editor.launch, account: () => false } as never },
    { ...editor, car: () => editor.car },
  )

/** A record tells what one sees of the car, and nothing else. */
function tells(content: ExteriorShareContent, seen: Seen) {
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
    const card = cardsOf(product)[content[`${field}_color_index`] ?? 0]!
    const colors = seen.fitted[product.model_path!]
    for (const part of product.change_mesh_name!.split(','))
      if (part && !card.product_part_count) expect(colors?.[part]).toBe(card.color_hex)
    return [product.model_path]
  })
  expect(Object.keys(seen.fitted).sort()).toEqual(fitted.sort())
  expect(content.list_title).toHaveLength(fitted.length + (film ? 1 : 0) + (livery.id ? 1 : 0))
  // Nobody pays for a film below a livery.
  const paid = content.list_title!.filter(({ type_id }) => !livery.id || type_id !== WrapFilm)
  const total = paid.reduce((sum, { price }) => sum + Number(price), 0)
  expect([0, total]).toContain(content.totalPrice)
}

test('whatever staff tap, marks, car, list and every share tell the same look', () =>
  runFuzzTest<Harness>({
    starts: {
      /** A film is on its way. */
      async film(chance) {
        const harness = await open(chance)
        await harness.late('materials', '水晶亮面')
        return harness
      },
      /** Loads surfaces and models once for a product, and every opened series puts its first livery on. */
      olderPage: (chance) => open(chance, exteriorEditions.old),
      /** A film is on its way, and the livery that is to lie on it. */
      async liveryOnFilm(chance) {
        const harness = await open(chance)
        await harness.late('materials', '水晶亮面')
        await harness.menu('涂装')
        harness.expectProduct(Livery, harness.editor.menuState.products[0]!, -1)
        return harness
      },
      /** A livery is on its way, and staff are back at the films. */
      async lateLivery(chance) {
        const harness = await open(chance)
        harness.next.picture = late
        await harness.menu('涂装')
        await harness.menu('改色')
        return harness
      },
      /** An air knife is on its way, and the kits lie open. */
      async lateKnife(chance) {
        const harness = await open(chance)
        await harness.menu('套件')
        await harness.tab('前唇')
        await harness.product('刀刃前唇')
        await harness.tab('风刀')
        await harness.late('productParts', '双刃风刀')
        await harness.tab('包围')
        return harness
      },
      /** One part has a colour, and another's is on its way. */
      async mix(chance) {
        const harness = await open(chance)
        await harness.editor.colorMix.open()
        harness.tapCar({ mesh: 'door', parent: 'carBody_diy' })
        await harness.card('赤陶红')
        harness.tapCar({ mesh: 'lip' })
        harness.next.materials = late
        await harness.card('深海蓝')
        return harness
      },
      /** A livery that would end the colour-mix is on its way, and staff are back at that. */
      async liveryOverMix(chance) {
        const harness = await open(chance)
        await harness.editor.colorMix.open()
        await harness.menu('涂装')
        await harness.late('picture', '疾风')
        await harness.menu('改色')
        harness.tapCar({ mesh: 'door', parent: 'carBody_diy' })
        return harness
      },
    },
    leave: ({ ui }) => ui.end(),
    keys: { back: ({ covers }) => covers.find(({ end }) => end)?.end?.() },
    taps: {
      menu({ editor: { edition, menus, menuState }, forget }, pick) {
        if (edition.livery.chosen === 'first') forget(Livery)
        // Half of the time back to the colours.
        void menus.openMenu(pick(2) && pick(menuState.menus.length))
      },
      /** A tab, a brand or a series. */
      list({ editor: { edition, menus, menuState, look, colorMix }, forget }, pick) {
        if (colorMix.isShown) return
        if (edition.livery.chosen === 'first') forget(Livery)
        const { series, brands, menu } = menuState
        // A kit brings its own air knife.
        const tabs = menu!.types.filter(({ id }) => id !== AirKnife || !look.applied.has(BodyKit))
        if (series.length && pick(2)) menus.setSeries(pick(series.length))
        else if (tabs.length > 1 && pick(2))
          void menus.openType(menu!.types.indexOf(tabs[pick(tabs.length)]!))
        else void menus.setBrand(pick(brands.length))
      },
      product({ editor, expectProduct, forget }, pick) {
        const { menus, menuState, look, colorMix } = editor
        const { type, marks, brand } = menuState
        if (colorMix.isShown) {
          forget(Livery, ...PARTS)
          if (colorMix.modes.length) void colorMix.setMode(pick(colorMix.modes.length))
          return
        }
        const product = menuState.products[pick(menuState.products.length)]
        if (!product || !type || menuState.isLoading) return
        const applied = look.shown(type.id)
        const isBrowsing =
          (applied && applied.brand?.id !== brand?.id) || (type.id === WrapFilm && look.pickedColor)
        // A film that is worn comes back in place of one on its way, and out from under what lies on it.
        if (marks.productId === product.id) forget(type.id, ...(type.id === WrapFilm ? ['free', Livery] : []))
        else if (!isDecal(type) && (type.id === Livery || !isBrowsing))
          expectProduct(type.id, product, type.id === Livery ? -1 : 0)
        if (isDecal(type)) forget('mix', ...PARTS)
        void menus.tapProduct(product)
      },
      card({ editor, tapped, words, expectProduct, forgetWhatEndsMix }, pick) {
        const { menuState, colorMix } = editor
        const { part } = colorMix
        const index = pick(menuState.cards.length)
        const card = menuState.cards[index]
        if (!card) return
        if (!colorMix.isShown) expectProduct(menuState.type!.id, menuState.product!, index)
        // Films without a surface of their own can't be laid on a part.
        else if (part && surfaceOf(editor.edition, colorMix.materials[colorMix.material]!, card)) {
          forgetWhatEndsMix()
          tapped.set(part, { stands: () => colorMix.painted.get(part)?.title === card.title, words: words() })
        }
        void editor.applyCard(index)
      },
      free({ editor, tapped, words, forget, forgetWhatEndsMix }, pick) {
        const color = FREE[pick(FREE.length)]!
        if (!editor.isPainting) return
        if (editor.colorMix.isShown) {
          forget(editor.colorMix.part ?? '')
          forgetWhatEndsMix()
        } else tapped.set('free', { stands: () => editor.look.pickedColor === color, words: words() })
        void editor.pickColor(color)
      },
      /** Into the colour-mix, and by its arrow out of it. */
      mix({ editor, forget, tapped, words }) {
        const { colorMix, menuState, look } = editor
        if (colorMix.isShown) {
          forget('mix', ...PARTS)
          return void editor.leaveColorMix()
        }
        if (menuState.type?.id !== WrapFilm || !menuState.products.length) return
        forget(Livery)
        tapped.set('mix', { stands: () => look.isInParts, words: words() })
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
      const isUnderWay = menuState.pending.size + colorMix.pending.size > 0
      return isUnderWay ? undefined : [menuState.marks, colorMix.marks, car.seen()]
    },
    invariants(harness) {
      const { editor, car, handedOver, tapped, words } = harness
      tells(recordOf(harness), car.seen())
      for (const { query, seen } of handedOver)
        tells(JSON.parse(query.content!) as ExteriorShareContent, seen!)
      for (const [surface, { stands, words: before }] of tapped)
        if (before === words()) expect([surface, stands()]).toEqual([surface, true])

      const { menuState, look, colorMix } = editor
      const { type, marks } = menuState
      // The sample shop numbers products after their brands.
      for (const [type, { product, brand }] of look.applied)
        if (type !== Livery) expect([product.type_id, Math.floor(product.id / 10)]).toEqual([type, brand!.id])
      expect(look.applied.has(BodyKit) && look.applied.has(AirKnife)).toBe(false)
      if (colorMix.isShown) expect(menuState.cards).toEqual(cardsOf(colorMix.materials[colorMix.material]!))
      if (!type || colorMix.isShown || isDecal(type)) return
      const applied = look.shown(type.id)
      expect(marks.productId).toBe(applied?.product.id)
      if (menuState.card)
        expect([menuState.productId, menuState.cardIndex]).toEqual([applied?.product.id, applied?.card])
    },
  }))
