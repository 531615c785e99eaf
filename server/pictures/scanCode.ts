import sharp from 'sharp'
import { renderSVG } from 'uqr'

/** A code that a phone's camera reads, as an image data URL. */
export async function drawScanCode(text: string): Promise<string> {
  const svg = renderSVG(text, { ecc: 'M', border: 2, pixelSize: 10 })
  const png = await sharp(Buffer.from(svg)).png({ palette: true }).toBuffer()
  return `data:image/png;base64,${png.toString('base64')}`
}
