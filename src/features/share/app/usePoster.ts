import { computed, onScopeDispose, ref, shallowReactive } from 'vue'
import { latest } from '@/base/latest'
import { shares } from './appShares'
import { drawPoster, POSTERS } from './poster'
import { unwrap } from '../service'

interface Poster {
  picture: Blob
  address: string
}

/** The posters of one look: one per template, drawn when the template is first chosen. */
export function usePoster(
  shop: { look: string; company: string; phone: string },
  scanCode: () => Promise<string>,
) {
  const posters_index = ref(0)
  const posters = shallowReactive<Poster[]>([])
  const shownPoster = ref<Poster>()
  const uploaded = ref('')
  const choice = latest()
  onScopeDispose(() => {
    choice.cancel()
    posters.forEach((poster) => URL.revokeObjectURL(poster.address))
  })

  /** Shows the poster of a template. The previous one stays visible until the new one is drawn, or if drawing fails. */
  async function setPosters(index: number) {
    const { isCurrent } = choice.next()
    const previousIndex = posters_index.value
    posters_index.value = index
    try {
      if (!posters[index]) {
        const picture = await drawPoster(POSTERS[index]!, { ...shop, scanCode: scanCode() })
        if (!isCurrent()) return
        posters[index] = { picture, address: URL.createObjectURL(picture) }
      }
    } catch (error) {
      if (!isCurrent()) return
      posters_index.value = previousIndex
      throw error
    }
    shownPoster.value = posters[index]
    uploaded.value = ''
  }

  /** Uploads the visible poster, unless this was done before. */
  async function upload() {
    const poster = shownPoster.value
    if (uploaded.value || !poster) return
    const address = unwrap(await shares.uploadPicture(poster.picture))
    if (poster === shownPoster.value) uploaded.value = address
  }

  return {
    posters_index,
    setPosters,
    upload,
    uploaded,
    shareCarImg: computed(() => shownPoster.value?.address ?? ''),
  }
}
