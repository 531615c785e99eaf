import { keepTemporary } from './files'
import { showToast } from './overlays'
import type { Kit } from './types'

/** No page shows a photo larger than this. */
const LONGEST_SIDE_PX = 1920
const SMALL_BYTES = 400_000

export const chooseImage: Kit['chooseImage'] = (onChosen) =>
  new Promise((resolve) => {
    const input = Object.assign(document.createElement('input'), { type: 'file', accept: 'image/*' })
    // Add the input to the page. Otherwise some browsers remove it before its file has arrived.
    input.hidden = true
    document.body.append(input)
    const finish = (path: string | false) => {
      input.remove()
      resolve(path)
    }
    input.addEventListener('cancel', () => finish(false))
    input.addEventListener('change', async () => {
      onChosen?.()
      const picture = input.files?.[0] && (await compressed(input.files[0]))
      if (!picture) showToast({ title: '无法读取该图片' })
      finish(picture ? keepTemporary(picture) : false)
    })
    input.click()
  })

async function compressed(file: File): Promise<File | undefined> {
  const bitmap = await createImageBitmap(file).catch(() => undefined)
  if (!bitmap) return undefined
  const scale = Math.min(1, LONGEST_SIDE_PX / Math.max(bitmap.width, bitmap.height))
  // Some devices save photos in formats that other devices can't display, so convert these.
  const isCommon = /^image\/(jpeg|png|webp)$/.test(file.type)
  if (scale === 1 && file.size <= SMALL_BYTES && isCommon) {
    bitmap.close()
    return file
  }
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(bitmap.width * scale)
  canvas.height = Math.round(bitmap.height * scale)
  const paper = canvas.getContext('2d')!
  // JPEG has no transparency; without a background these areas would be black.
  paper.fillStyle = '#ffffff'
  paper.fillRect(0, 0, canvas.width, canvas.height)
  paper.drawImage(bitmap, 0, 0, canvas.width, canvas.height)
  bitmap.close()
  const photo = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.82))
  return photo ? new File([photo], 'photo.jpg', { type: photo.type }) : undefined
}
