/*
 * Draws the shop's JPEG thumbnails: cars, plans and schemes as photos from a chosen angle, and
 * materials as swatches. Each entry checks the names in its path, then leaves the work to
 * `schemePhoto`, `angleJob` or `renderSwatch`.
 */
import { type Angle, angleJob, isAngle, schemePhoto } from '../car/angles'
import { renderSwatch } from '../car/swatch'
import { defineDrawings } from '../drawing'
import { carOf } from '../shop/cars'
import { colorOf, colorsOf, materialOf, PATTERNS } from '../shop/parts'
import { planOf, schemesOf } from '../shop/plans'

/**
 * Takes the second color of the material's first group, so that group needs at least two colors.
 */
const firstColor = (material: string) => {
  const found = materialOf(material)
  return found && colorsOf(found)[0]!.colors[1]!.named
}

/**
 * Limits scenes to these sizes, since each further size would be another picture to render.
 */
const SIZES = new Set(['320x320', '800x500', '1280x720', '1600x640', '1600x900', '1600x1000', '600x800'])

export default defineDrawings([
  {
    pattern: /^uploads\/images\/cover\/car\/(\d+)(_wide|_card)?\.jpg$/,
    draw([, id, kind]) {
      const car = carOf(id!)
      if (!car) return undefined
      const [angle, size] =
        kind === '_card' ? (['seat', [600, 800]] as const) : (['seats', [800, 500]] as const)
      return (renderer) =>
        renderer.render(angleJob(renderer, car, kind === '_wide' ? 'cockpit' : angle, size), car, {})
    },
  },
  {
    pattern: /^uploads\/images\/cover\/plan\/(\d+)\.jpg$/,
    draw([, id]) {
      const first = schemesOf(Number(id))[0]
      // The last two digits of the plan's id select the angle: 50103 gives `rear`. Numbers beyond
      // the list, and 00, fall back to `seats`.
      const angles: Angle[] = ['cockpit', 'seats', 'rear', 'wheel', 'floor', 'seats', 'rear']
      return (
        planOf(id!) && first && schemePhoto(first.id, angles[(Number(id) % 100) - 1] ?? 'seats', [800, 500])
      )
    },
  },
  {
    pattern: /^uploads\/images\/cover\/scheme\/(\d+)\.jpg$/,
    // The plan's number sits in the third and fourth digits from the right: 5010502 gives 5, whose
    // schemes show the floor.
    draw: ([, id]) =>
      schemePhoto(id!, Math.floor(Number(id) / 100) % 100 === 5 ? 'floor' : 'seat', [320, 320]),
  },
  {
    // Any scheme from any angle, for banners, menus and albums.
    pattern: /^uploads\/images\/cover\/scene\/(\d+)_([a-z]+)_(\d+x\d+)\.jpg$/,
    draw([, id, angle, size]) {
      if (!isAngle(angle!) || !SIZES.has(size!)) return undefined
      return schemePhoto(id!, angle, size!.split('x').map(Number) as [number, number])
    },
  },
  {
    pattern: /^uploads\/images\/cover\/swatch\/(\w+?)_(\w+)\.jpg$/,
    // The first underscore separates material and color, so only a color can contain more of them.
    draw: ([, material, color]) =>
      materialOf(material!) && colorOf(color!)
        ? () => renderSwatch({ material: material!, color: color! })
        : undefined,
  },
  {
    pattern: /^uploads\/images\/cover\/material\/(\w+)\.jpg$/,
    draw([, named]) {
      const pattern = PATTERNS.find((p) => p.named === named)
      // A pattern is shown on `mlnappa`; any other name must be a material itself.
      const cover = pattern ? { material: 'mlnappa', pattern: named! } : { material: named! }
      const color = firstColor(cover.material)
      return color ? () => renderSwatch({ ...cover, color }) : undefined
    },
  },
])
