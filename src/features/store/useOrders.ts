import { computed, reactive, ref } from 'vue'
import { showToast } from '@/kit'
import { failureReason, type FailureReason, refusedResult, errorMessage } from '@/net/apiResult'
import { ask } from '@/app'
import type { ProductOrder } from './types'

/** Tabs of the order list with their states. Rejected orders are requested together and keep their own state. */
const ORDER_STATES = [
  { title: '待提交', status: 2 },
  { title: '待审核', status: 3 },
  { title: '生产中', status: 6 },
  { title: '已收货', status: 8 },
  { title: '被驳回', status: '-4,-5,-6' },
  { title: '已取消', status: -1 },
] as const

const createList = ({ title, status }: (typeof ORDER_STATES)[number]) => ({
  title,
  status,
  data: [] as ProductOrder[],
  /** Number of the last loaded page; 0 if none is loaded. */
  page: 0,
  /** Number of the server's last page; -1 if it isn't known yet. */
  last_page: -1,
  /** Number of orders per page: the length of the longest page so far. */
  pageSize: 1,
  isLoading: false,
  failure: undefined as FailureReason | undefined,
  /** Numbers of cancelled orders, because a response that was sent before may still contain them. */
  cancelled: new Set<string>(),
  /** Number of cancelled orders since the last page was loaded. On the server the following orders moved forward by as many places. */
  movedUp: 0,
})
type OrderList = ReturnType<typeof createList>

const toast = (title: string) => title && showToast({ title, durationMs: 2000 })

/** The shop's orders, with a separately loaded list for each state. */
export function useOrders() {
  /** A refresh creates new lists, so that late responses for the old ones have no effect. */
  const lists = ref(ORDER_STATES.map(createList))
  const chosen = ref(0)
  const list = computed(() => lists.value[chosen.value]!)
  const isRefreshing = ref(false)
  const isCancelling = ref(false)
  const isEmpty = computed(() => list.value.last_page >= 0 && !list.value.data.length)

  async function loadPage(list: OrderList, page: number) {
    const reply = await ask('orderPlist', { page, status: list.status })
    const answer = reply.ok && reply.data?.list?.data === undefined ? refusedResult() : reply
    list.failure = answer.ok ? undefined : failureReason(answer)
    if (!answer.ok) {
      toast(errorMessage(answer))
      return false
    }
    const { last_page } = answer.data.list
    const data = answer.data.list.data ?? []
    const knownNumbers = new Set([...list.cancelled, ...list.data.map(({ order_no }) => order_no)])
    list.data.push(...data.filter(({ order_no }) => !knownNumbers.has(order_no)))
    list.pageSize = Math.max(list.pageSize, data.length)
    list.last_page = last_page
    list.page = page
    return true
  }

  /** Loads the next page. After cancellations, orders have moved to pages that are loaded already, so these are requested again. */
  async function loadMore(orderList = list.value) {
    if (orderList.isLoading) return
    orderList.isLoading = true
    try {
      const { movedUp, page: reached } = orderList
      const repeated = Math.min(reached, Math.ceil(movedUp / orderList.pageSize))
      for (let page = reached - repeated + 1; page <= reached + 1; page++) {
        if (page > reached && orderList.last_page >= 0 && page > orderList.last_page) break
        if (!(await loadPage(orderList, page))) {
          orderList.page = reached
          return
        }
      }
      orderList.page = Math.max(orderList.page, reached)
      orderList.movedUp -= movedUp
    } finally {
      orderList.isLoading = false
    }
  }

  const hasMore = (orderList = list.value) => orderList.page < orderList.last_page

  /** Selects a list and loads it if it is empty. */
  function show(index = chosen.value) {
    chosen.value = index
    if (!list.value.data.length) void loadFirst(list.value)
  }

  function loadFirst(list: OrderList) {
    if (!list.isLoading) list.page = 0
    return loadMore(list)
  }

  function reachEnd() {
    if (list.value.isLoading) return
    if (hasMore()) void loadMore()
    else if (list.value.last_page >= 0) toast('没有更多了~')
  }

  async function refresh() {
    lists.value = ORDER_STATES.map(createList)
    const fresh = lists.value
    isRefreshing.value = true
    await loadMore(list.value)
    if (lists.value === fresh) isRefreshing.value = false
  }

  /** Cancels an order. Returns true if that succeeded. */
  async function cancel(order_no: string) {
    if (isCancelling.value) return false
    isCancelling.value = true
    const orderList = list.value
    const answer = await ask('orderCancel', { order_no })
    isCancelling.value = false
    if (!answer.ok) {
      toast(errorMessage(answer))
      return false
    }
    orderList.cancelled.add(order_no)
    orderList.data = orderList.data.filter((order) => order.order_no !== order_no)
    orderList.movedUp++
    return true
  }

  return reactive({
    lists,
    chosen,
    list,
    isEmpty,
    isRefreshing,
    isCancelling,
    show,
    loadMore,
    hasMore,
    reachEnd,
    refresh,
    cancel,
  })
}
export type Orders = ReturnType<typeof useOrders>

/** The content of an order's QR code, which is scanned with the phone app. */
export const orderCode = ({ order_no, status }: ProductOrder) => `odd${order_no}&os${status}`
