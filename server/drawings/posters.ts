/*
 * Draws the poster templates as SVG and converts them with sharp: a background as JPEG, a
 * foreground as transparent PNG, and a small thumbnail with sample content. A template consists of
 * SVG fragments for the ground and the front plus an ink color, all in the coordinates of a 1024 x
 * 624 canvas. `draw` combines the fragments that a kind needs, and `picture` scales them to the
 * output width. Only thumbnails fetch another picture, the sample car, before they are drawn.
 * Results go through the renderer's cache.
 */
import sharp from 'sharp'
import { defineDrawings } from '../drawing'
import { letteringSvg } from '../pictures/lettering'

/**
 * Poster templates of the shop. The app draws the look between background and foreground, and scan code, name and phone
 * number on top. Their positions are the same in all templates (in pixels of a poster that is 1024 wide).
 */
const SIZE = { width: 1024, height: 624 }
/**
 * The frame for the look. Shadow, border and sample car are all derived from it, so they move
 * along when it changes, but some paths in `contact` and the sample have fixed coordinates.
 */
const LOOK = { x: 68, y: 85, width: 604, height: 340 }
const CODE = { x: 787, y: 409, side: 115 }
/** The sample look on a template's thumbnail. Exteriors and interiors share the thumbnails. */
const SAMPLE = 'uploads/models/covers/cars/sedan/8f979e.png'
/**
 * Center of the column with the scan code: 787 + 115 / 2 = 844.5. The texts and lines on the right
 * are aligned to it.
 */
const MIDDLE = CODE.x + CODE.side / 2

interface Template {
  /** Background and shadows, below the look. */
  ground: string
  /** Texts, icons and borders, above the look. */
  front: string
  /**
   * Must be written as `#rrggbb`, because the sample's filter reads two hex digits per channel.
   * For `#1b1f8b`, red becomes 27 / 255, about 0.106, so black turns into the ink while white
   * stays white.
   */
  ink: string
}

/**
 * The filter region is larger than the shape, as the blur fades out over roughly three deviations,
 * about 39 pixels. The default margin of 10% would leave only 34 pixels above and below a look 340
 * high and cut the shadow off.
 */
const shadow = `<filter id="soft" x="-20%" y="-20%" width="140%" height="150%"><feGaussianBlur stdDeviation="13"/></filter>`
/**
 * A positive `grow` widens the box on all sides and a negative one shrinks it. With 6, the look's
 * box becomes x 62, y 79, 616 x 352; with -12 it becomes x 80, y 97, 580 x 316.
 */
const boxAttributes = ({ x, y, width, height }: typeof LOOK, grow = 0) =>
  `x="${x - grow}" y="${y - grow}" width="${width + 2 * grow}" height="${height + 2 * grow}"`
const look = (more: string, grow = 0) => `<rect ${boxAttributes(LOOK, grow)} ${more}/>`
/**
 * Leaves a margin of 11 around the scan code: a square of 137 that starts at 776, 398.
 */
const code = (more: string) =>
  `<rect x="${CODE.x - 11}" y="${CODE.y - 11}" width="${CODE.side + 22}" height="${CODE.side + 22}" ${more}/>`

/** Icons beside the shop's name and phone number. */
const contact = (ink: string) => `
  <g fill="none" stroke="${ink}" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round">
    <circle cx="${LOOK.x + 17}" cy="489" r="16.5" stroke-opacity=".35"/>
    <path d="M78 487v8h14v-8M76.5 483.5l2.5-4.5h12l2.5 4.5c0 4-4.2 4-4.2 0c0 4-4.3 4-4.3 0c0 4-4.2 4-4.2 0c0 4-4.3 4-4.3 0z"/>
    <circle cx="${LOOK.x + 17}" cy="539" r="16.5" stroke-opacity=".35"/>
    <path d="M80.500 531.500h3l1.500 4l-2 1.500a9 9 0 0 0 4.500 4.500l1.500-2l4 1.500v3a1.700 1.700 0 0 1-1.800 1.700a13 13 0 0 1-12.300-12.300a1.700 1.700 0 0 1 1.600-1.900z"/>
  </g>`

/** Concentric ellipses, the symbol of a 360-degree view. */
const rings = (x: number, y: number, stroke: string) =>
  [60, 112, 172, 240, 316, 400]
    .map((r) => `<ellipse cx="${x}" cy="${y}" rx="${r}" ry="${r * 0.42}" fill="none" stroke="${stroke}"/>`)
    .join('')

/**
 * The keys are the digits in the file names. `front` is also rendered without `ground`, so it must
 * not refer to the filters and gradients that `ground` defines. Both templates can use the id
 * `paper`, since each picture contains just one of them.
 */
const templates: Record<string, Template> = {
  1: {
    ink: '#1b1f8b',
    ground: `
      <defs>${shadow}
        <linearGradient id="deep" x1="0" y1="0" x2="1" y2="1"><stop stop-color="#23289c"/><stop offset="1" stop-color="#0e1152"/></linearGradient>
        <linearGradient id="paper" x1="0" y1="0" x2="0" y2="1"><stop stop-color="#ffffff"/><stop offset="1" stop-color="#e6e9f4"/></linearGradient>
      </defs>
      <rect width="1024" height="624" fill="url(#paper)"/>
      <path d="M0 0H1024V318L0 366Z" fill="url(#deep)"/>
      <g clip-path="path('M0 0H1024V318L0 366Z')" stroke-opacity=".14">${rings(880, 330, '#ffffff')}</g>
      ${look('fill="#080a36" opacity=".45" filter="url(#soft)" transform="translate(0 14)"')}
      ${look('fill="#ffffff"', 6)}`,
    front: `
      ${letteringSvg('专属定制', { x: MIDDLE, y: 172, sizePx: 58, fill: '#ffffff', anchor: 'middle', spacing: 0.06 })}
      <path d="M${MIDDLE - 22} 199h44" stroke="#8d93ff" stroke-width="2"/>
      ${letteringSvg('为您的爱车量身打造', { x: MIDDLE, y: 236, sizePx: 20, fill: '#c9ccf6', anchor: 'middle', spacing: 0.16 })}
      ${code('rx="10" fill="#ffffff" stroke="#1b1f8b" stroke-opacity=".18"')}
      ${letteringSvg('微信扫码查看方案', { x: MIDDLE, y: 562, sizePx: 16, fill: '#1b1f8b', anchor: 'middle', spacing: 0.08 })}`,
  },
  2: {
    ink: '#221816',
    ground: `
      <defs>${shadow}
        <radialGradient id="paper" cx=".35" cy=".3" r=".9"><stop stop-color="#fbf7f0"/><stop offset="1" stop-color="#e9dfd0"/></radialGradient>
      </defs>
      <rect width="1024" height="624" fill="url(#paper)"/>
      <rect x="22.500" y="22.500" width="979" height="579" fill="none" stroke="#b08d57" stroke-opacity=".7"/>
      <rect x="28.500" y="28.500" width="967" height="567" fill="none" stroke="#b08d57" stroke-opacity=".3"/>
      ${look('fill="#3a2412" opacity=".38" filter="url(#soft)" transform="translate(0 12)"')}`,
    front: `
      ${look('fill="none" stroke="#b08d57" stroke-width="1.5"', 7)}
      ${letteringSvg('量身定制', { x: MIDDLE + 22, y: 135, sizePx: 56, fill: '#221816', spacing: 0.1, column: true })}
      <path d="M${MIDDLE - 24} 92v226" stroke="#b08d57"/>
      ${letteringSvg('为您的爱车专属打造', { x: MIDDLE - 44, y: 108, sizePx: 17, fill: '#8a6a3c', spacing: 0.5, column: true })}
      ${code('fill="#ffffff" stroke="#b08d57"')}
      ${letteringSvg('微信扫码查看方案', { x: MIDDLE, y: 562, sizePx: 16, fill: '#5b4130', anchor: 'middle', spacing: 0.08 })}`,
  },
}

/**
 * The viewBox keeps the coordinates the same at every size: a width of 2048 gives a height of
 * 1248, and 512 gives 312.
 */
const picture = (content: string, widthPx: number) =>
  sharp(
    Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1024 624" width="${widthPx}" height="${(widthPx * SIZE.height) / SIZE.width}">${content}</svg>`,
    ),
  )

/** Sample content of a thumbnail: look, name and scan code. The car has the single color of the template. */
const sampleContent = (ink: string, car: Buffer) => `
  <filter id="print" color-interpolation-filters="sRGB"><feColorMatrix type="saturate" values="0"/><feComponentTransfer>
    ${['R', 'G', 'B'].map((c, i) => `<feFunc${c} type="table" tableValues="${parseInt(ink.slice(1 + 2 * i, 3 + 2 * i), 16) / 255} 1"/>`).join('')}
  </feComponentTransfer></filter>
  <rect ${boxAttributes(LOOK)} fill="#fbfbfa"/>
  <rect ${boxAttributes(LOOK)} fill="${ink}" opacity=".08"/>
  <image ${boxAttributes(LOOK, -12)} filter="url(#print)" href="data:image/png;base64,${car.toString('base64')}"/>
  <path d="M126 489h210M126 539h150" stroke="${ink}" stroke-width="13" stroke-linecap="round" opacity=".55"/>
  <path d="M797 419h38v38h-38zM854 419h38v38h-38zM797 476h38v38h-38zM854 476h14v14h-14zM878 500h14v14h-14zM878 476h14v10h-14z" fill="${ink}"/>`

/** Background and foreground of a template, and its thumbnail. */
export default defineDrawings([
  {
    pattern: /^appimg\/(posters_bg|posters_fg|muban)_(\d)\.(?:jpg|png)$/,
    draw([, kind, number]) {
      // A digit without a template yields undefined, so there is no picture for it.
      const template = templates[number!]
      return (
        template &&
        (async (renderer, pictureAt) => {
          // Relies on SAMPLE being a picture that can be drawn; null would make the thumbnail
          // fail.
          const car = kind === 'muban' ? (await pictureAt(SAMPLE))!.body : undefined
          // The key contains the template's full text and the sample car, so a change to either
          // leads to a new entry. `draw` in the callback is the function at the end of the module,
          // not this method, because a method's name isn't a variable.
          return renderer.cached([kind, template, car?.toString('base64')], async () => ({
            body: await draw(template, kind!, car),
            type: kind === 'posters_fg' ? 'image/png' : 'image/jpeg',
          }))
        })
      )
    },
  },
])

async function draw({ ground, front, ink }: Template, kind: string, car?: Buffer) {
  const above = contact(ink) + front
  // PNG keeps the transparency through which the look stays visible. The other kinds are opaque
  // and can be JPEG.
  if (kind === 'posters_fg') return picture(above, 2048).png().toBuffer()
  // The sample comes last, because its light box has to cover the ground inside the frame. `car`
  // is set for thumbnails only, so it also decides about the size.
  const below = car ? picture(ground + above + sampleContent(ink, car), 512) : picture(ground, 2048)
  // Without chroma subsampling, thin colored lines and small texts keep sharp edges.
  return below.jpeg({ quality: 92, chromaSubsampling: '4:4:4' }).toBuffer()
}
