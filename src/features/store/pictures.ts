import { computed, ref } from 'vue'
import { chooseImage, pageOverlays, removeSavedFile, showModal } from '@/kit'
import type { UserInfo } from '@/net/types'
import { requireData } from '@/net/apiResult'
import { upload } from '@/app'

export interface StorePhoto {
  /** CDN path, or the path of a local file that isn't uploaded yet. */
  src: string
  /** Id of the upload; undefined for local files. A single picture can have several ids, joined by ",". */
  id?: number | string
}

/**
 * Returns the photos of a profile. The server sends a single picture as a string and several as a list in the order of their
 * ids. There can be ids without pictures: they are kept for an avatar, but not for a list, which is saved as it is shown.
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

/** Replaces the first photo and keeps the others. */
export function withAvatar([first, ...others]: StorePhoto[], { src, id }: StorePhoto): StorePhoto[] {
  const behind = String(first?.id ?? '')
    .split(',')
    .slice(1)
  return [{ src, id: [id, ...behind].join(',') }, ...others]
}

/** Uploads a picture. Returns undefined if that was cancelled, or if it failed and an error message was shown. */
export async function uploadPicture(file: string, signal?: AbortSignal): Promise<StorePhoto | undefined> {
  const { showToast } = pageOverlays()
  const answer = requireData(await upload(file, signal))
  if (answer.ok) {
    void removeSavedFile(file)
    return { id: answer.data.id, src: answer.data.src }
  }
  if (answer.reason === 'cancelled') return undefined
  const title = answer.reason === 'refused' ? answer.msg || '图片上传失败' : '图片上传失败，请检查网络'
  if (!answer.isReported) showToast({ title, durationMs: 2000 })
  return undefined
}

/** Counts photos that are being uploaded. The profile can't be saved until they are finished. */
export function usePhotoUploads() {
  const uploading = ref(0)
  return {
    isAdding: computed(() => uploading.value > 0),
    /** Lets the user choose a picture, passes its path to `take` and returns the result. */
    async add<T>(take: (file: string) => T): Promise<Awaited<T> | undefined> {
      let isChosen = false
      const file = await chooseImage(() => {
        isChosen = true
        uploading.value++
      })
      try {
        return file ? await take(file) : undefined
      } finally {
        if (isChosen) uploading.value--
      }
    },
  }
}

export const confirmDeletion = () => showModal({ title: '提示', content: '确定要删除照片吗？' })
