import sharp from 'sharp'
import { renderSVG } from 'uqr'

/** Draws a QR code as a PNG picture. */
export const scanCodePng = (text: string): Promise<Buffer> =>
  sharp(Buffer.from(renderSVG(text, { ecc: 'M', border: 2, pixelSize: 10 })))
    .png({ palette: true })
    .toBuffer()

/** Draws a QR code as a data URL. */
export const scanCodeDataUrl = async (text: string) =>
  `data:image/png;base64,${(await scanCodePng(text)).toString('base64')}`
