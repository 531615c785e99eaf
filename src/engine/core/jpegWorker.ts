import { toJpeg } from './canvas'

/** Sends the content of the JPEG file, or null if the picture can't be encoded. */
self.onmessage = async ({ data }: MessageEvent<ImageBitmap>) =>
  self.postMessage(await toJpeg(data).catch(() => null))
