import { reactive, ref } from 'vue'
import { createTaskRunner } from '@/editor/taskRunner'
import { originalInteriorPrefix } from '@/features/interior/paths'
import { useInteriorPrices } from '@/features/interior/prices'
import type { MicroContext } from './editorContext'
import { usePartProducts } from './usePartProducts'
import { useMicroPlans } from './useMicroPlans'
import { useMicroShare } from './useMicroShare'

/** The plans are seen without any product. */
const GIVING_UP = { title: '提示', content: '进入选择方案，当前产品搭配将消失', enter: '进入' }

type Menu = 'plans' | 'matching'

/** Dressing a car's interior: a plan in one of its colours, then single products on its parts. */
export function useMicro(editorContext: MicroContext) {
  const { ask, ui, engine, productId, loadAccount } = editorContext
  const taskRunner = createTaskRunner(ui)
  const plans = useMicroPlans(editorContext)
  const partProducts = usePartProducts(editorContext, plans)
  const prices = useInteriorPrices({
    ask,
    ui,
    productId: () => productId,
    priced: { plan: 'threeParts', materials: 'none' },
  })
  const storeLook = useMicroShare(editorContext, plans, partProducts, prices)
  const menu = ref<Menu>('plans')
  const isStarting = ref(true)
  const isComparing = ref(false)

  const compare = (isOn: boolean) =>
    taskRunner.run(async (task) => {
      // One that is still on its way ends, too.
      if (!isOn) return void (await engine.compare(null))
      const interior = plans.look?.detail.views[0]?.interior_id
      if (plans.shown === 'nothing') return task.stop('暂无效果图')
      if (!interior) return task.stop('该方案暂无对比数据')
      const ended = () => (isComparing.value = false)
      isComparing.value = await engine.compare(originalInteriorPrefix(productId, interior), ended)
    })

  return reactive({
    plans,
    partProducts,
    prices,
    menu,
    isStarting,
    isComparing,
    compare,

    start: () =>
      taskRunner.run(async (task) => {
        isStarting.value = true
        task.showLoading('加载中')
        if ((await loadAccount()) && (await plans.load(task))) {
          prices.plans.add(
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
      if (to === 'plans' && partProducts.listed().length && !(await ui.confirm(GIVING_UP))) return
      await compare(false)
      if (to === 'matching') {
        if (await partProducts.enter()) menu.value = to
        return
      }
      await plans.reopen()
      // Until a plan's own picture is back, the products are still there.
      if (plans.shown === 'layers') return
      partProducts.leave()
      menu.value = to
    },

    async share() {
      if (!(await plans.settled()) || !(await partProducts.settled())) return
      // Half a screen makes half a picture.
      await compare(false)
      await storeLook()
    },
  })
}
