import { readFile } from 'node:fs/promises'
import {
  decodedPlanList,
  type EditorShareContent,
  type ExteriorShareContent,
  KitType,
  type PartGroup,
} from '../../src/features/share/content'
import { editorList } from '../../src/features/share/editorLists'
import { bodyRow, exteriorRows, interiorGroups, priceRows } from '../../src/features/share/exteriorList'
import { INTERIOR_LIST, type ListCell, listRow } from '../../src/features/share/listRows'
import { definePages, type PageRequest } from '../endpoint'
import { orders, pay } from '../endpoints/orders'
import { shares, totalOf } from '../endpoints/share'
import { html, phonePage } from '../html'
import { accountsOf } from '../sessions'

/** Fields of a shared look that customers see. Each kind of look has other ones, so all are optional. */
interface SharedLook {
  columnAuth?: string
  type?: string
  merge_img?: string
  plan_title?: string
  planTitle?: string
  brand_car_title?: string
  car_title?: string
  /** Title of a trunk mat's shape. */
  bx_title?: string
  color_title?: string
  planColor?: string
  price?: number | string
  /** Price of an exterior look. */
  totalPrice?: number | string
  list_arr?: PartGroup[]
  /** HTML of the plan list. URI-encoded, unless the app's list page has stored it again. */
  planList?: string
  userInfo?: { company?: string; phone?: string }
}

const notFoundPage = (text: string) => ({
  status: 404,
  body: phonePage(text, html`<p class="middle quiet">${text}</p>`),
})

/**
 * Shows the plan list in a frame without scripts that is as high as its content. Only text without tags is decoded:
 * decoding markup a second time would damage its "%" characters.
 */
const planListFrame = (planList: string) => html`
  <iframe
    sandbox="allow-same-origin"
    srcdoc="${`<link rel="stylesheet" href="/share_web/look.css">${planList.includes('<') ? planList : decodedPlanList(planList)}`}"
    onload="this.style.height = this.contentDocument.documentElement.scrollHeight + 'px'"
    title="清单"
  ></iframe>
`

/** Removes the plan list from interior looks, unless the share is a plan list: it may belong to another plan. */
const withoutForeignPlanList = (look: SharedLook): SharedLook =>
  look.columnAuth === 'vr' && look.type !== 'planList'
    ? { ...look, planList: undefined, planColor: undefined }
    : look

/** List types of the 2D editors' looks, by product line. */
const KIT_TYPES: Record<string, KitType | undefined> = {
  zd: KitType.seat,
  jd: KitType.floor,
  bt: KitType.wheel,
  yx: KitType.wholeInterior,
}

function groupsOf(look: SharedLook): { title?: string; rows: ListCell[][] }[] {
  const list_arr = Array.isArray(look.list_arr) ? look.list_arr : []
  if (isExterior(look)) return exteriorGroups(look)
  const type = KIT_TYPES[look.columnAuth ?? '']
  if (type === undefined) {
    const rowsOf = ({ child = [] }: PartGroup) =>
      child.filter((choice) => choice.attr_title3).map((choice) => listRow(choice, INTERIOR_LIST))
    return list_arr.filter(({ show }) => show).map((part) => ({ title: part.title, rows: rowsOf(part) }))
  }
  const { groups, line } = editorList({ ...look, list_arr } as EditorShareContent, type, 'stored')
  return groups.filter(({ rows }) => rows.length).map(({ title = line, rows }) => ({ title, rows }))
}

const isExterior = (look: object): look is Partial<ExteriorShareContent> =>
  'columnAuth' in look && ['3d', '3dVR'].includes(look.columnAuth as string)

/** Rows of the exterior list: the priced parts with their brands, or the products if there are no prices. */
function exteriorGroups(look: Partial<ExteriorShareContent>) {
  const priced = priceRows(look).groups.flatMap(({ rows }) => rows)
  // The body color below a livery is visible, but has no price row.
  const bodyRows = look.painting ? bodyRow(look) : []
  const rows = priced.length ? [...bodyRows, ...priced] : exteriorRows(look)
  return [...(rows.length ? [{ title: '外观', rows }] : []), ...interiorRowGroups(look)]
}

/** Rows of the interior parts, or the plan and scheme if no parts are listed. A changed scheme isn't named. */
function interiorRowGroups(look: Partial<ExteriorShareContent>) {
  const groups = interiorGroups(look)
  const type = look.content_interior?.type
  if (!type || groups.some(({ rows }) => rows.length)) return groups
  const titles = [look.interior_plan_title, type === 'bestColor' && look.interior_color_title]
  return [{ title: '内饰', rows: [titles.map((value) => ({ value: value || '' }))] }]
}

const isPrice = ({ value }: ListCell) => value.startsWith('￥')

const priceText = (price: ReturnType<typeof totalOf>) => (typeof price === 'number' ? `￥${price}` : price)

/** The car that the look is for, or the shape of a trunk mat. */
const subject = (look: SharedLook) =>
  look.columnAuth === 'wxd'
    ? ['尾箱垫', look.bx_title].filter(Boolean).join(' · ')
    : look.brand_car_title || look.car_title

/** Title of the look's color. None for looks made part by part, because their record still names the original scheme. */
const colorTitle = (look: SharedLook) =>
  (look.type !== 'diy' || 'planList' in look) && (look.color_title || look.planColor)

/** A row of the list. The price has its own element, so that it doesn't wrap with a long text. */
const row = ([name, ...cells]: ListCell[]) => {
  const texts = cells.filter((cell) => cell.value && !isPrice(cell))
  return html`<dt>${name!.value.replace(/^· /, '')}</dt>
    <dd><span>${texts.map(({ value }) => value).join(' · ')}</span><b>${cells.find(isPrice)?.value}</b></dd>`
}

const group = ({ title, rows }: ReturnType<typeof groupsOf>[number]) => html`
  <section>
    <h2>${title}</h2>
    <dl>${rows.map(row)}</dl>
  </section>
`

/** Returns the path of a picture in the shop's upload folder, or undefined for any other address. */
function uploadedPath(address: string): string | undefined {
  const path = URL.canParse(address) ? new URL(address).pathname.replace(/^\/+/, '/') : ''
  return /^\/uploads\/images\//.test(path) ? path : undefined
}

/** A page with a picture that customers can save, and optional content below it. */
export function picturePage(title: string, address: string, content?: Parameters<typeof phonePage>[1]) {
  const path = uploadedPath(address)
  if (!path) return notFoundPage('图片不存在')
  return {
    body: phonePage(
      title,
      html`
        <img class="look" src="${path}" alt="" />
        ${content}
        <div class="keep">
          <a class="button" href="${path}" download>保存图片</a>
          <p class="quiet">也可以长按图片保存到手机</p>
        </div>
      `,
    ),
  }
}

/** The shop that customers can call: the one named in the look, or else the account that has shared it. */
const shopOf = (request: PageRequest, share: { user_id: number }, look: SharedLook) =>
  look.userInfo || accountsOf(request.collection).get(share.user_id)?.info

/** Pages that customers open on their phones. */
export default definePages({
  'GET share_web/look.css': async () => ({
    type: 'text/css',
    body: await readFile(new URL('./customer.css', import.meta.url)),
  }),

  'GET share_web/index.html'(request) {
    const share = shares(request)
      .all()
      .find(({ key }) => key === request.query.get('s'))
    if (!share) return notFoundPage('分享不存在')
    const look = withoutForeignPlanList(JSON.parse(share.content) as SharedLook)
    const { planList } = look
    const title = look.plan_title || look.planTitle || '专属定制方案'
    const price = totalOf(look)
    const { company, phone } = shopOf(request, share, look) ?? {}
    return {
      body: phonePage(
        title,
        html`
          ${look.merge_img && html`<img class="look" src="${look.merge_img}" alt="" />`}
          <header>
            <p class="quiet">${subject(look)}</p>
            <h1>${title}</h1>
            <p class="quiet">${colorTitle(look)}</p>
          </header>
          ${price && html`<p class="price"><small>参考价</small>${priceText(price)}</p>`}
          ${planList ? planListFrame(planList) : groupsOf(look).map(group)}
          ${
            phone &&
            html`<footer><span>${company}</span><a class="button" href="tel:${phone}">联系门店</a></footer>`
          }
        `,
      ),
    }
  },

  /** The query contains the address of the picture. */
  'GET share_web/downloadImg.html': ({ query }) => picturePage('保存图片', query.get('img_path') ?? ''),

  'GET share_web/pay.html': (request) => paymentPage(request, request.query.get('order')),

  'POST share_web/pay.html'(request) {
    pay(request, String(request.body.order))
    return paymentPage(request, String(request.body.order))
  },
})

function paymentPage(request: PageRequest, key: string | null) {
  const order = orders(request)
    .all()
    .find((record) => record.key === key)
  const share = order && shares(request).get(order.share_id)
  if (!share) return notFoundPage('订单不存在')
  const look = JSON.parse(share.content) as SharedLook
  const price = totalOf(look)
  const isPaid = order.status === 1
  const isCancelled = order.state === -1
  const states = [isPaid && '已支付', isCancelled && '已取消'].filter(Boolean)
  return {
    body: phonePage(
      order.way === 1 ? '支付宝支付' : '微信支付',
      html`
        <section class="middle">
          ${isPaid && html`<p class="done">✓</p>`}
          <p>${shopOf(request, share, look)?.company || '汽车改装门店'}</p>
          <p class="price">${typeof price === 'number' ? priceText(price) : '到店结算'}</p>
          <p class="quiet">${look.plan_title || look.planTitle || '专属定制方案'}</p>
        </section>
        <dl>
          <dt>订单编号</dt>
          <dd>${order.order_no}</dd>
          <dt>支付状态</dt>
          <dd>${states.join('，') || '待支付'}</dd>
        </dl>
        ${
          !states.length &&
          html`<form method="post">
            <input type="hidden" name="order" value="${key}" />
            <button class="button">确认支付</button>
          </form>`
        }
      `,
    ),
  }
}
