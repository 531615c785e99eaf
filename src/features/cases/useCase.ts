import { computed, ref } from 'vue'
import { lockOrientation, showLoading, showToast, usePageQuery } from '@/kit'
import { cdnAddress } from '@/net/address'
import { failureReason, type FailureReason, requireData, errorMessage } from '@/net/apiResult'
import { ask } from '@/app'

/** A car that a shop has modified, told in words and pictures. */
export interface CaseRecord {
  title: string
  cover_url: string
  /** Markup. */
  description: string
  images_url: string[]
}

declare module '@/net/apiTypes' {
  interface ApiData {
    getCase: CaseRecord
  }
}

/** The case that the page's query names; a page without one stays empty. */
export function useCase() {
  const { id } = usePageQuery<{ id?: string }>()
  const details = ref<CaseRecord>()
  /** Why there is nothing to see. */
  const failure = ref<FailureReason>()

  async function load() {
    if (!id) return
    failure.value = undefined
    const close = showLoading()
    const answer = requireData(await ask('getCase', { id }))
    close()
    if (answer.ok) details.value = answer.data
    else failure.value = failureReason(answer)
    const word = answer.ok ? '' : errorMessage(answer)
    if (word) showToast({ title: word, durationMs: 2000 })
  }

  void lockOrientation('landscape-primary')
  return {
    id,
    details,
    pictures: computed(() => (details.value?.images_url ?? []).map(cdnAddress)),
    failure,
    load,
  }
}
