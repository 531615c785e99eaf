import { computed, onScopeDispose, ref, shallowReactive } from 'vue'
import { latest } from '@/base/latest'
import { shares } from './appShares'
import { drawPoster, POSTERS } from './poster'
import { unwrap } from '../service'

interface Poster {
  picture: Blob
  address: string
}

/** The posters of one look, one for each template, drawn when a template is first chosen. */
export function usePoster(
  shop: { look: string; company: string; phone: string },
  scanCode: () => Promise<string>,
) {
  const posters_index = ref(0)
  const staging = shallowReactive<Poster[]>([])
  const shown = ref<Poster>()
  const uploaded = ref('')
  const choice = latest()
  onScopeDispose(() => {
    choice.end()
    staging.forEach((poster) => URL.revokeObjectURL(poster.address))
  })

  /** Until the new poster is drawn, and if it can't be, the earlier one stays on show. */
  async function setPosters(index: number) {
    const { isCurrent } = choice.next()
    const before = posters_index.value
    posters_index.value = index
    try {
      if (!staging[index]) {
        const picture = await drawPoster(POSTERS[index]!, { ...shop, scanCode: scanCode() })
        if (!isCurrent()) return
        staging[index] = { picture, address: URL.createObjectURL(picture) }
      }
    } catch (error) {
      if (!isCurrent()) return
      posters_index.value = before
      throw error
    }
    shown.value = staging[index]
    uploaded.value = ''
  }

  /** Uploads the poster on show, once. */
  async function upload() {
    const poster = shown.value
    if (uploaded.value || !poster) return
    const address = unwrap(await shares.uploadPicture(poster.picture))
    if (poster === shown.value) uploaded.value = address
  }

  return {
    posters_index,
    setPosters,
    upload,
    uploaded,
    shareCarImg: computed(() => shown.value?.address ?? ''),
  }
}
