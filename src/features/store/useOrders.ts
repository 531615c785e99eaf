import { computed, reactive, ref } from 'vue'
import { showToast } from '@/kit'
import { failureReason, type FailureReason, refusedResult, errorMessage } from '@/net/apiResult'
import { ask } from '@/app'
import type { ProductOrder } from './types'

/** Where an order can stand. Refused ones are asked for together and keep their own status. */
const ORDER_STATES = [
  { title: '待提交', status: 2 },
  { title: '待审核', status: 3 },
  { title: '生产中', status: 6 },
  { title: '已收货', status: 8 },
  { title: '被驳回', status: '-4,-5,-6' },
  { title: '已取消', status: -1 },
] as const

const openList = ({ title, status }: (typeof ORDER_STATES)[number]) => ({
  title,
  status,
  data: [] as ProductOrder[],
  /** The last page that came; 0 before the first. */
  page: 0,
  /** The number of the server's last page; -1 until one has come. */
  last_page: -1,
  /** The longest page that came, which is how many the server gives. */
  pageSize: 1,
  isLoading: false,
  failure: undefined as FailureReason | undefined,
  /** Cancelled here: a page that was under way may still bring them. */
  cancelled: new Set<string>(),
  /** How many orders moved up on the server since the last page came, past what was asked. */
  movedUp: 0,
})
type OrderList = ReturnType<typeof openList>

const toast = (title: string) => title && showToast({ title, durationMs: 2000 })

/** The shop's orders by state, each list as far as it was scrolled. */
export function useOrders() {
  /** A refresh opens new lists; what is still asked for the old ones is lost with them. */
  const lists = ref(ORDER_STATES.map(openList))
  const chosen = ref(0)
  const list = computed(() => lists.value[chosen.value]!)
  const isRefreshing = ref(false)
  const isCancelling = ref(false)
  const isEmpty = computed(() => list.value.last_page >= 0 && !list.value.data.length)

  async function loadPage(own: OrderList, page: number) {
    const reply = await ask('orderPlist', { page, status: own.status })
    const answer = reply.ok && !reply.data?.list?.data ? refusedResult() : reply
    own.failure = answer.ok ? undefined : failureReason(answer)
    if (!answer.ok) {
      toast(errorMessage(answer))
      return false
    }
    const { data, last_page } = answer.data.list
    const known = new Set([...own.cancelled, ...own.data.map(({ order_no }) => order_no)])
    own.data.push(...data.filter(({ order_no }) => !known.has(order_no)))
    own.pageSize = Math.max(own.pageSize, data.length)
    own.last_page = last_page
    own.page = page
    return true
  }

  /** The next page. Where cancelled orders made room on pages that are here already, these are asked once more. */
  async function loadMore(own = list.value) {
    if (own.isLoading) return
    own.isLoading = true
    try {
      const { movedUp, page: reached } = own
      const again = Math.min(reached, Math.ceil(movedUp / own.pageSize))
      for (let page = reached - again + 1; page <= reached + 1; page++) {
        if (page > reached && own.last_page >= 0 && page > own.last_page) break
        if (!(await loadPage(own, page))) {
          own.page = reached
          return
        }
      }
      own.page = Math.max(own.page, reached)
      own.movedUp -= movedUp
    } finally {
      own.isLoading = false
    }
  }

  const hasMore = (own = list.value) => own.page < own.last_page

  /** For a panel that opens, and for a list that is chosen: one without orders is asked for again. */
  function show(index = chosen.value) {
    chosen.value = index
    if (!list.value.data.length) void loadFirst(list.value)
  }

  function loadFirst(own: OrderList) {
    if (!own.isLoading) own.page = 0
    return loadMore(own)
  }

  function reachEnd() {
    if (list.value.isLoading) return
    if (hasMore()) void loadMore()
    else if (list.value.last_page >= 0) toast('没有更多了~')
  }

  async function refresh() {
    lists.value = ORDER_STATES.map(openList)
    const fresh = lists.value
    isRefreshing.value = true
    await loadMore(list.value)
    if (lists.value === fresh) isRefreshing.value = false
  }

  /** True when the server took it. */
  async function cancel(order_no: string) {
    if (isCancelling.value) return false
    isCancelling.value = true
    const own = list.value
    const answer = await ask('orderCancel', { order_no })
    isCancelling.value = false
    if (!answer.ok) {
      toast(errorMessage(answer))
      return false
    }
    own.cancelled.add(order_no)
    own.data = own.data.filter((order) => order.order_no !== order_no)
    own.movedUp++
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

/** What the phone app reads from an order's code. */
export const orderCode = ({ order_no, status }: ProductOrder) => `odd${order_no}&os${status}`
