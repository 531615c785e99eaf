import { reactive, ref, shallowRef } from 'vue'
import type { Form } from '@/net/address'
import type { Ask, AskOptions } from '@/net/ask'
import { BELOW_ZERO, isBelowZero } from '@/net/price'
import { type ApiFailure, errorMessage } from '@/net/apiResult'
import type { Commit } from './taskRunner'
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

declare module '@/net/apiTypes' {
  interface ApiData {
    /** Null stands for a plan without a price. */
    getPlansPrice: (PlanPriceEntry | null)[]
    getMtlsPrice: (MaterialPriceEntry | null)[]
    setPlanPrice: null
    setMtlPrice: null
    /** What the shop asks its customers for a plan. */
    pricePlan: { price: SalePrice }
    setPricePlan: null
  }
  interface ApiParams {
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

interface PricesDeps {
  ask: Ask<Endpoint>
  ui: Pick<EditorUi, 'toast' | 'showLoading'>
  /** Something has another price than what was made of the look says. */
  onSaved?(id: number): void
}

/** So long a list waits for its prices. */
const TIMEOUT_MS = 2000

export interface ShopPrice {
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
 * Nothing waits for them long, and a page that is covered meanwhile stays so. What is known stays known, also while
 * another list is on offer. A thing without a price has an empty one; where no answer came, or a refusal, it has none at
 * all.
 */
export function useShopPrices(kind: keyof typeof kinds, { ask, ui, onSaved }: PricesDeps) {
  const { load, save, list, entry } = kinds[kind]
  /** What the list on offer belongs to, as every request tells it. */
  const place = shallowRef<Form>({})
  const prices = shallowRef(new Map<string, ShopPrice>())
  /** The same thing may cost something else in another place. */
  const keyOf = (at: Form, id: number) => `${JSON.stringify(at)} ${id}`
  const put = (at: Form, entries: (readonly [id: number, price: ShopPrice])[]) =>
    (prices.value = new Map([
      ...prices.value,
      ...entries.map(([id, price]) => [keyOf(at, id), price] as const),
    ]))
  /** The thing whose price is being typed. */
  const editing = ref<number>()
  const isSaving = ref(false)

  const read = (stored: (StoredPrice | null)[] | null) =>
    (stored ?? []).flatMap((price): [number, ShopPrice][] => {
      if (!price) return []
      const id = (price as unknown as Record<string, number>)[entry]
      return [[Number(id), { id: price.id, price: String(price.price ?? '') }]]
    })
  /** Asks for the prices of some things, whatever is on offer. */
  async function fetchPrices(at: Form, ids: number[], limits?: AskOptions) {
    const before = prices.value
    const answer = await ask(load, { ...at, [list]: ids.join(',') }, limits)
    if (!answer.ok) return answer
    const told = new Map(read(answer.data))
    // What was set meanwhile is newer.
    const isOld = (id: number) => prices.value.get(keyOf(at, id)) === before.get(keyOf(at, id))
    put(
      at,
      ids.filter(isOld).map((id) => [id, told.get(id) ?? { price: '' }]),
    )
    return answer
  }

  function tell(failed: ApiFailure) {
    const word = errorMessage(failed)
    if (word) ui.toast(word)
  }

  return reactive({
    get: (id: number, at: Form = place.value) => prices.value.get(keyOf(at, id)),
    editing,
    isSaving,
    /** Opens the prompt for a thing's price, which shows what a new one would replace; without an id it closes. */
    async edit(id?: number) {
      if (id !== undefined && !prices.value.has(keyOf(place.value, id))) {
        const asking = new AbortController()
        const closeLoading = ui.showLoading('加载中', 'plain', () => asking.abort())
        const answer = await fetchPrices(place.value, [id], asking)
        closeLoading()
        if (!answer.ok) return tell(answer)
      }
      editing.value = id
    },

    /** Takes over prices that came with the things themselves. */
    add(at: Form, entries: [id: number, price: string][]) {
      place.value = at
      put(
        at,
        entries.map(([id, price]) => [id, { price }]),
      )
    },

    /** Asks once more for a price that never came: unknown isn't none. False, with a word to staff, when it still doesn't. */
    async ensureLoaded(id: number, at: Form, limits: AskOptions): Promise<boolean> {
      if (prices.value.has(keyOf(at, id))) return true
      const answer = await fetchPrices(at, [id], limits)
      if (answer.ok || answer.reason === 'refused') return true
      tell(answer)
      return false
    },
    /**
     * Asks for the prices of a list that isn't on screen yet; what comes back shows them with it. Late ones show up in
     * it by themselves.
     */
    async prepare(at: Form, ids: number[], { signal }: Pick<AskOptions, 'signal'> = {}): Promise<Commit> {
      const waited = new Promise((resolve) => {
        setTimeout(resolve, TIMEOUT_MS)
        signal?.addEventListener('abort', resolve)
      })
      if (ids.length) await Promise.race([fetchPrices(at, ids, { isQuiet: true }), waited])
      return () => {
        place.value = at
        editing.value = undefined
      }
    },
    /** The same for a list that is on screen. */
    load(at: Form, ids: number[]) {
      place.value = at
      return fetchPrices(at, ids, { isQuiet: true })
    },

    /**
     * Undefined stands for a text that isn't a number; an empty text removes the price. False, with a message to staff,
     * when the price wasn't saved: the old one stays.
     */
    async save(id: number, price: string | undefined): Promise<boolean> {
      if (isSaving.value) return false
      if (price === undefined || isBelowZero(price)) {
        ui.toast(price === undefined ? '请输入正确的价格' : BELOW_ZERO)
        return false
      }
      const at = place.value
      isSaving.value = true
      const answer = await ask(save, { ...at, [entry]: id, price })
      isSaving.value = false
      if (!answer.ok) {
        tell(answer)
        return false
      }
      put(at, [[id, { ...prices.value.get(keyOf(at, id)), price }]])
      if (editing.value === id) editing.value = undefined
      onSaved?.(id)
      ui.toast('设置成功')
      return true
    },
  })
}
export type ShopPrices = ReturnType<typeof useShopPrices>
