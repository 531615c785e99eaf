/*
 * Answers the store center's requests: profile, agent lookup, order list, cancelling and closing
 * an account. Text from a request body mostly passes through `text`, and a failed check throws an
 * `ApiError`, so the writes come last in each method. Accounts, pictures, orders and shares are
 * separate collections joined by id here: `profileOf` turns photo ids into paths, and
 * `orderRecord` takes price, cover and titles from the order's share. An agent is an ordinary
 * account of `userType` 2, which `findAgent` looks up both for a preview and for saving a profile.
 */
import type { UserInfo } from '../../src/net/types'
import type { ProductOrder } from '../../src/features/store/types'
import { type Account, defineEndpoints, ApiError, type ShopRequest, withMessage } from '../endpoint'
import { scanCodeDataUrl } from '../pictures/scanCode'
import { accountsOf, requireSignedIn } from '../sessions'
import { type OrderRecord, orders, ownOrder } from './orders'
import { checkCode, phoneOf } from './session'
import { shares, totalOf } from './share'
import { pictures } from './uploads'

const ORDERS_PER_PAGE = 10

/** Titles of the product lines in the order list. */
const LINE_TITLES: Record<string, string> = {
  vr: '内饰 VR 定制',
  '3d': '外观改色',
  '3dVR': '内外一体',
  zd: '座套定制',
  jd: '脚垫定制',
  wxd: '尾箱垫定制',
  bt: '方向盘套',
  yx: '整装方案',
}

/**
 * Null and undefined become an empty text, and numbers become their digits. Spaces are trimmed
 * before the cut, so they don't use up the length.
 */
const text = (value: unknown, maxLength = 200) =>
  String(value ?? '')
    .trim()
    .slice(0, maxLength)

/** The profile with the paths of its photos. Accounts store only their ids. */
function profileOf(request: ShopRequest, { info }: Account): UserInfo {
  // An id without a picture record adds nothing, because `flatMap` drops the empty array.
  const paths = text(info.photos)
    .split(',')
    .flatMap((id) => pictures(request).get(id)?.path ?? [])
  // Two or more photos give an array, a single one gives a plain text, and none gives an empty
  // text.
  return { ...info, photos_url: paths.length > 1 ? paths : (paths[0] ?? '') }
}

/** Finds an agent by phone number or account id. Throws if there is none, or if it is the shop itself. */
function findAgent(request: ShopRequest, phoneOrId: unknown): Account {
  const code = text(phoneOrId)
  // An empty code must stop here, or it would match an agent whose phone is an empty text.
  if (!code) throw new ApiError(0, '请填写代理商号码')
  const agent = accountsOf(request.collection)
    .all()
    .find(({ id, info, userType }) => userType === 2 && (info.phone === code || String(id) === code))
  if (!agent?.registered) throw new ApiError(0, '未找到该代理商')
  if (agent.id === request.account?.id) throw new ApiError(0, '不能填写自己的门店')
  return agent
}

/** Returns the photo ids of a request. Throws unless the account has uploaded them or has them in its profile already. */
function ownPhotos(request: ShopRequest, { id, info }: Account): string {
  // Empty entries are dropped, so a request without photos passes the check and clears the list.
  const ids = text(request.body.photos, 2000).split(',').filter(Boolean)
  const current = text(info.photos).split(',')
  if (!ids.every((photo) => current.includes(photo) || pictures(request).get(photo)?.user_id === id))
    throw new ApiError(0, '照片不存在，请重新上传')
  return ids.join(',')
}

/**
 * The Swedish locale writes year-month-day and a 24-hour clock: 0 ms becomes "1970-01-01 08:00" in
 * Shanghai.
 */
const timeText = (ms: number) =>
  new Date(ms).toLocaleString('sv-SE', { timeZone: 'Asia/Shanghai', dateStyle: 'short', timeStyle: 'short' })

function orderRecord(request: ShopRequest, order: OrderRecord): ProductOrder {
  const share = shares(request).get(order.share_id)
  // If the share can't be found, the look is empty: the order is still listed, with price 0, no
  // cover and no share.
  const look = JSON.parse(share?.content ?? '{}') as Record<string, string | number | undefined>
  return {
    order_no: order.order_no,
    status: order.state,
    price: totalOf(look) ?? 0,
    cover_url: look.merge_img ? new URL(String(look.merge_img), request.origin).href : '',
    create_time_text: timeText(order.created),
    remark: order.remark,
    share: share && {
      type_title: text(look.plan_title || look.planTitle),
      category_text: LINE_TITLES[String(look.columnAuth)] ?? '定制方案',
    },
  }
}

/** Endpoints of the store center. Shops with an incomplete or rejected profile may use them too, to correct it. */
export default defineEndpoints<
  | 'userInfo'
  | 'userInfoUpdate'
  | 'userInfoQrcode'
  | 'agentInfo'
  | 'orderPlist'
  | 'orderCancel'
  | 'removeAccount'
>({
  userInfo: (request) => profileOf(request, requireSignedIn(request)),

  /** The sample shop approves every profile at once. */
  userInfoUpdate(request) {
    const account = requireSignedIn(request)
    const { body } = request
    const phone = phoneOf(request)
    const accounts = accountsOf(request.collection)
    const agent = findAgent(request, body.agent_phone)
    const { info } = account
    // The profile keeps a copy of the agent's phone from the last save, so an agent who has
    // changed numbers since counts as a change too.
    const isUnchanged = phone === info.phone && agent.info.phone === info.parent?.phone
    // A code is required for a new phone or agent and after a rejected review. One that was sent
    // without need is still checked.
    if (!isUnchanged || account.review === 'failed' || body.verify) checkCode(body.verify)
    if (accounts.all().some((other) => other.id !== account.id && other.info.phone === phone))
      throw new ApiError(0, '该手机号已被其他账号使用')
    const names = { company: text(body.company, 40), realname: text(body.realname, 20) }
    if (!names.company) throw new ApiError(0, '请填写门店名称')
    // `ownPhotos` runs while this argument is built, so an invalid photo throws before anything is
    // saved. Spreading `info` first keeps the fields that the form doesn't contain.
    accounts.update(account.id, {
      registered: 1,
      review: 'passed',
      info: {
        ...info,
        ...names,
        phone,
        address: text(body.address),
        address_parse: text(body.address_parse),
        location: text(body.location, 60),
        photos: ownPhotos(request, account),
        audit_remark: '',
        parent: { phone: agent.info.phone, realname: agent.info.realname ?? '', company: agent.info.company },
      },
    })
    return withMessage(null, '保存成功')
  },

  async userInfoQrcode(request) {
    const { id } = requireSignedIn(request)
    // The code is the account id, which `findAgent` accepts in place of a phone number.
    return { qrcode: await scanCodeDataUrl(`${request.origin}/phone?code=${id}`) }
  },

  agentInfo(request) {
    requireSignedIn(request)
    const { company, realname = '', factory } = findAgent(request, request.body.phone).info
    return {
      company,
      realname,
      factory: { company: factory?.company, realname: factory?.realname },
      parent: { company },
    }
  },

  orderPlist(request) {
    const { id } = requireSignedIn(request)
    // Several states can be asked for at once: "1,3" gives [1, 3]. A missing status gives [0],
    // because an empty text converts to 0.
    const states = text(request.body.status).split(',').map(Number)
    const page = Math.max(1, Number(request.body.page) || 1)
    // Newest orders come first. The id settles equal times, so an order keeps its place from page
    // to page.
    const found = orders(request)
      .all()
      .filter((order) => order.user_id === id && states.includes(order.state))
      .sort((a, b) => b.created - a.created || b.id - a.id)
    // With 23 orders, page 3 holds the last three and `last_page` is 3. An empty list still has
    // one page.
    return {
      list: {
        data: found
          .slice((page - 1) * ORDERS_PER_PAGE, page * ORDERS_PER_PAGE)
          .map((order) => orderRecord(request, order)),
        last_page: Math.max(1, Math.ceil(found.length / ORDERS_PER_PAGE)),
      },
    }
  },

  orderCancel(request) {
    const { id, state } = ownOrder(request, request.body.order_no)
    if (state === -1) throw new ApiError(0, '订单已取消')
    if (state === 6 || state === 8) throw new ApiError(0, '订单已开始生产，无法取消')
    // The record stays and only its state changes, so the order can still be listed under -1.
    orders(request).update(id, { state: -1 })
    return withMessage(null, '订单已取消')
  },

  async removeAccount(request) {
    const { id, info } = requireSignedIn(request)
    if (request.body.phone !== info.phone) throw new ApiError(0, '手机号与当前账号不符')
    checkCode(request.body.verify)
    await request.removeAccount(id)
    return withMessage(null, '账号已注销')
  },
})
