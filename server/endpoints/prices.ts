import { BELOW_ZERO, isBelowZero } from '../../src/net/price'
import { defineEndpoints, ApiError, type ShopRequest, withMessage } from '../endpoint'

/** What an account's firm asks for a plan, or for a material of a plan's part. */
interface ShopPrice {
  id: number
  factory: number
  /** What it belongs to: "plan" or "material", then the ids that a request names. */
  thing: string
  /** As it was typed: a number, or the JSON text of a plan's single prices. */
  price: string
}

const prices = (request: Pick<ShopRequest, 'collection'>) => request.collection<ShopPrice>('prices')

/** The shops of a firm see its prices; only the firm itself changes them. */
const firmOf = (request: Pick<ShopRequest, 'requireAccount'>) => request.requireAccount().info.factory?.id

const PLACE = ['category', 'type_id', 'product_id'] as const
const MATERIAL_PLACE = [...PLACE, 'plan_id', 'part_id'] as const
/** A request that leaves a member out means another thing than one that names it. */
const place = (kind: string, body: Record<string, unknown>, names: readonly string[]) =>
  [kind, ...names.map((name) => String(body[name] ?? ''))].join('/')

type Asked = Pick<ShopRequest, 'collection' | 'requireAccount'>

function listed(request: Asked, at: string, ids: unknown) {
  const factory = firmOf(request)
  const own = prices(request)
    .all()
    .filter((entry) => entry.factory === factory)
  return String(ids ?? '')
    .split(',')
    .flatMap((of) => {
      const entry = own.find(({ thing }) => thing === `${at}/${of}`)
      return entry ? [{ id: entry.id, of: Number(of), price: entry.price }] : []
    })
}

/** A plan's prices as the firm has set them part by part. */
export function planPriceOf(request: Asked, product_id: number, planId: number) {
  const [entry] = listed(request, place('plan', { category: 0, product_id }, PLACE), planId)
  return entry && (JSON.parse(entry.price) as Record<string, number>)
}

function set(request: Asked, at: string, of: unknown, typed: unknown): null {
  const { id, info } = request.requireAccount()
  if (info.factory?.id !== id) throw new ApiError(0, '仅工厂账号可以修改价格')
  if (!/^\d+$/.test(String(of))) throw new ApiError(0, '价格所属项目无效')
  const thing = `${at}/${of}`
  const price = String(typed ?? '')
  if (isBelowZero(price)) throw new ApiError(0, BELOW_ZERO)
  const known = prices(request)
    .all()
    .find((entry) => entry.factory === id && entry.thing === thing)
  // An emptied price is none: the catalogue's own counts again.
  if (known && price) prices(request).update(known.id, { price })
  else if (known) prices(request).remove(known.id)
  else if (price) prices(request).insert({ factory: id, thing, price })
  return null
}

/** What a shop asks its customers for a plan, whatever its firm thinks. */
const sales = (request: Pick<ShopRequest, 'collection'>) =>
  request.collection<{ id: number; user_id: number; plan_id: number; price: string }>('salePrices')
const ownSale = (request: Asked, plan: unknown) => {
  const { id } = request.requireAccount()
  return sales(request)
    .all()
    .find(({ user_id, plan_id }) => user_id === id && plan_id === Number(plan))
}

export default defineEndpoints<
  'getPlansPrice' | 'setPlanPrice' | 'getMtlsPrice' | 'setMtlPrice' | 'pricePlan' | 'setPricePlan'
>({
  pricePlan(request) {
    const plan_id = Number(request.body.plan_id)
    return { price: { plan_id, price: ownSale(request, plan_id)?.price ?? null } }
  },
  setPricePlan(request) {
    const { id: user_id } = request.requireAccount()
    const [plan_id, price] = [Number(request.body.plan_id), String(request.body.price ?? '')]
    if (!plan_id || !(Number(price) >= 0)) throw new ApiError(0, '价格无效')
    const known = ownSale(request, plan_id)
    if (known) sales(request).update(known.id, { price })
    else sales(request).insert({ user_id, plan_id, price })
    return withMessage(null, '修改成功')
  },
  getPlansPrice: (request) =>
    listed(request, place('plan', request.body, PLACE), request.body.plan_ids).map(
      ({ of: plan_id, ...entry }) => ({ ...entry, plan_id }),
    ),
  setPlanPrice: (request) =>
    set(request, place('plan', request.body, PLACE), request.body.plan_id, request.body.price),
  getMtlsPrice: (request) =>
    listed(request, place('material', request.body, MATERIAL_PLACE), request.body.third_ids).map(
      ({ of: material_id, ...entry }) => ({ ...entry, material_id }),
    ),
  setMtlPrice: (request) =>
    set(
      request,
      place('material', request.body, MATERIAL_PLACE),
      request.body.material_id,
      request.body.price,
    ),
})
