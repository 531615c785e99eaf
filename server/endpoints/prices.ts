import { BELOW_ZERO_MESSAGE, isBelowZero } from '../../src/net/price'
import { defineEndpoints, ApiError, type ShopRequest } from '../endpoint'

/** Price that a firm has set for a plan, or for a material of one of its parts. */
interface ShopPrice {
  id: number
  factory: number
  /** Key of what is priced: "plan" or "material", then the ids from the request, joined with "/". */
  thing: string
  /** Text as entered: a number, or JSON with one price for each part of a plan. */
  price: string
}

const prices = (request: Pick<ShopRequest, 'collection'>) => request.collection<ShopPrice>('prices')

/** Id of the account's firm. All shops of a firm see its prices, but only the firm's own account may change them. */
const firmIdOf = (request: Pick<ShopRequest, 'requireAccount'>) => request.requireAccount().info.factory?.id

const PLAN_KEYS = ['category', 'type_id', 'product_id'] as const
const MATERIAL_KEYS = [...PLAN_KEYS, 'plan_id', 'part_id'] as const
/** Builds the beginning of a price's key. A missing field counts as empty, so it gives another key than a set one. */
const keyPrefix = (kind: string, body: Record<string, unknown>, fields: readonly string[]) =>
  [kind, ...fields.map((field) => String(body[field] ?? ''))].join('/')

type PriceRequest = Pick<ShopRequest, 'collection' | 'requireAccount'>

/** Returns the firm's prices for a comma-separated list of ids. Entries without a price are left out. */
function findPrices(request: PriceRequest, prefix: string, ids: unknown) {
  const firmId = firmIdOf(request)
  const firmPrices = prices(request)
    .all()
    .filter((entry) => entry.factory === firmId)
  return String(ids ?? '')
    .split(',')
    .flatMap((id) => {
      const entry = firmPrices.find(({ thing }) => thing === `${prefix}/${id}`)
      return entry ? [{ id: entry.id, itemId: Number(id), price: entry.price }] : []
    })
}

/** Returns the prices that the firm has set for the parts of a plan, or undefined if there are none. */
export function planPriceOf(request: PriceRequest, product_id: number, planId: number) {
  const [entry] = findPrices(request, keyPrefix('plan', { category: 0, product_id }, PLAN_KEYS), planId)
  return entry && (JSON.parse(entry.price) as Record<string, number>)
}

/** Stores, changes or removes a price. Throws if the account isn't the firm's own or the price is invalid. */
function setPrice(request: PriceRequest, prefix: string, itemId: unknown, input: unknown): null {
  const { id, info } = request.requireAccount()
  if (info.factory?.id !== id) throw new ApiError(0, '仅工厂账号可以修改价格')
  if (!/^\d+$/.test(String(itemId))) throw new ApiError(0, '价格所属项目无效')
  const thing = `${prefix}/${itemId}`
  const price = String(input ?? '')
  if (isBelowZero(price)) throw new ApiError(0, BELOW_ZERO_MESSAGE)
  const existing = prices(request)
    .all()
    .find((entry) => entry.factory === id && entry.thing === thing)
  // An empty price removes the record, so that the price of the catalogue applies again.
  if (existing && price) prices(request).update(existing.id, { price })
  else if (existing) prices(request).remove(existing.id)
  else if (price) prices(request).insert({ factory: id, thing, price })
  return null
}

export default defineEndpoints<'getPlansPrice' | 'setPlanPrice' | 'getMtlsPrice' | 'setMtlPrice'>({
  getPlansPrice: (request) =>
    findPrices(request, keyPrefix('plan', request.body, PLAN_KEYS), request.body.plan_ids).map(
      ({ itemId: plan_id, ...entry }) => ({ ...entry, plan_id }),
    ),
  setPlanPrice: (request) =>
    setPrice(request, keyPrefix('plan', request.body, PLAN_KEYS), request.body.plan_id, request.body.price),
  getMtlsPrice: (request) =>
    findPrices(request, keyPrefix('material', request.body, MATERIAL_KEYS), request.body.third_ids).map(
      ({ itemId: material_id, ...entry }) => ({ ...entry, material_id }),
    ),
  setMtlPrice: (request) =>
    setPrice(
      request,
      keyPrefix('material', request.body, MATERIAL_KEYS),
      request.body.material_id,
      request.body.price,
    ),
})
