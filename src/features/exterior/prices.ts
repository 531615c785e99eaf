/*
 * Asks the server for the price of the applied products and keeps the answer for a share. `open`
 * first waits for `settled`, then stores the priced list with a key of the look. `shareContent`
 * compares that key with the current look, so a later change withdraws the list without any reset.
 */
import { reactive } from 'vue'
import { createTaskRunner } from '@/editor/taskRunner'
import { PartTypeId } from '@/engine/model/partTypes'
import type { ExteriorShareContent, PriceListEntry } from '@/features/share/content'
import type { ExteriorContext } from './editorContext'
import { type Look, priceEntries } from './look'

/** Price list of the look, which can be shared or ordered. */
export function usePriceList(
  { ask, ui, edition }: ExteriorContext,
  { look, isMixing, settled }: { look: Look; isMixing(): boolean; settled(): Promise<void> },
) {
  const taskRunner = createTaskRunner(ui, { isCancelledByBackKey: true })
  const lookKey = () => JSON.stringify([priceEntries(look), look.pickedColor, look.isBodySplit])
  // The key of a look is a JSON array, so this empty key matches no look before the first load.
  let lastList = { key: '', listed: [] as NonNullable<ExteriorShareContent['list_arr']> }
  const prices = reactive({
    isOpen: false,
    entries: [] as PriceListEntry[],
    total: 0,
    /** List and total for a share. Empty if the look has changed since the list was loaded. */
    get shareContent(): Pick<ExteriorShareContent, 'list_arr' | 'totalPrice'> {
      return lookKey() === lastList.key ? { list_arr: lastList.listed, totalPrice: prices.total } : {}
    },
    open() {
      if (isMixing()) return ui.toast('diy清单正在开发中')
      return taskRunner.run(async (task) => {
        task.showLoading('加载中')
        await settled()
        if (!task.isCurrent()) return
        // Taken before the request, so a look that changes while the server answers no longer
        // matches the list.
        const key = lookKey()
        const hasLivery = look.applied.has(PartTypeId.Livery)
        // Leave out the film if a livery covers it, because nobody pays for it.
        const entries = priceEntries(look).filter(
          ({ type_id }) => !(hasLivery && type_id === PartTypeId.WrapFilm),
        )
        if (!entries.length) return task.stop('请先选择定制项目')
        const listed =
          edition.prices === 'ids'
            ? entries.map(({ product_id, color_id }) => ({ product_id, color_id }))
            : entries
        const data = task.dataOrStop(await ask('priceAppearance', { products: JSON.stringify(listed) }, task))
        if (!data) return
        lastList = { key: key, listed }
        // A missing or non-numeric price becomes 0.
        Object.assign(prices, { entries, total: Number(data.price?.price) || 0, isOpen: true })
      })
    },
    close() {
      // Entries and total stay, so a closed list can still be shared.
      prices.isOpen = false
    },
  })
  return prices
}
export type PriceList = ReturnType<typeof usePriceList>
