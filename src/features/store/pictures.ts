import { computed, ref } from 'vue'
import { chooseImage, pageOverlays, removeSavedFile, showModal } from '@/kit'
import type { UserInfo } from '@/net/types'
import { requireData } from '@/net/apiResult'
import { upload } from '@/app'

export interface StorePhoto {
  /** CDN path, or a file of this device that is not uploaded yet. */
  src: string
  /** Upload id; none yet for a file of this device. A shop's only picture may carry several, joined by ",". */
  id?: number | string
}

/**
 * A single picture comes as a text, several as a list in the order of their ids. Ids may come without their pictures:
 * where staff only change the avatar they are kept, an edited list is saved as it is shown.
 */
export function photosOf(
  { photos, photos_url }: Pick<UserInfo, 'photos' | 'photos_url'>,
  shows: 'list' | 'avatar' = 'list',
): StorePhoto[] {
  if (!photos_url?.length) return photos && shows === 'avatar' ? [{ src: '', id: photos }] : []
  if (typeof photos_url === 'string') return [{ src: photos_url, id: photos ?? '' }]
  const ids = (photos ?? '').split(',')
  return ids.map((id, i) => ({ src: photos_url[i] ?? '', id }))
}

export const idsOf = (photos: StorePhoto[]) => photos.map(({ id }) => id).join(',')

/** The new picture takes the first one's place; those behind it stay. */
export function withAvatar([first, ...others]: StorePhoto[], { src, id }: StorePhoto): StorePhoto[] {
  const behind = String(first?.id ?? '')
    .split(',')
    .slice(1)
  return [{ src, id: [id, ...behind].join(',') }, ...others]
}

/** Tells why when it fails. */
export async function uploadPicture(file: string): Promise<StorePhoto | undefined> {
  const { showToast } = pageOverlays()
  const answer = requireData(await upload(file))
  if (answer.ok) {
    void removeSavedFile(file)
    return { id: answer.data.id, src: answer.data.src }
  }
  const title = answer.reason === 'refused' ? answer.msg || '图片上传失败' : '图片上传失败，请检查网络'
  if (!answer.isReported) showToast({ title, durationMs: 2000 })
  return undefined
}

/** Pictures on their way into a profile. It isn't saved before they are part of it. */
export function usePhotoUploads() {
  const underWay = ref(0)
  return {
    isAdding: computed(() => underWay.value > 0),
    /** Has one chosen, and answers with what was made of it. */
    async add<T>(take: (file: string) => T): Promise<Awaited<T> | undefined> {
      let isChosen = false
      const file = await chooseImage(() => {
        isChosen = true
        underWay.value++
      })
      try {
        return file ? await take(file) : undefined
      } finally {
        if (isChosen) underWay.value--
      }
    },
  }
}

export const mayDelete = () => showModal({ title: '提示', content: '确定要删除照片吗？' })
