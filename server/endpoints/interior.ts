/*
 * Serves the interior editor in two parts. The first reads plans, parts, colors and hues of a car
 * from the shop tables, where packages are looked up along with ordinary plans. The second keeps
 * what users save: plans, and colors that belong to a plan through `plan_id`. Every change to a
 * saved record first goes through `ownPlan` or `ownColor`, which check the owner, and a saved
 * color can point to a share.
 */
import type {
  ColorSystem,
  DiyMaterial,
  DiyPartChild,
  VrAttrs,
  VrParts,
} from '../../src/features/interior/types'
import { defineEndpoints, ApiError, type ShopRequest, withMessage } from '../endpoint'
import { attributes } from '../shop/attributes'
import { packageHues, packagePlanLists, packageParts } from '../shop/packageRecords'
import {
  findPlan,
  planListsOf,
  partsAndOthers,
  planHues,
  planTree,
  schemesOf,
  separateHues,
} from '../shop/plans'
import { ownShare, shares } from './share'
import { cutSchemes, pictures } from './uploads'

/**
 * A saved plan belongs to one account and one car. Its `user_id` is taken from the session, never
 * from the body.
 */
interface UserPlan {
  id: number
  user_id: number
  product_id: number
  title: string
  image_path: string
  plan_series_id: number
  /** Position among pinned plans. 0: not pinned. */
  sort: number
}
/**
 * Deleting the plan deletes its colors too. `share_id` is null until `editUserPlanColor` sets it.
 */
export interface UserColor {
  id: number
  user_id: number
  plan_id: number
  title: string
  imgs: string
  /** Id of the share that contains the look. */
  share_id: number | null
}

const plans = (request: ShopRequest) => request.collection<UserPlan>('userPlans')
const colors = (request: ShopRequest) => request.collection<UserColor>('userColors')
/**
 * "4,7" gives two ids. A missing value gives one empty id rather than an empty list, so callers
 * still look it up.
 */
const ids = (value: unknown) => String(value ?? '').split(',')

/**
 * A missing plan and one of another account get the same error: without a plan, `plan?.user_id` is
 * undefined and differs from the account's id.
 */
function ownPlan(request: ShopRequest, id: unknown): UserPlan {
  const account = request.requireAccount()
  const plan = plans(request).get(String(id))
  if (plan?.user_id !== account.id) throw new ApiError(0, '方案不存在')
  return plan
}
function ownColor(request: ShopRequest, id: unknown): UserColor {
  // The owner is not compared here but through the plan, so a color is only reachable while its
  // plan exists.
  const color = colors(request).get(String(id))
  if (!color) throw new ApiError(0, '色卡不存在')
  ownPlan(request, color.plan_id)
  return color
}
/**
 * Outer spaces do not count towards the limit and are not stored. The length counts UTF-16 units,
 * so most emoji count as two or more.
 */
function title(request: ShopRequest): string {
  const text = String(request.body.title ?? '').trim()
  if (!text || text.length > 10) throw new ApiError(0, '名称为1到10个字')
  return text
}
/** Returns a series of plans with its group, or null if the car has no such series. */
function seriesOf(productId: number, id: number) {
  // The destructuring separates `child` from the group, which can then be returned without its
  // series.
  for (const { child, ...parent } of planTree(productId))
    if (child.some((series) => series.id === id))
      return { id, parent: { id: parent.id, title: parent.title } }
  return null
}
/** Throws if the data is missing because the car is unknown. */
const requireFound = <T>(data: T | undefined): T => {
  // Only `undefined` counts as missing. An empty list passes and is returned.
  if (data === undefined) throw new ApiError(0, '未找到该车型')
  return data
}
/** Returns the id of the requested plan. Throws if the plan belongs to another product. */
function requirePlan({ product_id, plan_id }: ShopRequest['body']): number {
  // An unknown plan has no car, so the comparison fails and it gets the same error as a plan of
  // another car.
  return requireFound(findPlan(Number(plan_id))?.car.id === Number(product_id) ? Number(plan_id) : undefined)
}

export default defineEndpoints<
  | 'getVrPlan'
  | 'getVrPartsAndOthers'
  | 'getVrColors'
  | 'getPlanHue'
  | 'getPlanHue2'
  | 'getVrAttrs'
  | 'getPlanList'
  | 'getUserPlans'
  | 'getUserPlanColors'
  | 'createUserPlan'
  | 'createUserPlanColor'
  | 'editUserPlanColor'
  | 'deleteUserPlan'
  | 'deleteUserPlanColor'
  | 'setTopUserPlan'
>({
  getVrPlan: ({ body }) => planTree(Number(body.product_id)),
  async getVrPartsAndOthers({ body, fileSize }) {
    const id = Number(body.product_id)
    // A package takes precedence. Ordinary parts are looked up only if there is none for this
    // product.
    const data: VrParts = requireFound(packageParts(id) ?? partsAndOthers(id, Number(body.plan_id)))
    const { model_path } = data.product ?? {}
    // Without a model there is no file to measure, so the data is returned without `model_size`.
    // Otherwise the size goes into copied objects, which leaves the looked-up data unchanged.
    if (!model_path) return data
    return { ...data, product: { ...data.product, model_size: await fileSize(model_path) } }
  },
  getVrColors: (request) => schemesOf(requirePlan(request.body), cutSchemes(request)),
  getPlanHue({ body }) {
    // An empty result means that the plan id is not that of a package with hues; the hues of
    // ordinary plans are then used.
    const zones = packageHues(Number(body.plan_id))
    return zones.length > 0 ? zones : separateHues(Number(body.plan_id), Number(body.is_color_series) === 1)
  },
  getPlanHue2({ body }) {
    const list = planHues(requirePlan(body))
    // The response changes its form here: an object with `list` if there are hues, otherwise a
    // bare empty array.
    return list.length > 0 ? { list } : []
  },
  getVrAttrs({ body }) {
    // Called only for its check; the result is not needed.
    requirePlan(body)
    return attributes(body) as unknown as VrAttrs<DiyPartChild | DiyMaterial | ColorSystem>
  },
  getPlanList({ body }) {
    const [plan, scheme] = [Number(body.plan_id), Number(body.color_id)]
    // Lists of packages come before those of ordinary plans.
    return { list: [...packagePlanLists(scheme), ...planListsOf(Number(body.product_car_id), plan, scheme)] }
  },

  getUserPlans(request) {
    const { id } = request.requireAccount()
    const product = Number(request.body.product_id)
    // Pinned plans come first, the latest pinned on top, then the rest from the highest id down.
    // Sort values 2, 1, 0, 0 with ids 3, 8, 9, 4 stay in that order. `planSeries` is null if the
    // car has no such series.
    return plans(request)
      .all()
      .filter((plan) => plan.user_id === id && plan.product_id === product)
      .sort((a, b) => b.sort - a.sort || b.id - a.id)
      .map((plan) => ({ ...plan, planSeries: seriesOf(product, plan.plan_series_id) }))
  },
  getUserPlanColors(request) {
    const plan = ownPlan(request, request.body.plan_id)
    return colors(request)
      .all()
      .filter((color) => color.plan_id === plan.id)
      .map((color) => {
        // A color without a share, and one whose share is no longer found, both end up with
        // `shareInfo` null.
        const share = color.share_id === null ? undefined : shares(request).get(color.share_id)
        return { ...color, shareInfo: share ? { content: share.content } : null }
      })
  },
  createUserPlan(request) {
    const account = request.requireAccount()
    // `image` is the id of an uploaded picture, which must belong to the same account. Its path is
    // stored without the leading slash: "/a/b.jpg" becomes "a/b.jpg".
    const cover = pictures(request).get(String(request.body.image))
    if (cover?.user_id !== account.id) throw new ApiError(0, '封面图不存在')
    const { id } = plans(request).insert({
      user_id: account.id,
      product_id: Number(request.body.product_id),
      title: title(request),
      image_path: cover.path.replace(/^\//, ''),
      plan_series_id: Number(request.body.plan_series_id),
      sort: 0,
    })
    return { id }
  },
  createUserPlanColor(request) {
    const plan = ownPlan(request, request.body.plan_id)
    const imgs = String(request.body.imgs ?? '')
    // The owner is copied from the plan that was just checked. `title` throws before `insert`
    // runs, so an invalid name leaves no record.
    const { id } = colors(request).insert({
      user_id: plan.user_id,
      plan_id: plan.id,
      title: title(request),
      imgs,
      share_id: null,
    })
    return { id }
  },
  editUserPlanColor(request) {
    const color = ownColor(request, request.body.id)
    // `ownShare` runs before `update`; if it throws, the color keeps its old share.
    colors(request).update(color.id, { share_id: ownShare(request, request.body.share_id).id })
    return null
  },
  deleteUserPlan(request) {
    // All ids are checked before anything is deleted. With "4,7", where 7 belongs to someone else,
    // plan 4 stays as well.
    const plansToDelete = ids(request.body.ids).map((id) => ownPlan(request, id))
    for (const plan of plansToDelete) {
      // Colors go with their plan. Left behind, they could not be deleted any more, since
      // `ownColor` needs the plan.
      for (const color of colors(request).all())
        if (color.plan_id === plan.id) colors(request).remove(color.id)
      plans(request).remove(plan.id)
    }
    return withMessage(null, '删除成功')
  },
  deleteUserPlanColor(request) {
    // As with plans, one invalid id stops the request before the first deletion.
    const colorsToDelete = ids(request.body.ids).map((id) => ownColor(request, id))
    for (const color of colorsToDelete) colors(request).remove(color.id)
    return withMessage(null, '删除成功')
  },
  setTopUserPlan(request) {
    const plan = ownPlan(request, request.body.user_plan_id)
    // The 0 is the result when there are no plans, where `Math.max` alone would give -Infinity.
    // The maximum covers the plans of all accounts, which does no harm because only the order
    // within one account's list matters.
    const highest = Math.max(
      0,
      ...plans(request)
        .all()
        .map(({ sort }) => sort),
    )
    // With 3 as the highest value, a newly pinned plan gets 4 and moves to the top without
    // changing the others. Any `top` other than 1 unpins it.
    plans(request).update(plan.id, { sort: Number(request.body.top) === 1 ? highest + 1 : 0 })
    return null
  },
})
