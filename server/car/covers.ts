/*
 * Finds the drawing for the path of a requested picture. `findCover` tries the rows in order; the
 * matching row checks the ids and names in the path and returns a function, so nothing is drawn
 * until the caller runs it with a studio. Views of cars go through `takeShot`, which fixes the
 * geometry, and are then colored with a palette made from the car's stock colors and a look.
 * Swatches are painted sample by sample without a shot, and badges and icons are SVG turned into
 * PNG.
 */
import sharp from 'sharp'
import { renderSVG } from 'uqr'
import { BRANDS, type Car, carOf, CARS } from '../shop/cars'
import { colourOf, coloursOf, type Cover, type Look, materialOf, PATTERNS } from '../shop/parts'
import { findScheme, planOf, schemesOf } from '../shop/plans'
import type { Camera } from './camera'
import { develop, developLayer } from './develop'
import { film } from './film'
import { paintSample, palette, toScreen } from './paint'
import { clamp, smooth } from './shapes'
import type { Shot } from './scan'
import { type Picture, png, type Studio } from './studio'
import { LIGHT_UNIT, SAMPLE } from './trace'
import { zone } from './zones'

/**
 * The work itself, postponed. A row returns undefined instead of a `Draw` when the path names
 * something unknown.
 */
type Draw = (studio: Studio) => Promise<Picture | null>

/** Where a photographer would stand: steps aside from a viewpoint, and the lens. */
const ANGLES = {
  seats: { view: 0, from: [-0.25, 0, -0.75], right: 155, down: 21, angle: 74 },
  cockpit: { view: 0, from: [0.3, 0.1, 0.08], right: -30, down: 24, angle: 78 },
  wheel: { view: 0, from: [-0.16, -0.06, -0.28], right: -28, down: 17, angle: 62 },
  rear: { view: 1, from: [0.1, 0.04, 0.1], right: -6, down: 12, angle: 84 },
  seat: { view: 0, from: [-0.1, -0.08, -0.62], right: 142, down: 22, angle: 54 },
  floor: { view: 0, from: [0.26, -0.12, -0.56], right: -4, down: 63, angle: 74 },
  boot: { view: 2, from: [0.1, 0.04, -0.32], right: 172, down: 40, angle: 84 },
} as const
export type Angle = keyof typeof ANGLES

/**
 * The request contains no colors, so one shot can be developed in several looks, as `course` does.
 * The aspect comes from the size, which keeps the picture undistorted.
 */
async function takeShot(
  studio: Studio,
  car: Car,
  angle: Angle,
  [width, height]: readonly [number, number],
): Promise<Shot> {
  const { view, from, right, down, angle: degrees } = ANGLES[angle]
  const camera: Camera = { right, down, angle: degrees, aspect: width / height }
  return studio.shots.get({ body: car.body, view, from, camera, width, height })
}
async function photograph(
  studio: Studio,
  car: Car,
  look: Look,
  angle: Angle,
  size: readonly [number, number],
): Promise<Picture> {
  return studio.jpeg(await takeShot(studio, car, angle, size), palette(car.stock, look))
}

/**
 * Resolves the scheme and its car at once and gives undefined if either is unknown, so a bad id is
 * noticed before any drawing starts.
 */
const ofScheme = (id: string, angle: Angle, size: readonly [number, number]): Draw | undefined => {
  const scheme = findScheme(id)
  const car = scheme && carOf(scheme.car.id)
  return car && ((studio) => photograph(studio, car, scheme.look, angle, size))
}

/** A piece of the covering itself, softly padded, as it lies in a sample book. */
export async function swatch(cover: Cover, side = 240): Promise<Picture> {
  // The piece only carries the covering through the normal painting code. Materials with a "loop"
  // finish are painted as a different piece from all the others.
  const piece = materialOf(cover.material)?.finish === 'loop' ? 'jd_mc' : 'zd_qz'
  const number = zone(piece)
  // The stock colors of the first car merely complete the palette; the painted piece itself takes
  // the requested cover.
  const colours = palette(CARS[0]!.stock, { [piece]: cover })
  // One sample and one light buffer are reused for all pixels. The sample holds whole numbers, so
  // fractions assigned to it are cut off.
  const sample = new Uint16Array(SAMPLE)
  const light = new Float32Array(3)
  const rgb = Buffer.alloc(side * side * 3)
  for (let y = 0; y < side; y++)
    for (let x = 0; x < side; x++) {
      // Places the pixel in a square from -1 to 1, with a to the right and b downwards.
      const [a, b] = [(2 * x) / side - 1, (2 * y) / side - 1]
      const rim = 1 - smooth(0.82, 1.02, Math.max(Math.abs(a), Math.abs(b)))
      // A soft ridge along the slanted line a + 0.6 b = -0.35. It brightens the light here and
      // feeds the second light value below.
      const fold = Math.exp(-Math.pow((a + b * 0.6 + 0.35) / 0.34, 2))
      sample[0] = number | (1 << 9)
      // Light falls from the upper left: 0.3 in the middle and 0.44 in that corner, before the
      // fold is added and the rim darkens it to as little as 55 %. Dividing by `LIGHT_UNIT`
      // converts it to the units in which samples store light.
      sample[1] = (0.3 - 0.07 * (a + b) + 0.1 * fold) * (0.55 + 0.45 * rim) * (1 / LIGHT_UNIT)
      sample[2] = clamp(0.035 * fold * rim, 0, 1) / LIGHT_UNIT
      // The whole swatch spans 300 texture units whatever its side is, so a larger picture shows
      // the same piece in more detail: the middle is 150 both for 120 of 240 and for 240 of 480
      // pixels.
      sample[3] = (x * 300) / side
      sample[4] = (y * 300) / side
      // Leaves the painted color in `light`, which the next line converts for the screen, channel
      // by channel.
      paintSample(sample, 0, colours, light)
      for (let c = 0; c < 3; c++) rgb[(y * side + x) * 3 + c] = toScreen(light[c]!)
    }
  const body = await sharp(rgb, { raw: { width: side, height: side, channels: 3 } })
    .jpeg({ quality: 90 })
    .toBuffer()
  return { body, type: 'image/jpeg' }
}

/**
 * Takes the second color of the material's first group, so that group needs at least two. An
 * unknown material gives undefined.
 */
const firstColour = (material: string) => {
  const found = materialOf(material)
  return found && coloursOf(found)[0]!.colours[1]!.named
}

async function drawn(svg: string): Promise<Picture> {
  return { body: await sharp(Buffer.from(svg)).png().toBuffer(), type: 'image/png' }
}

/** Badges of the invented makers: a few strokes in a ring, brushed metal. */
const STROKES = [
  'M-30 14 0-26 30 14M-14 16 0-4 14 16',
  'M-34 0H-8M8 0H34M0-34V-8M0 8V34',
  'M-30-16Q0 34 30-16M-16-18Q0 10 16-18',
  'M-26-20V20M0-30V30M26-20V20',
  'M-30 18 10-26M-10 26 30-18',
  'M-32 0 0-20 32 0 0 20Z',
  'M-32 14-12-14 4 8 14-6 32 14',
  'M-30-10H30M-22 8H22M-12 24H12',
  'M0-32V32M-28-14 0 4 28-14',
  'M-28 0A28 28 0 0 1 28 0M-16 4A16 16 0 0 1 16 4',
]
/**
 * Further makers reuse the ten drawings from the start: index 12 gets the same strokes as index 2.
 */
function badge(index: number): Promise<Picture> {
  const strokes = STROKES[index % STROKES.length]!
  return drawn(`<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200" viewBox="-60 -60 120 120">
    <defs><linearGradient id="m" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="#f4f5f6"/>
    <stop offset=".5" stop-color="#a9adb2"/><stop offset="1" stop-color="#dcdee0"/></linearGradient></defs>
    <g fill="none" stroke="url(#m)" stroke-linecap="round" stroke-linejoin="round">
    <ellipse rx="54" ry="44" stroke-width="4"/><path d="${strokes}" stroke-width="7"/><path d="M-50 0H-49.900" stroke-width=".1"/></g></svg>`)
}

/** The headset of customer service. */
const serviceIcon = () =>
  drawn(`<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200" viewBox="0 0 100 100">
    <circle cx="50" cy="50" r="48" fill="#a3c95a"/>
    <g fill="none" stroke="#14180c" stroke-width="5" stroke-linecap="round" stroke-linejoin="round">
    <path d="M27 56V48a23 23 0 0 1 46 0v8"/><path d="M72 66c-2 8-9 10-17 10"/></g>
    <rect x="21" y="50" width="12" height="19" rx="5" fill="#14180c"/><rect x="67" y="50" width="12" height="19" rx="5" fill="#14180c"/>
    <circle cx="51" cy="76" r="4.500" fill="#14180c"/></svg>`)

/**
 * Ignores the studio, and so can serve directly as a `Draw`. All six faces of the empty cube get
 * this same picture.
 */
const blank = async (): Promise<Picture> => ({
  body: await sharp({ create: { width: 256, height: 256, channels: 3, background: '#17181a' } })
    .jpeg()
    .toBuffer(),
  type: 'image/jpeg',
})

/** Fixed pictures of the app, each a look at one of the cars. */
const APP: Record<string, [scheme: string, angle: Angle, width: number, height: number]> = {
  'indexBanner.jpg': ['1010101', 'cockpit', 1600, 1000],
  'testDeduza.jpg': ['1210101', 'seats', 1600, 640],
  'v2pb_360jd.jpg': ['1010501', 'floor', 800, 500],
  'v2pb_pmjd.jpg': ['1020502', 'floor', 800, 500],
  'v2pb_wxd.jpg': ['1210501', 'boot', 800, 500],
  'trunk_back_path.jpg': ['1210502', 'boot', 1600, 1000],
}
/** Tutorials: a part that changes its colours, and the angle that shows it. */
const COURSES: Record<string, Angle> = {
  vr1: 'cockpit',
  vr2: 'seats',
  vr3: 'wheel',
  zd: 'seat',
  jd: 'floor',
  bt: 'wheel',
  yx: 'rear',
}
/**
 * Makes a looping film of one car whose colors change. The camera never moves, because all stills
 * are developed from a single shot; only pixel values have to be blended.
 */
async function course(studio: Studio, angle: Angle): Promise<Picture> {
  const [width, height] = [640, 400]
  const car = CARS[0]!
  const shot = await takeShot(studio, car, angle, [width, height])
  // Ids are built from digits: car 101 has plan 10105 for the floor and 10101 otherwise. With
  // fewer than four schemes the film just becomes shorter.
  const looks = schemesOf(car.record.id * 100 + (angle === 'floor' ? 5 : 1)).slice(0, 4)
  const stills = looks.map(({ id }) => develop(shot, palette(car.stock, findScheme(id)!.look)))
  const [hold, fade] = [9, 5]
  const frames = stills.flatMap((still, i) => {
    // The last still fades into the first, so the film can repeat without a jump.
    const next = stills[(i + 1) % stills.length]!
    return Array.from({ length: hold + fade }, (_, step) => {
      // Steps 0 to 8 give 0 and hold the still. Steps 9 to 13 give 1/6 to 5/6, and the full next
      // still is the first frame of the following hold. Four looks make 4 x 14 = 56 frames, or 5.6
      // seconds at 10 frames per second.
      const share = Math.max(0, step - hold + 1) / (fade + 1)
      // Held frames are the same buffer repeated, not copies, so changing one would change them
      // all.
      return share ? Buffer.from(still.map((value, at) => value + (next[at]! - value) * share)) : still
    })
  })
  return { body: await film(frames, { width, height, fps: 10 }), type: 'video/webm' }
}

/** A floor photo and the front seats that stand over it, for the viewer of stacked pictures. */
const STACK = { scheme: '1210501', seats: '1210101', size: [1920, 1080] } as const
/**
 * Uses the angle and size with which "foot_bottom_img.jpg" is drawn. Both schemes in `STACK` must
 * belong to the same car, or the seats won't line up with the floor below.
 */
async function seatsOverFloor(studio: Studio): Promise<Picture> {
  const [width, height] = STACK.size
  const { car, look } = findScheme(STACK.seats)!
  const { stock } = carOf(car.id)!
  const shot = await takeShot(studio, carOf(car.id)!, 'floor', STACK.size)
  // Only these two pieces are put on the layer.
  const seats = new Set([zone('zd_qz'), zone('zd_qx')])
  const rgba = developLayer(shot, palette(stock, look), palette(stock, {}), seats)
  return { body: await png(rgba, width, height), type: 'image/png' }
}

/**
 * The sizes that a scene path may ask for. They limit how large, and in how many variants, a
 * picture can be requested.
 */
const SIZES = new Set(['320x320', '800x500', '1280x720', '1600x640', '1600x900', '1600x1000', '600x800'])

/**
 * The first pattern that fits decides, even if its `draw` then returns undefined. `draw` receives
 * the whole match, so the captured groups start at its second element.
 */
const rows: { pattern: RegExp; draw(match: string[]): Draw | undefined }[] = [
  {
    pattern: /^uploads\/images\/cover\/car\/(\d+)(_wide|_card)?\.jpg$/,
    // Without a suffix the seats are shown, "_wide" shows the cockpit at the same size, and
    // "_card" is an upright picture of one seat. The empty look leaves the car in its stock
    // colors.
    draw([, id, kind]) {
      const car = carOf(id!)
      if (!car) return undefined
      const [angle, size] =
        kind === '_card' ? (['seat', [600, 800]] as const) : (['seats', [800, 500]] as const)
      return (studio) => photograph(studio, car, {}, kind === '_wide' ? 'cockpit' : angle, size)
    },
  },
  {
    pattern: /^uploads\/images\/cover\/plan\/(\d+)\.jpg$/,
    // The last two digits of the plan choose the angle: plan 10105 takes index 4, the floor.
    // Numbers outside the list, such as 00 or 08, fall back to the seats. The plan must exist and
    // have at least one scheme, whose look is used.
    draw([, id]) {
      const first = schemesOf(Number(id))[0]
      const angles: Angle[] = ['cockpit', 'seats', 'rear', 'wheel', 'floor', 'seats', 'rear']
      return (
        planOf(id!) &&
        first &&
        ofScheme(String(first.id), angles[(Number(id) % 100) - 1] ?? 'seats', [800, 500])
      )
    },
  },
  {
    pattern: /^uploads\/images\/cover\/scheme\/(\d+)\.jpg$/,
    // Cuts off the scheme's own two digits to reach the plan: 1010501 becomes 10105, which ends in
    // 05 and so shows the floor.
    draw: ([, id]) => ofScheme(id!, Math.floor(Number(id) / 100) % 100 === 5 ? 'floor' : 'seat', [320, 320]),
  },
  {
    // Any scheme from any angle: banners, menus and albums name these.
    pattern: /^uploads\/images\/cover\/scene\/(\d+)_([a-z]+)_(\d+x\d+)\.jpg$/,
    // `hasOwn` keeps names that every object inherits, such as "constructor", from passing as an
    // angle. The size check comes before the split, so both parts are known to be sensible
    // numbers.
    draw([, id, angle, size]) {
      if (!Object.hasOwn(ANGLES, angle!) || !SIZES.has(size!)) return undefined
      return ofScheme(id!, angle as Angle, size!.split('x').map(Number) as [number, number])
    },
  },
  {
    pattern: /^uploads\/images\/cover\/swatch\/(\w+?)_(\w+)\.jpg$/,
    // The lazy group splits at the first underscore, so a material's name can't contain one, while
    // a color's name can. Each must exist, but whether the material is offered in that color isn't
    // checked.
    draw: ([, material, colour]) =>
      materialOf(material!) && colourOf(colour!)
        ? () => swatch({ material: material!, colour: colour! })
        : undefined,
  },
  {
    pattern: /^uploads\/images\/cover\/material\/(\w+)\.jpg$/,
    // The name may be a pattern or a material, and patterns are looked up first. A pattern needs
    // something to lie on and is shown on "mlnappa".
    draw([, named]) {
      const pattern = PATTERNS.find((p) => p.named === named)
      const cover = pattern ? { material: 'mlnappa', pattern: named! } : { material: named! }
      const colour = firstColour(cover.material)
      return colour ? () => swatch({ ...cover, colour }) : undefined
    },
  },
  {
    pattern: /^uploads\/images\/cover\/brand\/(\w+)\.png$/,
    draw([, named]) {
      const index = BRANDS.findIndex((brand) => brand.named === named)
      return index < 0 ? undefined : () => badge(index)
    },
  },
  {
    pattern: /^appimg\/(\w+\.(?:jpg|png))$/,
    // Names with their own drawing come first, and the rest are looked up in `APP`. An unknown
    // file ends with an empty list, so `scheme` is undefined and so is the result.
    draw([, file]) {
      if (file === 'artificial_icon.png') return serviceIcon
      if (file === 'foot_bottom_img.jpg') return ofScheme(STACK.scheme, 'floor', STACK.size)
      if (file === 'foot_front_seat.png') return seatsOverFloor
      if (file === 'wxkfQrcode.png')
        return () => drawn(renderSVG('沐岚车改客服', { ecc: 'M', border: 2, pixelSize: 16 }))
      const [scheme, angle, ...size] = (Object.hasOwn(APP, file!) && APP[file!]) || []
      return scheme && angle ? ofScheme(scheme, angle, size as unknown as [number, number]) : undefined
    },
  },
  {
    pattern: /^video_course\/course_(\w+)\.(mp4|jpg)$/,
    // The still picture uses one fixed scheme, with the angle and size of the film, so it can
    // stand in its place.
    draw([, name, kind]) {
      const angle = Object.hasOwn(COURSES, name!) ? COURSES[name!] : undefined
      if (!angle) return undefined
      return kind === 'jpg' ? ofScheme('1010101', angle, [640, 400]) : (studio) => course(studio, angle)
    },
  },
  { pattern: /^appimg\/vr\/vr_null_bg\/cube_[0-5]\.jpg$/, draw: () => blank },
]

/**
 * Returns undefined both when no pattern fits and when the fitting row rejects the path; callers
 * can't tell these cases apart.
 */
export function findCover(path: string): Draw | undefined {
  for (const { pattern, draw } of rows) {
    const match = path.match(pattern)
    if (match) return draw(match)
  }
  return undefined
}
