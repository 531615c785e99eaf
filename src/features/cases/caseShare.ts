import { encode } from 'uqr'
import { settings } from '@/settings'

/** Address of a page in the web app for customers. */
const demoPage = (name: string, key: string, id: number | string) =>
  `${settings.demoHost.replace(/\/*$/, '/')}demoShare/#/pages/index/${name}?${key}=${encodeURIComponent(id)}`

export const casePage = (id: number | string) => demoPage('caseDetail', 'case_id', id)
export const sharePage = (id: number | string) => demoPage('index', 'share_id', id)
export const shopPicture = () =>
  `${settings.demoHost.replace(/\/*$/, '/')}demoShare/static/imgs/icon_test_shop_img.png`

const CODE_PX = 70

/** Returns a QR code as an image data URL, for the content of a share. */
export function codePicture(text: string): string {
  const { data, size } = encode(text, { ecc: 'L', border: 1 })
  const dot = Math.ceil(CODE_PX / size)
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = size * dot
  const context = canvas.getContext('2d')!
  data.forEach((row, y) =>
    row.forEach((isDark, x) => {
      context.fillStyle = isDark ? '#000' : '#fff'
      context.fillRect(x * dot, y * dot, dot, dot)
    }),
  )
  return canvas.toDataURL()
}
