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

/** The fields that a customer sees. Every kind of look has some of them; none can be relied on. */
interface SharedLook {
  columnAuth?: string
  type?: string
  merge_img?: string
  plan_title?: string
  planTitle?: string
  brand_car_title?: string
  car_title?: string
  /** The shape of a trunk mat. */
  bx_title?: string
  color_title?: string
  planColor?: string
  price?: number | string
  /** Of a car's outside. */
  totalPrice?: number | string
  list_arr?: PartGroup[]
  /** Inventory markup, URI-encoded until the list page has stored it again. */
  planList?: string
  userInfo?: { company?: string; phone?: string }
}

const gone = (text: string) => ({
  status: 404,
  body: phonePage(text, html`<p class="middle quiet">${text}</p>`),
})

/**
 * The server's markup stands in a frame of its own, without scripts, as tall as its content. Only a text without tags
 * is still encoded: to decode markup once more would spoil its "%".
 */
const inventory = (planList: string) => html`
  <iframe
    sandbox="allow-same-origin"
    srcdoc="${`<link rel="stylesheet" href="/share_web/look.css">${planList.includes('<') ? planList : decodedPlanList(planList)}`}"
    onload="this.style.height = this.contentDocument.documentElement.scrollHeight + 'px'"
    title="清单"
  ></iframe>
`

/** An interior look may still carry the inventory of another package: only its own kind of share shows one. */
const inventoryIn = (look: SharedLook): SharedLook =>
  look.columnAuth === 'vr' && look.type !== 'planList'
    ? { ...look, planList: undefined, planColor: undefined }
    : look

/** Looks of the still-picture editors, by the product line that they name. */
const LINES: Record<string, KitType | undefined> = {
  zd: KitType.seat,
  jd: KitType.floor,
  bt: KitType.wheel,
  yx: KitType.wholeInterior,
}

function groupsOf(look: SharedLook): { title?: string; rows: ListCell[][] }[] {
  const list_arr = Array.isArray(look.list_arr) ? look.list_arr : []
  if (isExterior(look)) return exteriorGroups(look)
  const type = LINES[look.columnAuth ?? '']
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

/** Priced parts name their brand too; a look without prices is told by its products. */
function exteriorGroups(look: Partial<ExteriorShareContent>) {
  const priced = priceRows(look).groups.flatMap(({ rows }) => rows)
  // Nobody pays for what lies below a livery, but it shows.
  const below = look.painting ? bodyRow(look) : []
  const rows = priced.length ? [...below, ...priced] : exteriorRows(look)
  return [...(rows.length ? [{ title: '外观', rows }] : []), ...insideOf(look)]
}

/** Where no parts are told, the scheme is. One that was dressed further goes without. */
function insideOf(look: Partial<ExteriorShareContent>) {
  const groups = interiorGroups(look)
  const scheme = [look.interior_plan_title, look.interior_color_title].map((value) => ({
    value: value || '',
  }))
  const isScheme = look.content_interior?.type === 'bestColor'
  const hasParts = groups.some(({ rows }) => rows.length)
  return hasParts || !isScheme ? groups : [{ title: '内饰', rows: [scheme] }]
}

const isPrice = ({ value }: ListCell) => value.startsWith('￥')

const sum = (price: ReturnType<typeof totalOf>) => (typeof price === 'number' ? `￥${price}` : price)

/** What was dressed. A trunk mat is known by its shape: nothing else tells that it is one. */
const subject = (look: SharedLook) =>
  look.columnAuth === 'wxd'
    ? ['尾箱垫', look.bx_title].filter(Boolean).join(' · ')
    : look.brand_car_title || look.car_title

/** What is dressed by hand names its colours part by part; the record still has those of the scheme that it began with. */
const colourOf = (look: SharedLook) =>
  (look.type !== 'diy' || 'planList' in look) && (look.color_title || look.planColor)

/** The price stands by itself: it would break off a long line. */
const row = ([name, ...cells]: ListCell[]) => {
  const words = cells.filter((cell) => cell.value && !isPrice(cell))
  return html`<dt>${name!.value.replace(/^· /, '')}</dt>
    <dd><span>${words.map(({ value }) => value).join(' · ')}</span><b>${cells.find(isPrice)?.value}</b></dd>`
}

const group = ({ title, rows }: ReturnType<typeof groupsOf>[number]) => html`
  <section>
    <h2>${title}</h2>
    <dl>${rows.map(row)}</dl>
  </section>
`

/** The path of a picture that was uploaded here; no other address is offered to customers. */
function uploadedPath(address: string): string | undefined {
  const path = URL.canParse(address) ? new URL(address).pathname.replace(/^\/+/, '/') : ''
  return /^\/uploads\/images\//.test(path) ? path : undefined
}

/** A page with a picture that the customer can keep, and what belongs to it. */
export function picturePage(title: string, address: string, about?: Parameters<typeof phonePage>[1]) {
  const path = uploadedPath(address)
  if (!path) return gone('图片不存在')
  return {
    body: phonePage(
      title,
      html`
        <img class="look" src="${path}" alt="" />
        ${about}
        <div class="keep">
          <a class="button" href="${path}" download>保存图片</a>
          <p class="quiet">也可以长按图片保存到手机</p>
        </div>
      `,
    ),
  }
}

/** Whom customers may call: some looks don't say who has shared them. */
const shopOf = (request: PageRequest, share: { user_id: number }, look: SharedLook) =>
  look.userInfo || accountsOf(request.collection).get(share.user_id)?.info

/** What customers open on their own phones. */
export default definePages({
  'GET share_web/look.css': async () => ({
    type: 'text/css',
    body: await readFile(new URL('./customer.css', import.meta.url)),
  }),

  'GET share_web/index.html'(request) {
    const share = shares(request)
      .all()
      .find(({ key }) => key === request.query.get('s'))
    if (!share) return gone('分享不存在')
    const look = inventoryIn(JSON.parse(share.content) as SharedLook)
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
            <p class="quiet">${colourOf(look)}</p>
          </header>
          ${price && html`<p class="price"><small>参考价</small>${sum(price)}</p>`}
          ${planList ? inventory(planList) : groupsOf(look).map(group)}
          ${
            phone &&
            html`<footer><span>${company}</span><a class="button" href="tel:${phone}">联系门店</a></footer>`
          }
        `,
      ),
    }
  },

  /** The address of the picture stands in the query as it is. */
  'GET share_web/downloadImg.html': ({ query }) => picturePage('保存图片', query.get('img_path') ?? ''),

  'GET share_web/pay.html': (request) => payment(request, request.query.get('order')),

  'POST share_web/pay.html'(request) {
    pay(request, String(request.body.order))
    return payment(request, String(request.body.order))
  },
})

function payment(request: PageRequest, key: string | null) {
  const order = orders(request)
    .all()
    .find((record) => record.key === key)
  const share = order && shares(request).get(order.share_id)
  if (!share) return gone('订单不存在')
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
          <p class="price">${typeof price === 'number' ? sum(price) : '到店结算'}</p>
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
