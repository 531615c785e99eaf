import sharp from 'sharp'
import { renderSVG } from 'uqr'

/** A code that a phone's camera reads. */
export const scanCodePicture = (text: string): Promise<Buffer> =>
  sharp(Buffer.from(renderSVG(text, { ecc: 'M', border: 2, pixelSize: 10 })))
    .png({ palette: true })
    .toBuffer()

/** The same as an image data URL. */
export const drawScanCode = async (text: string) =>
  `data:image/png;base64,${(await scanCodePicture(text)).toString('base64')}`
