import { reactive, ref } from 'vue'
import { taskLine } from '@/editor/taskLine'
import { bareFaces } from '@/features/interior/paths'
import { useInteriorPrices } from '@/features/interior/prices'
import type { MicroDesk } from './desk'
import { useMatching } from './useMatching'
import { useMicroPlans } from './useMicroPlans'
import { useMicroShare } from './useMicroShare'

/** The plans are seen without any product. */
const GIVING_UP = { title: '提示', content: '进入选择方案，当前产品搭配将消失', enter: '进入' }

type Menu = 'plans' | 'matching'

/** Dressing a car's interior: a plan in one of its colours, then single products on its parts. */
export function useMicro(desk: MicroDesk) {
  const { ask, ui, engine, productId, loadAccount } = desk
  const line = taskLine(ui)
  const plans = useMicroPlans(desk)
  const matching = useMatching(desk, plans)
  const prices = useInteriorPrices({
    ask,
    ui,
    productId: () => productId,
    priced: { plan: 'threeParts', materials: 'none' },
  })
  const storeLook = useMicroShare(desk, plans, matching, prices)
  const menu = ref<Menu>('plans')
  const isStarting = ref(true)
  const isComparing = ref(false)

  const compare = (isOn: boolean) =>
    line.run(async (task) => {
      // One that is still on its way ends, too.
      if (!isOn) return void (await engine.compare(null))
      const interior = plans.look?.detail.views[0]?.interior_id
      if (plans.shown === 'nothing') return task.stop('暂无效果图')
      if (!interior) return task.stop('该方案暂无对比数据')
      const ended = () => (isComparing.value = false)
      isComparing.value = await engine.compare(bareFaces(productId, interior), ended)
    })

  return reactive({
    plans,
    matching,
    prices,
    menu,
    isStarting,
    isComparing,
    compare,

    start: () =>
      line.run(async (task) => {
        isStarting.value = true
        task.busy('加载中')
        if ((await loadAccount()) && (await plans.load(task))) {
          prices.plans.know(
            { product_id: productId, category: 0 },
            plans.all.map(({ id, factory_price }) => [
              id,
              factory_price ? JSON.stringify(factory_price) : '',
            ]),
          )
          await plans.set('series', 0)
        }
        isStarting.value = false
      }),

    async openMenu(to: Menu) {
      if (to === menu.value) return
      if (to === 'plans' && matching.listed().length && !(await ui.ask(GIVING_UP))) return
      await compare(false)
      if (to === 'matching') {
        if (await matching.enter()) menu.value = to
        return
      }
      await plans.reopen()
      // Until a plan's own picture is back, the products are still there.
      if (plans.shown === 'layers') return
      matching.leave()
      menu.value = to
    },

    async share() {
      if (!(await plans.settled()) || !(await matching.settled())) return
      // Half a screen makes half a picture.
      await compare(false)
      await storeLook()
    },
  })
}
