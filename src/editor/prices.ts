import { reactive, ref, shallowRef } from 'vue'
import type { Form } from '@/net/address'
import type { Ask, AskOptions } from '@/net/ask'
import { BELOW_ZERO, isBelowZero } from '@/net/price'
import { wordOf } from '@/net/reply'
import type { PutOn } from './taskLine'
import type { EditorUi } from './ui'

/** A price as the shop stored it: a number as text, or the JSON text of a plan's single prices. */
interface StoredPrice {
  id: number
  price: number | string | null
}
export interface SalePrice {
  plan_id: number
  price: number | string | null
}
export interface PlanPriceEntry extends StoredPrice {
  plan_id: number
}
export interface MaterialPriceEntry extends StoredPrice {
  material_id: number
  rename?: string | null
}

declare module '@/net/answers' {
  interface Answers {
    /** Null stands for a plan without a price. */
    getPlansPrice: (PlanPriceEntry | null)[]
    getMtlsPrice: (MaterialPriceEntry | null)[]
    setPlanPrice: null
    setMtlPrice: null
    /** What the shop asks its customers for a plan. */
    pricePlan: { price: SalePrice }
    setPricePlan: null
  }
  interface Requests {
    getPlansPrice: Fields<'product_id' | 'category' | 'type_id' | 'plan_ids'>
    pricePlan: Fields<'plan_id'>
    setPricePlan: Fields<'plan_id' | 'price'>
    setPlanPrice: Fields<'product_id' | 'category' | 'type_id' | 'plan_id' | 'price'>
    getMtlsPrice: Fields<'product_id' | 'category' | 'type_id' | 'plan_id' | 'part_id' | 'third_ids'>
    setMtlPrice: Fields<
      'product_id' | 'category' | 'type_id' | 'plan_id' | 'part_id' | 'material_id' | 'price'
    >
  }
}

const kinds = {
  plan: { load: 'getPlansPrice', save: 'setPlanPrice', list: 'plan_ids', entry: 'plan_id' },
  material: { load: 'getMtlsPrice', save: 'setMtlPrice', list: 'third_ids', entry: 'material_id' },
} as const
type Endpoint = (typeof kinds)[keyof typeof kinds]['load' | 'save']

interface Around {
  ask: Ask<Endpoint>
  ui: Pick<EditorUi, 'toast'>
  /** Something has another price than what was made of the look says. */
  onSaved?(id: number): void
}

interface ShopPrice {
  /** Known once the server has told it. */
  id?: number
  price: string
}

/**
 * Prices that a shop sets itself for the plans or materials on offer. They stand beside the server's records:
 *
 *     const prices = useShopPrices('plan', { ask, ui })
 *     void prices.load({ product_id, category: 1, type_id: 3 }, plans.map(({ id }) => id), task)
 *     prices.of(plan.id)?.price
 *
 * A refused or lost answer leaves things without a price and holds nothing back.
 */
export function useShopPrices(kind: keyof typeof kinds, { ask, ui, onSaved }: Around) {
  const { load, save, list, entry } = kinds[kind]
  /** What the list on offer belongs to, as every request tells it. */
  let place: Form = {}
  const prices = shallowRef(new Map<number, ShopPrice>())
  /** The thing whose price is being typed. */
  const editing = ref<number>()
  const isSaving = ref(false)

  const askFor = (of: Form, ids: number[], limits?: AskOptions) =>
    ask(load, { ...of, [list]: ids.join(',') }, limits)
  const read = (stored: (StoredPrice | null)[] | null) =>
    (stored ?? []).flatMap((price): [number, ShopPrice][] => {
      if (!price) return []
      const id = (price as unknown as Record<string, number>)[entry]
      return [[Number(id), { id: price.id, price: String(price.price ?? '') }]]
    })

  /** Asks for the prices of a list that isn't on screen yet; what comes back shows them with it. */
  async function prepare(of: Form, ids: number[], limits?: AskOptions): Promise<PutOn> {
    const answer = ids.length ? await askFor(of, ids, limits) : undefined
    const entries = answer?.ok ? read(answer.data) : []
    return () => {
      place = of
      prices.value = new Map(entries)
      editing.value = undefined
    }
  }

  return reactive({
    of: (id: number) => prices.value.get(id),
    editing,
    isSaving,
    /** Opens the prompt for a thing's price; without an id it closes. */
    edit: (id?: number) => (editing.value = id),

    /** Takes over prices that came with the things themselves. */
    know(of: Form, entries: [id: number, price: string][]) {
      place = of
      prices.value = new Map(entries.map(([id, price]) => [id, { price }]))
    },

    prepare,
    /**
     * The same for a list that is on screen. Lists of the same place add to each other: what is known stays known. A
     * thing without a price has an empty one from then on; without an answer it stays unknown.
     */
    async load(of: Form, ids: number[], limits?: AskOptions) {
      const isAtPlace = () => JSON.stringify(of) === JSON.stringify(place)
      if (!isAtPlace()) prices.value = new Map()
      place = of
      const before = prices.value
      const answer = await askFor(of, ids, limits)
      if (!answer.ok || !isAtPlace()) return answer
      const told = new Map(read(answer.data))
      const next = new Map(prices.value)
      for (const id of ids)
        // What was set meanwhile is newer.
        if (next.get(id) === before.get(id)) next.set(id, told.get(id) ?? { price: '' })
      prices.value = next
      return answer
    },

    /** False, with a word to staff, when the server didn't take it: the old price stays. */
    async save(id: number, price: string): Promise<boolean> {
      if (isSaving.value) return false
      if (isBelowZero(price)) {
        ui.toast(BELOW_ZERO)
        return false
      }
      const of = place
      isSaving.value = true
      const answer = await ask(save, { ...of, [entry]: id, price })
      isSaving.value = false
      if (!answer.ok) {
        const word = wordOf(answer)
        if (word) ui.toast(word)
        return false
      }
      if (place === of) prices.value = new Map(prices.value).set(id, { ...prices.value.get(id), price })
      if (editing.value === id) editing.value = undefined
      onSaved?.(id)
      ui.toast('设置成功')
      return true
    },
  })
}
export type ShopPrices = ReturnType<typeof useShopPrices>
