import { computed, ref } from 'vue'
import { lockOrientation, showLoading, showToast, usePageQuery } from '@/kit'
import { cdnAddress } from '@/net/address'
import { failureReason, type FailureReason, requireData, errorMessage } from '@/net/apiResult'
import { ask } from '@/app'

/** A car that a shop has modified, with description and photos. */
export interface CaseRecord {
  title: string
  cover_url: string
  /** HTML. */
  description: string
  images_url: string[]
}

declare module '@/net/apiTypes' {
  interface ApiData {
    getCase: CaseRecord
  }
}

/** Loads the case whose id is in the page's query. Without an id the page stays empty. */
export function useCase() {
  const { id } = usePageQuery<{ id?: string }>()
  const details = ref<CaseRecord>()
  /** Why the case couldn't be loaded. */
  const failure = ref<FailureReason>()

  async function load() {
    if (!id) return
    failure.value = undefined
    const close = showLoading()
    const answer = requireData(await ask('getCase', { id }))
    close()
    if (answer.ok) details.value = answer.data
    else failure.value = failureReason(answer)
    const message = answer.ok ? '' : errorMessage(answer)
    if (message) showToast({ title: message, durationMs: 2000 })
  }

  void lockOrientation('landscape-primary')
  return {
    id,
    details,
    pictures: computed(() => (details.value?.images_url ?? []).map(cdnAddress).filter(Boolean)),
    failure,
    load,
  }
}
