import { reactive, ref, shallowRef } from 'vue'
import type { FormValues } from '@/net/address'
import type { Ask, AskOptions } from '@/net/ask'
import { BELOW_ZERO_MESSAGE, isBelowZero } from '@/net/price'
import { type ApiFailure, errorMessage, isUnanswered } from '@/net/apiResult'
import type { Commit } from './taskRunner'
import type { EditorUi } from './ui'

/** A price as the shop stored it: a number as text, or the JSON text of a plan's single prices. */
interface StoredPrice {
  id: number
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
  }
  interface ApiParams {
    getPlansPrice: Fields<'product_id' | 'category' | 'type_id' | 'plan_ids'>
    setPlanPrice: Fields<'product_id' | 'category' | 'type_id' | 'plan_id' | 'price'>
    getMtlsPrice: Fields<'product_id' | 'category' | 'type_id' | 'plan_id' | 'part_id' | 'third_ids'>
    setMtlPrice: Fields<
      'product_id' | 'category' | 'type_id' | 'plan_id' | 'part_id' | 'material_id' | 'price'
    >
  }
}

const endpointsByKind = {
  plan: { load: 'getPlansPrice', save: 'setPlanPrice', list: 'plan_ids', entry: 'plan_id' },
  material: { load: 'getMtlsPrice', save: 'setMtlPrice', list: 'third_ids', entry: 'material_id' },
} as const
type Endpoint = (typeof endpointsByKind)[keyof typeof endpointsByKind]['load' | 'save']

interface PricesDeps {
  ask: Ask<Endpoint>
  ui: Pick<EditorUi, 'toast' | 'showLoading'>
  /** Called after a price was changed, because a list or picture made from the look may show the old one. */
  onSaved?(id: number): void
}

/** A list is shown after this time even if its prices are still loading. */
const TIMEOUT_MS = 2000

export interface ShopPrice {
  /** Undefined until the price was loaded from the server. */
  id?: number
  price: string
}

/**
 * Prices that a shop sets itself for plans or materials. They are stored separately from the server's records:
 *
 *     const prices = useShopPrices('plan', { ask, ui })
 *     void prices.load({ product_id, category: 1, type_id: 3 }, plans.map(({ id }) => id))
 *     prices.get(plan.id)?.price
 *
 * Loaded prices stay in the cache when another list is shown. `get` returns an empty price for an entry without one,
 * and undefined if the price wasn't loaded, for example because the request failed.
 */
export function useShopPrices(kind: keyof typeof endpointsByKind, { ask, ui, onSaved }: PricesDeps) {
  const { load, save, list, entry } = endpointsByKind[kind]
  /** Request fields that say which product and type the current list belongs to. */
  const currentScope = shallowRef<FormValues>({})
  const prices = shallowRef(new Map<string, ShopPrice>())
  /** The scope is part of the key, because the same plan or material can have another price for another product. */
  const keyOf = (scope: FormValues, id: number) => `${JSON.stringify(scope)} ${id}`
  const setPrices = (scope: FormValues, entries: (readonly [id: number, price: ShopPrice])[]) =>
    (prices.value = new Map([
      ...prices.value,
      ...entries.map(([id, price]) => [keyOf(scope, id), price] as const),
    ]))
  /** Id of the entry whose price prompt is open. */
  const editing = ref<number>()
  const isSaving = ref(false)

  const toShopPrices = (stored: (StoredPrice | null)[] | null) =>
    (stored ?? []).flatMap((price): [number, ShopPrice][] => {
      if (!price) return []
      const id = (price as unknown as Record<string, number>)[entry]
      // The number 0 becomes an empty text. The texts "0" and "0.00" are kept, because lists show "价格未定" for them.
      return [[Number(id), { id: price.id, price: String(price.price || '') }]]
    })
  /** Loads prices into the cache, also for a list that isn't shown. */
  async function fetchPrices(scope: FormValues, ids: number[], options?: AskOptions) {
    const before = prices.value
    const result = await ask(load, { ...scope, [list]: ids.join(',') }, options)
    if (!result.ok) return result
    const loaded = new Map(toShopPrices(result.data))
    // A price that was saved during the request is newer than the loaded one.
    const isUnchanged = (id: number) => prices.value.get(keyOf(scope, id)) === before.get(keyOf(scope, id))
    setPrices(
      scope,
      ids.filter(isUnchanged).map((id) => [id, loaded.get(id) ?? { price: '' }]),
    )
    return result
  }

  function showError(failure: ApiFailure) {
    const message = errorMessage(failure)
    if (message) ui.toast(message)
  }

  return reactive({
    get: (id: number, scope: FormValues = currentScope.value) => prices.value.get(keyOf(scope, id)),
    editing,
    isSaving,
    /**
     * Opens the price prompt of an entry, after loading its current price if necessary. Without an id it closes the
     * prompt.
     */
    async edit(id?: number) {
      if (id !== undefined && !prices.value.has(keyOf(currentScope.value, id))) {
        const request = new AbortController()
        const closeLoading = ui.showLoading('加载中', 'plain', () => request.abort())
        const result = await fetchPrices(currentScope.value, [id], request)
        closeLoading()
        // A refusal means that there is no price yet.
        if (isUnanswered(result)) return showError(result)
      }
      editing.value = id
    },

    /** Adds prices that another response contained, and makes their list the current one. */
    add(scope: FormValues, entries: [id: number, price: string][]) {
      currentScope.value = scope
      setPrices(
        scope,
        entries.map(([id, price]) => [id, { price }]),
      )
    },

    /**
     * Loads a price if it is missing, because a missing price doesn't mean that there is none. Returns false if there
     * was no response or the session has ended; an error message has been shown then.
     */
    async ensureLoaded(id: number, scope: FormValues, options: AskOptions): Promise<boolean> {
      if (prices.value.has(keyOf(scope, id))) return true
      const result = await fetchPrices(scope, [id], options)
      if (!isUnanswered(result)) return true
      showError(result)
      return false
    },
    /**
     * Loads the prices of a list before it is shown, and waits for them at most `TIMEOUT_MS`. Returns the function that
     * makes this list the current one. Prices that arrive later appear in it, too.
     */
    async prepare(
      scope: FormValues,
      ids: number[],
      { signal }: Pick<AskOptions, 'signal'> = {},
    ): Promise<Commit> {
      const timeout = new Promise((resolve) => {
        setTimeout(resolve, TIMEOUT_MS)
        signal?.addEventListener('abort', resolve)
      })
      if (ids.length) await Promise.race([fetchPrices(scope, ids, { isQuiet: true }), timeout])
      return () => {
        currentScope.value = scope
        editing.value = undefined
      }
    },
    /** Loads the prices of the list on screen. */
    load(scope: FormValues, ids: number[]) {
      currentScope.value = scope
      return fetchPrices(scope, ids, { isQuiet: true })
    },

    /**
     * Saves a price: undefined stands for a text that isn't a number, an empty text removes the price. Returns false if
     * the price wasn't saved. The old price stays then, and an error message is shown unless another price is being
     * saved.
     */
    async save(id: number, price: string | undefined): Promise<boolean> {
      if (isSaving.value) return false
      if (price === undefined || isBelowZero(price)) {
        ui.toast(price === undefined ? '请输入正确的价格' : BELOW_ZERO_MESSAGE)
        return false
      }
      const scope = currentScope.value
      isSaving.value = true
      const result = await ask(save, { ...scope, [entry]: id, price })
      isSaving.value = false
      if (!result.ok) {
        showError(result)
        return false
      }
      setPrices(scope, [[id, { ...prices.value.get(keyOf(scope, id)), price }]])
      if (editing.value === id) editing.value = undefined
      onSaved?.(id)
      ui.toast('设置成功')
      return true
    },
  })
}
export type ShopPrices = ReturnType<typeof useShopPrices>
