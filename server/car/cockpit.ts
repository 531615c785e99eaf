/*
 * Builds the dashboard with its screens, the steering wheel with its column, and the center
 * console with the pedals, as lists of solids sized from one cabin layout. x runs sideways from
 * the middle of the car, y up, and z from the front of the car to the back. A solid's `distance`
 * gives the coarse shape, `relief` adds fine height to it, negative where something is sunk, and
 * `surface` writes the surface number, texture position and stitching into `to`. These callbacks
 * agree only because they repeat the same measures, so a slot or seam moved in one must be moved
 * in the others too.
 */
import type { CabinLayout } from './cabinLayouts'
import type { Solid, Surface } from './distanceField'
import { box, subtract, cylinder, groove, smoothUnion, norm, rect, capsule, smoothstep } from './shapes'
import { surfaceId, type SurfaceName } from './surfaceIds'

/**
 * Looks the number up once, when the solid is built, so the returned callback only stores it. It
 * leaves `u`, `v` and `thread` untouched.
 */
const onlySurface = (name: SurfaceName) => {
  const number = surfaceId(name)
  return (_x: number, _y: number, _z: number, to: Surface) => {
    to.id = number
  }
}

/**
 * Signed distance to the edge of the air vents in the trim strip, negative inside. `ax` is the distance from the middle
 * of the car.
 */
const VENTS: Record<CabinLayout['vents'], (ax: number, y: number) => number> = {
  // Sizes are half sizes. The inner slot spans 0.02 to 0.22, and because callers pass |x|, its
  // mirror image leaves a bar of 0.04 in the middle of the car.
  slots: (ax, y) =>
    Math.min(rect(ax - 0.63, y, 0.085, 0.0135, 0.008), rect(ax - 0.12, y, 0.1, 0.0135, 0.008)),
  // Both circles have the same radius, so it can be subtracted once, after the nearer center is
  // chosen.
  round: (ax, y) => Math.min(norm(ax - 0.64, y), norm(ax - 0.1, y)) - 0.0255,
  whole: (ax, y) => rect(ax, y + 0.014, 0.7, 0.0065, 0.006),
}

/**
 * Stacks four bodies from top to bottom (padded top, trim strip, lower part, plastic base) and
 * then adds the screens of the chosen style. The order in the list carries no meaning within this
 * function.
 */
export function dashboard({ width, belt, cowl, dashboard: style, vents }: CabinLayout): Solid[] {
  const vent = VENTS[vents]
  // `width` counts from the middle of the car to one side, so this is a half width as `box`
  // expects it.
  const half = width - 0.005
  const top = belt - 0.02
  // The z at which the dashboard ends towards the seats. Most parts below are placed relative to
  // it.
  const face = cowl + 0.52
  // Bends the dashboard, so that its ends reach back towards the doors.
  const wrap = (x: number, z: number) =>
    z - 0.1 * (x / half) * (x / half) * smoothstep(0, 1, Math.abs(x) / half)
  const ids = {
    upper: surfaceId('ybt_sb'),
    lower: surfaceId('ybt_xb'),
    trim: surfaceId('ybt_sp'),
    plastic: surfaceId('plastic'),
    chrome: surfaceId('chrome'),
    gloss: surfaceId('gloss'),
  }
  const wheelX = -0.375
  const strip = top - 0.115

  const solids: Solid[] = [
    {
      distance(x, y, z) {
        // All shapes are measured in the bent `lz`, not in z. At x = half, `wrap` subtracts the
        // full 0.1, so what is built at lz = face appears 0.1 further back; at half that x the
        // shift is only 0.0125.
        const lz = wrap(x, z)
        // The term with 0.07 tilts the pad: its upper side lies at top + 0.005 where lz = face and
        // rises by about 0.036 towards the cowl.
        const pad = box(
          x,
          y - top + 0.045 + 0.07 * (lz - face),
          lz - (cowl + face) / 2 + 0.02,
          half,
          0.05,
          0.3,
          0.042,
        )
        // Bending and tilting make the value differ from a true distance, and it may come out too
        // large. The factor shrinks it, so that a ray advancing by it doesn't jump through the
        // surface; the surface itself, at zero, doesn't move. These two styles have no hood above
        // the instruments.
        if (style === 'panorama' || style === 'band') return pad * 0.93
        const hood = box(x - wheelX, y - top + 0.01, lz - face + 0.1, 0.19, 0.035, 0.11, 0.034)
        return smoothUnion(pad, hood, 0.07) * 0.93
      },
      relief(x, y, z) {
        const lz = wrap(x, z)
        // Defroster slot, and the seam between two pieces of leather.
        const slot = rect(x, lz - cowl - 0.13, half - 0.25, 0.012, 0.01)
        // The edges of `smoothstep` are reversed on purpose: the depth grows from nothing 0.002
        // outside the slot to the full 0.008 at 0.003 inside it, which gives sloping walls instead
        // of a step.
        return -0.008 * smoothstep(0.002, -0.003, slot) - 0.003 * groove(lz - face + 0.06, 0.005)
      },
      surface(x, y, z, to) {
        const lz = wrap(x, z)
        to.id = rect(x, lz - cowl - 0.13, half - 0.25, 0.012, 0.01) < 0 ? ids.plastic : ids.upper
        to.u = x
        to.v = z
        const seam = lz - face + 0.06
        // Two rows of stitches, 0.008 to either side of the seam. Stitches repeat every 0.0085 and
        // fill 62 % of that: x = 0.021 is 2.47 repeats, and 0.47 < 0.62 gives thread. Taking |x|
        // first mirrors the pattern, because a remainder of a negative number would be negative.
        if (Math.abs(Math.abs(seam) - 0.008) < 0.0011 && (x / 0.0085) % 1 !== 0)
          to.thread = Math.abs(x / 0.0085) - Math.floor(Math.abs(x / 0.0085)) < 0.62 ? 1 : 0
      },
    },
    {
      // The strip ends at lz = face - 0.015, while the pad above ends at face + 0.02, so the pad
      // overhangs it by 0.035.
      distance: (x, y, z) => box(x, y - strip, wrap(x, z) - face + 0.12, half, 0.034, 0.105, 0.014),
      relief(x, y) {
        const slot = vent(Math.abs(x), y - strip)
        // A ripple with a period of 2π / 900, about 0.007, stands for the blades. The floor of the
        // vent therefore varies between 0.006 and 0.010 below the surface.
        const blades = 0.002 * Math.cos((y - strip) * 900)
        return slot < 0 ? -0.008 + blades : 0.0015 * smoothstep(0.006, 0.003, slot)
      },
      surface(x, y, z, to) {
        const slot = vent(Math.abs(x), y - strip)
        // The chrome ring is 0.0045 wide and lies on the collar that `relief` raises around the
        // opening.
        to.id = slot < 0 ? ids.plastic : slot < 0.0045 ? ids.chrome : ids.trim
        to.u = x
        to.v = y
      },
    },
    {
      distance(x, y, z) {
        const lz = wrap(x, z)
        // The last z term slants the rear side: it meets `face` at 0.05 below the strip's middle
        // and lies 0.036 further forward at the lower edge, which leaves room for the knees.
        const belly = box(
          x,
          y - strip + 0.125,
          lz - face + 0.15 - 0.2 * (y - strip + 0.05),
          half,
          0.105,
          0.15,
          0.045,
        )
        return belly * 0.93
      },
      relief(x, y) {
        const glovebox = rect(x - 0.42, y - strip + 0.125, 0.2, 0.065, 0.025)
        const drawer = rect(x - wheelX, y - strip + 0.125, 0.17, 0.06, 0.025)
        // The glovebox and the drawer are only outlines pressed into the surface. The larger
        // groove wins, so crossing lines would not add up to a deeper one.
        return -0.004 * Math.max(groove(glovebox, 0.004), groove(drawer, 0.004))
      },
      surface(x, y, _z, to) {
        to.id = ids.lower
        to.u = x
        to.v = y
      },
    },
    {
      // The height is fixed at 0.24 to 0.48 and doesn't follow `belt` as the parts above do.
      distance: (x, y, z) => box(x, y - 0.36, wrap(x, z) - cowl - 0.2, half, 0.12, 0.19, 0.05),
      surface: onlySurface('plastic'),
    },
  ]

  // Screens stand in front of the pad. u and v run from 0 to 1 over the displayed picture.
  const display = (
    name: 'screen' | 'cluster' | 'gloss',
    at: readonly [x: number, y: number, z: number],
    size: readonly [w: number, h: number],
    lean: number,
  ): Solid => {
    // With the name "gloss", the picture and the frame get the same number, which makes a screen
    // that is off.
    const picture = surfaceId(name)
    const [c, s] = [Math.cos(lean), Math.sin(lean)]
    // Moves a point into the screen's own frame: origin at its center, turned by `lean` (radians)
    // about the x axis. A rotation keeps lengths, so the box distance needs no correction.
    const local = (x: number, y: number, z: number) => {
      const [dy, dz] = [y - at[1], z - at[2]]
      return [x - at[0], dy * c + dz * s, dz * c - dy * s] as const
    }
    return {
      distance(x, y, z) {
        const [lx, ly, lz] = local(x, y, z)
        return box(lx, ly, lz, size[0] / 2, size[1] / 2, 0.009, 0.008)
      },
      surface(x, y, z, to) {
        const [lx, ly, lz] = local(x, y, z)
        // Only the side facing the seats shows the picture, inside a frame of 0.007. The back and
        // the edges stay gloss.
        const inside = lz > 0.004 && rect(lx, ly, size[0] / 2 - 0.007, size[1] / 2 - 0.007, 0.006) < 0
        to.id = inside ? picture : ids.gloss
        // Divides by the size without the frame, so 0 and 1 fall exactly on the picture's border:
        // for a width of 0.34, lx = 0.163 gives 0.163 / 0.326 + 0.5 = 1. v is flipped and starts
        // at the top.
        to.u = lx / (size[0] - 0.014) + 0.5
        to.v = 0.5 - ly / (size[1] - 0.014)
      },
    }
  }
  // Positions are centers and sizes are full sizes, so neighbors depend on each other. In the
  // "band" style the cluster ends at x = -0.2 and the screen starts at -0.195; widening one means
  // shifting the next. The last branch serves every remaining style.
  if (style === 'tablet')
    solids.push(
      display('screen', [0, top + 0.01, face + 0.03], [0.34, 0.2], 0.12),
      display('cluster', [wheelX, top + 0.025, face - 0.03], [0.27, 0.095], 0.12),
    )
  else if (style === 'panorama')
    solids.push(
      display('screen', [0.075, top + 0.035, face - 0.02], [0.46, 0.145], 0.14),
      display('cluster', [wheelX + 0.02, top + 0.035, face - 0.02], [0.33, 0.145], 0.14),
    )
  else if (style === 'band')
    // A low band of screens from the steering wheel to the passenger. The passenger's screen is off.
    solids.push(
      display('cluster', [wheelX, top + 0.028, face - 0.035], [0.35, 0.118], 0.1),
      display('screen', [0.02, top + 0.028, face - 0.035], [0.43, 0.118], 0.1),
      display('gloss', [0.452, top + 0.028, face - 0.035], [0.43, 0.118], 0.1),
    )
  else
    solids.push(
      display('screen', [0, top - 0.03, face + 0.035], [0.21, 0.28], 0.16),
      display('cluster', [wheelX, top + 0.025, face - 0.03], [0.29, 0.1], 0.12),
    )
  return solids
}

/** The steering wheel. Its rim has one leather at the sides and another at top and bottom. */
export function steeringWheel({ belt, cowl, wheel }: CabinLayout): Solid[] {
  const [sideGrips, topAndBottom] = [surfaceId('bt_am'), surfaceId('bt_bm')]
  const [plastic, chrome, gloss] = [surfaceId('plastic'), surfaceId('chrome'), surfaceId('gloss')]
  // The center of the wheel. Its x repeats `wheelX` of the dashboard; if they differ, the cluster
  // and hood are no longer in line with the wheel.
  const at = [-0.375, belt - 0.1, cowl + 0.8] as const
  const lean = 0.42
  const [c, s] = [Math.cos(lean), Math.sin(lean)]
  // In these coordinates the wheel lies flat in the lx-ly plane, and lz points along its axis,
  // back and up towards the driver.
  const local = (x: number, y: number, z: number) => {
    const [dy, dz] = [y - at[1], z - at[2]]
    return [x - at[0], dy * c - dz * s, dz * c + dy * s] as const
  }
  const RIM = 0.178
  const isSporty = wheel === 'sport'
  /** The lower spokes: two thin ones, one broad one, or two that spread. */
  const feet = {
    sport: { at: 0.022, half: 0.009 },
    comfort: { at: 0, half: 0.024 },
    lounge: { at: 0.062, half: 0.011 },
  }[wheel]
  return [
    {
      distance(x, y, z) {
        const [lx, ly, lz] = local(x, y, z)
        // Sport wheels are flat at the bottom. All rims are thicker at the sides, where the thumbs rest.
        const low = isSporty ? smoothstep(-0.1, -0.17, ly) * 0.022 : 0
        // A ring is a circle swept around a circle: this is the offset from the rim's center line
        // within the wheel's plane, and the `norm` below combines it with lz. Adding `low` pulls
        // the line inwards by up to 0.022.
        const ring = norm(lx, ly) - RIM + low
        const grip = 0.0165 + 0.0025 * smoothstep(0.5, 0.9, Math.abs(lx) / RIM)
        return norm(ring, lz) - grip
      },
      relief(x, y, z) {
        const [, ly] = local(x, y, z)
        // Two seams, at ly = 0.105 and -0.085, exactly where `surface` changes from one leather to
        // the other.
        return -0.003 * groove(Math.abs(ly - 0.01) - 0.095, 0.003)
      },
      surface(x, y, z, to) {
        const [lx, ly, lz] = local(x, y, z)
        to.id = Math.abs(ly - 0.01) < 0.095 ? sideGrips : topAndBottom
        // Angle times radius is a length along the rim, so the grain isn't stretched.
        to.u = Math.atan2(ly, lx) * RIM
        to.v = lz * 1.5
        // The seam on the inner side of the rim.
        if (Math.abs(lz) < 0.0016 && norm(lx, ly) < RIM) to.thread = (to.u / 0.006) % 1 > 0.35 ? 1 : 0
      },
    },
    {
      distance(x, y, z) {
        const [lx, ly, lz] = local(x, y, z)
        const hub = box(lx, ly + 0.005, lz + 0.012, 0.075, 0.062, 0.03, 0.028)
        // |lx| draws both spokes with one box. It spans 0.06 to 0.17 and so reaches into both the
        // hub and the rim, without a gap.
        const sides = box(Math.abs(lx) - 0.115, ly - 0.012, lz + 0.012, 0.055, 0.017, 0.009, 0.008)
        // For "comfort" `feet.at` is 0, and the mirrored halves merge into one spoke 0.048 wide.
        // For "lounge" the center moves outwards on the way down, from 0.062 at ly = -0.11 to
        // about 0.087 at the lower end.
        const lower = Math.abs(lx) - feet.at - (wheel === 'lounge' ? -0.45 * (ly + 0.11) : 0)
        const foot = box(lower, ly + 0.11, lz + 0.012, feet.half, 0.056, 0.008, 0.007)
        return smoothUnion(hub, Math.min(sides, foot), 0.03)
      },
      relief(x, y, z) {
        const [lx, ly] = local(x, y, z)
        const pad = rect(lx, ly + 0.002, 0.055, 0.045, 0.025)
        return (
          -0.0025 * groove(pad, 0.003) +
          0.002 * smoothstep(0.002, 0, rect(Math.abs(lx) - 0.105, ly - 0.012, 0.02, 0.011, 0.004))
        )
      },
      surface(x, y, z, to) {
        const [lx, ly] = local(x, y, z)
        const badge = Math.abs(norm(lx, ly + 0.002) - 0.0165)
        const isKey = rect(Math.abs(lx) - 0.105, ly - 0.012, 0.02, 0.011, 0.004) < 0
        // The first match wins. The margin of 0.03 is wide enough to take in the spreading
        // "lounge" spokes, whose outer edge reaches about 0.098 against a limit of 0.103.
        to.id =
          badge < 0.003 || (Math.abs(lx) < feet.at + feet.half + 0.03 && ly < -0.085)
            ? chrome
            : isKey
              ? gloss
              : plastic
      },
    },
    {
      distance: (x, y, z) => {
        const [lx, ly, lz] = local(x, y, z)
        const column = cylinder(lx, ly, lz + 0.14, 0.05, 0.1, 0.02)
        // A single rod through the column forms the stalks on both sides. It lies at lz = -0.075,
        // between wheel and dashboard.
        return smoothUnion(
          column,
          capsule(lx, ly, lz, [-0.17, 0.03, -0.075], [0.17, 0.03, -0.075], 0.0085),
          0.015,
        )
      },
      surface: onlySurface('plastic'),
    },
  ]
}

/**
 * Builds the console body, armrest, gear selector, rear vents and pedals. The layout must have at
 * least one row, because the first row sets the console's height and its rear end.
 */
export function centerConsole({ cowl, rows }: CabinLayout): Solid[] {
  const start = cowl + 0.36
  const hip = rows[0]!.y
  const end = rows[0]!.z + 0.2
  const height = hip + 0.085
  const middle = (start + end) / 2
  const armrest = surfaceId('zk_fsx')
  const [plastic, gloss, chrome, lower] = [
    surfaceId('plastic'),
    surfaceId('gloss'),
    surfaceId('chrome'),
    surfaceId('ybt_xb'),
  ]
  /** How much the top of the console rises towards the dashboard. */
  const rise = (z: number) => Math.max(0, start + 0.36 - z) * 0.42
  // Two circles of radius 0.037, seen from above. Their centers are 0.09 apart, which leaves a
  // bridge of 0.016 between the cups.
  const cup = (x: number, z: number) =>
    Math.min(norm(x + 0.002, z - end + 0.47), norm(x + 0.002, z - end + 0.56)) - 0.037
  return [
    {
      distance(x, y, z) {
        // Half of the rise goes into the center and half into the half height, so the bottom stays
        // at y = 0 while the top follows the slope.
        const body = box(
          x,
          y - height / 2 - rise(z) / 2,
          z - middle,
          0.118,
          height / 2 + rise(z) / 2,
          (end - start) / 2,
          0.022,
        )
        // The maximum intersects the endless vertical cylinders with everything above height -
        // 0.07, which gives the cups a floor.
        const hole = Math.max(cup(x, z), height - 0.07 - y)
        return subtract(body, hole, 0.006) * 0.9
      },
      relief(x, y, z) {
        const panel = rect(x, z - end + 0.58, 0.094, 0.235, 0.02)
        return -0.002 * groove(panel, 0.003) - 0.002 * groove(y - height * 0.62, 0.004)
      },
      surface(x, y, z, to) {
        const panel = rect(x, z - end + 0.58, 0.094, 0.235, 0.02)
        // The tolerance of 0.021 lets most of the rounded edge count as top. The inside of the
        // cups is lower than that and falls through to plastic.
        const isTop = y > height + rise(z) - 0.021
        const rim = Math.abs(cup(x, z))
        to.id = isTop
          ? rim < 0.004
            ? chrome
            : panel < 0
              ? gloss
              : panel < 0.003
                ? chrome
                : plastic
          : y > height * 0.62 && Math.abs(x) > 0.1
            ? lower
            : plastic
        to.u = z
        to.v = y
      },
    },
    {
      // The cushion starts 0.012 below the console's top, so no gap opens under it, and it ends
      // well behind the rear cup.
      distance: (x, y, z) => box(x, y - height - 0.022, z - end + 0.15, 0.106, 0.034, 0.17, 0.028),
      relief: (x, _y, z) =>
        -0.003 * groove(x, 0.004) - 0.002 * groove(rect(x, z - end + 0.15, 0.088, 0.15, 0.02), 0.004),
      surface(x, _y, z, to) {
        to.id = armrest
        to.u = x
        to.v = z
        if (Math.abs(Math.abs(x) - 0.0075) < 0.001 && Math.abs(z / 0.0085) % 1 < 0.62) to.thread = 1
      },
    },
    {
      // Gear selector, and the buttons in front of it.
      distance(x, y, z) {
        // `surface` below repeats this place as end - 0.7 to find the chrome cap, the uppermost
        // 0.01 of the knob.
        const at = end - 0.7
        const top = height + rise(at)
        const knob = box(x - 0.01, y - top - 0.03, z - at, 0.02, 0.032, 0.028, 0.012)
        const keys = box(
          x,
          y - top - 0.035 - rise(at - 0.13) * 0.35,
          z - at + 0.125,
          0.07,
          0.008,
          0.016,
          0.004,
        )
        return Math.min(knob, keys)
      },
      surface: (x, y, z, to) => {
        to.id = y > height + rise(end - 0.7) + 0.052 ? chrome : gloss
      },
    },
    {
      // Rear end with the air vents for the second row.
      distance: (x, y, z) => box(x, y - height + 0.08, z - end - 0.012, 0.1, 0.075, 0.02, 0.012),
      relief: (x, y) =>
        rect(Math.abs(x) - 0.045, y - height + 0.055, 0.036, 0.02, 0.006) < 0
          ? -0.005 + 0.002 * Math.cos(y * 800)
          : 0,
      surface: (x, y, _z, to) => {
        const slot = rect(Math.abs(x) - 0.045, y - height + 0.055, 0.036, 0.02, 0.006)
        to.id = slot < 0 ? plastic : slot < 0.003 ? chrome : gloss
      },
    },
    {
      // Pedals.
      distance(x, y, z) {
        // The term with 0.5 leans the pedals forward at the top. It also distorts the distance,
        // hence the factor of 0.85 on the result.
        const brake = box(x + 0.33, y - 0.2, z - cowl - 0.24 + (y - 0.2) * 0.5, 0.035, 0.035, 0.008, 0.006)
        const gas = box(x + 0.22, y - 0.15, z - cowl - 0.22 + (y - 0.15) * 0.5, 0.022, 0.075, 0.008, 0.006)
        return Math.min(brake, gas) * 0.85
      },
      relief: (_x, y) => 0.0015 * Math.cos(y * 420),
      surface: onlySurface('chrome'),
    },
  ]
}
