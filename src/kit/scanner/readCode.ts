import jsQR from 'jsqr'

/** Pictures are reduced to this size, because larger ones take longer without better results. */
const LONGEST_SIDE_PX = 960

const canvas = document.createElement('canvas')
const context = canvas.getContext('2d', { willReadFrequently: true })!

/** Returns the text of the QR code in a picture or video frame, or undefined if there is none. */
export function readCode(picture: HTMLVideoElement | ImageBitmap): string | undefined {
  const [width, height] =
    picture instanceof HTMLVideoElement
      ? [picture.videoWidth, picture.videoHeight]
      : [picture.width, picture.height]
  if (!width || !height) return undefined
  const scale = Math.min(1, LONGEST_SIDE_PX / Math.max(width, height))
  canvas.width = Math.round(width * scale)
  canvas.height = Math.round(height * scale)
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  const { data } = context.getImageData(0, 0, canvas.width, canvas.height)
  return jsQR(data, canvas.width, canvas.height, { inversionAttempts: 'attemptBoth' })?.data || undefined
}
