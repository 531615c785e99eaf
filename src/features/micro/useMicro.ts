import { reactive, ref } from 'vue'
import { createTaskRunner } from '@/editor/taskRunner'
import { originalInteriorPrefix } from '@/features/interior/paths'
import { useInteriorPrices } from '@/features/interior/prices'
import type { MicroContext } from './editorContext'
import { usePartProducts } from './usePartProducts'
import { useMicroPlans } from './useMicroPlans'
import { useMicroShare } from './useMicroShare'

/** Asked before the plans menu opens, because it shows the plans without products. */
const CONFIRM_DISCARD = { title: '提示', content: '进入选择方案，当前产品搭配将消失', enter: '进入' }

type Menu = 'plans' | 'products'

/** Editor for a car's interior: staff choose a plan and a color, then put single products on parts of the car. */
export function useMicro(editorContext: MicroContext) {
  const { ask, ui, engine, productId, loadAccount } = editorContext
  const taskRunner = createTaskRunner(ui)
  const plans = useMicroPlans(editorContext)
  const partProducts = usePartProducts(editorContext, plans)
  const prices = useInteriorPrices({
    ask,
    ui,
    productId: () => productId,
    editionPrices: { plan: 'threeParts', materials: 'none' },
  })
  const storeLook = useMicroShare(editorContext, plans, partProducts, prices)
  const menu = ref<Menu>('plans')
  const isStarting = ref(true)
  const isComparing = ref(false)

  const compare = (isOn: boolean) =>
    taskRunner.run(async (task) => {
      // Also cancels a compare view that is still loading.
      if (!isOn) return void (await engine.compare(null))
      const interior = plans.look?.detail.views?.[0]?.interior_id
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
      if (to === 'plans' && partProducts.shareList().length && !(await ui.confirm(CONFIRM_DISCARD))) return
      await compare(false)
      if (to === 'products') {
        if (await partProducts.enter()) menu.value = to
        return
      }
      await plans.reopen()
      // If the plan's picture could not be loaded, the products are still on screen.
      if (plans.shown === 'layers') return
      partProducts.leave()
      menu.value = to
    },

    async share() {
      if (!(await plans.settled()) || !(await partProducts.settled())) return
      // The compare view splits the screen, so close it before the snapshot.
      await compare(false)
      await storeLook()
    },
  })
}
