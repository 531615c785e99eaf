import type { CabinLayout } from './cabinLayouts'
import type { DistanceField, Solid, Surface } from './distanceField'
import { StudioEnvironment } from './studioEnvironment'
import { keyLightVisibility, type LightField, skyLight } from './light'
import { clamp, norm, smoothstep } from './shapes'
import { SURFACE_NAMES, surfaceId } from './surfaceIds'

/**
 * Number of 16-bit values in a sample: the surface id with thread, fineness and seam pattern; light; reflected light;
 * and two texture coordinates. A sample holds no colors, so any look can be rendered without tracing again.
 */
export const VALUES_PER_SAMPLE = 5
export const LIGHT_UNIT = 1 / 16384
/** The unit of texture coordinates is a quarter of a millimetre. */
const TEXTURE_UNIT = 0.00025

const SHINY = new Set((['chrome', 'stay', 'mirror', 'screen', 'cluster'] as const).map(surfaceId))
const GLASS = surfaceId('outside')
const CAR_PAINT = surfaceId('carPaint')
const GROUND = surfaceId('ground')
const SCREENS = new Set([surfaceId('screen'), surfaceId('cluster')])

/** Constant light, so that the footwells aren't black. */
const FILL = 0.075

const surface: Surface = { id: 0, u: 0, v: 0, thread: 0, seams: 0 }
const toLightUnits = (value: number) => clamp(Math.round(value / LIGHT_UNIT), 0, 65535)

const height = (solid: Solid, x: number, y: number, z: number) =>
  solid.distance(x, y, z) - (solid.relief ? solid.relief(x, y, z) : 0)

export class Tracer {
  constructor(
    private readonly field: DistanceField,
    private readonly light: LightField,
    private readonly layout: CabinLayout,
  ) {}

  /**
   * Returns how far all rays of a packet can go before one comes near a surface. `spread` is half the packet's width at
   * distance 1.
   */
  safeDistance(eye: readonly number[], direction: readonly number[], spread: number): number {
    const length = norm(direction[0]!, direction[1]!, direction[2]!)
    const [dx, dy, dz] = [direction[0]! / length, direction[1]! / length, direction[2]! / length]
    let t = 0
    for (let step = 0; step < 60; step++) {
      const free = this.field.distance(eye[0]! + dx * t, eye[1]! + dy * t, eye[2]! + dz * t) - spread * t
      if (free < 0.012) break
      t += (free * 0.9) / (1 + spread)
    }
    return t
  }

  /**
   * Traces one ray and writes its sample to `to`, at the index `at`. `spread` is the width of a pixel at distance 1.
   * The ray starts at the distance `start`.
   */
  trace(
    eye: readonly number[],
    direction: readonly number[],
    spread: number,
    to: Uint16Array<ArrayBufferLike>,
    at: number,
    start = 0,
  ): void {
    const { field } = this
    const length = norm(direction[0]!, direction[1]!, direction[2]!)
    const dx = direction[0]! / length
    const dy = direction[1]! / length
    const dz = direction[2]! / length
    let t = field.march(eye[0]!, eye[1]!, eye[2]!, dx, dy, dz, 0.0006, start)
    // Move closer to the surface. Contact shadows depend on tiny distances, and would show steps otherwise.
    for (let i = 0; i < 2; i++) t += field.distance(eye[0]! + dx * t, eye[1]! + dy * t, eye[2]! + dz * t)
    const x = eye[0]! + dx * t
    const y = eye[1]! + dy * t
    const z = eye[2]! + dz * t
    if (field.environment instanceof StudioEnvironment) {
      field.distance(x, y, z)
      if (!field.contains(x, y, z) || !field.nearestSolid) {
        this.traceGround(field.environment, eye, [dx, dy, dz], to, at)
        return
      }
    }
    field.distance(x, y, z)
    const solid = field.solids[field.nearestSolid]!
    surface.u = surface.v = NaN
    surface.thread = surface.seams = 0
    solid.surface(x, y, z, surface)

    if (surface.id === GLASS) {
      if (dz < 0 && this.traceBonnet(eye, dx, dy, dz, to, at)) return
      to[at] = GLASS
      to[at + 1] = toLightUnits(1)
      to[at + 2] = 0
      to[at + 3] = Math.round((Math.atan2(dx, -dz) / (2 * Math.PI) + 0.5) * 65535)
      to[at + 4] = Math.round((Math.asin(clamp(dy, -1, 1)) / Math.PI + 0.5) * 65535)
      return
    }

    // Seams and folds change the normal. The step grows with the size of the pixel, so that distant seams don't
    // flicker.
    const e = Math.max(0.0006, t * spread * 0.7)
    const a = height(solid, x + e, y - e, z - e)
    const b = height(solid, x - e, y - e, z + e)
    const c = height(solid, x - e, y + e, z - e)
    const d = height(solid, x + e, y + e, z + e)
    let nx = a - b - c + d
    let ny = -a - b + c + d
    let nz = -a + b - c + d
    const size = norm(nx, ny, nz) || 1
    nx /= size
    ny /= size
    nz /= size
    const facing = -(nx * dx + ny * dy + nz * dz)

    const open = this.ambientOcclusion(x, y, z, nx, ny, nz)
    let light = (this.light.at(x, y, z, nx, ny, nz) + FILL) * open
    let highlight = 0
    const { keyLight } = field.environment
    const [kx, ky, kz] = keyLight.direction
    const towards = nx * kx + ny * ky + nz * kz
    if (towards > 0) {
      const seen = keyLightVisibility(field, [x + nx * 0.004, y + ny * 0.004, z + nz * 0.004])
      light += keyLight.light * seen * towards
      const mirrored = 2 * towards * facing + dx * kx + dy * ky + dz * kz
      highlight = 0.5 * seen * Math.pow(clamp(mirrored, 0, 1), 12)
    }

    const twice = 2 * facing
    const rx = dx + nx * twice
    const ry = dy + ny * twice
    const rz = dz + nz * twice
    const fresnel = 0.04 + 0.96 * Math.pow(1 - clamp(facing, 0, 1), 5)
    let reflected: number
    if (SHINY.has(surface.id))
      reflected = this.mirrorReflection(x + nx * 0.004, y + ny * 0.004, z + nz * 0.004, rx, ry, rz)
    else
      reflected =
        (this.glossyReflection(x, y, z, rx, ry, rz) * open + highlight) *
        Math.min(0.018 + fresnel * 0.75, 0.3)
    if (SCREENS.has(surface.id)) reflected *= fresnel

    if (SCREENS.has(surface.id)) {
      surface.u *= 65535 * TEXTURE_UNIT
      surface.v *= 65535 * TEXTURE_UNIT
    } else if (Number.isNaN(surface.u)) {
      const [ax, ay, az] = [Math.abs(nx), Math.abs(ny), Math.abs(nz)]
      surface.u = ax > ay && ax > az ? z : x
      surface.v = ay > ax && ay > az ? z : y
    }
    // Size of the pixel on the surface, as a logarithm in steps of half an octave above `TEXTURE_UNIT`.
    const footprint = (t * spread) / Math.max(0.2, Math.abs(facing))
    const fineness = clamp(Math.round(2 * Math.log2(footprint / TEXTURE_UNIT)), 0, 15)
    to[at] = surface.id | (surface.thread > 0 ? 256 : 0) | (fineness << 9) | (surface.seams << 13)
    to[at + 1] = toLightUnits(light)
    to[at + 2] = toLightUnits(reflected)
    to[at + 3] = Math.round(surface.u / TEXTURE_UNIT) & 65535
    to[at + 4] = Math.round(surface.v / TEXTURE_UNIT) & 65535
  }

  /** Writes a sample of the studio's ground, with the shadows of the objects on it. */
  private traceGround(
    environment: StudioEnvironment,
    eye: readonly number[],
    [dx, dy, dz]: readonly [number, number, number],
    to: Uint16Array<ArrayBufferLike>,
    at: number,
  ) {
    const { groundLevel } = environment
    const fall = dy < -0.001 ? (groundLevel - eye[1]!) / dy : 99
    const [x, z] = [eye[0]! + dx * fall, eye[2]! + dz * fall]
    const { field } = this
    const { min, max } = field.bounds
    const margin = Math.min(x - min[0], max[0] - x, z - min[2], max[2] - z)
    let seen = 1
    if (margin > 0) {
      const free =
        this.light.at(x, groundLevel, z, 0, 1, 0) / this.light.at(min[0], groundLevel, min[2], 0, 1, 0)
      const shade = Math.min(1, free) * this.ambientOcclusion(x, groundLevel, z, 0, 1, 0)
      const lit = keyLightVisibility(field, [x, groundLevel + 0.004, z], 0.16)
      seen = 1 + (shade * (0.62 + 0.38 * lit) - 1) * smoothstep(0, 0.25, margin)
    }
    to[at] = GROUND
    to[at + 1] = toLightUnits(environment.groundLight(x, z) * seen)
    to[at + 2] = to[at + 3] = to[at + 4] = 0
  }

  /**
   * Writes a sample of the bonnet if the ray hits it, and returns whether it does. The bonnet lies outside the cabin's
   * distance field and is approximated by a slightly curved sheet.
   */
  private traceBonnet(
    eye: readonly number[],
    dx: number,
    dy: number,
    dz: number,
    to: Uint16Array<ArrayBufferLike>,
    at: number,
  ): boolean {
    const { belt, cowl, width } = this.layout
    const top = (x: number, along: number) =>
      belt +
      0.05 -
      0.05 * along * along -
      0.1 * x * x +
      0.013 * smoothstep(0.2, 0.46, Math.abs(x) - 0.1 * along)
    let t = (cowl - eye[2]!) / dz
    for (let step = 0; step < 24; step++) {
      const [x, y, along] = [eye[0]! + dx * t, eye[1]! + dy * t, cowl - eye[2]! - dz * t]
      if (along > 1.05 || Math.abs(x) > width - 0.06 - 0.06 * along * along) return false
      const above = y - top(x, along)
      if (above > 0.0015) {
        t += Math.max(0.004, above * 1.6)
        continue
      }
      const slope = (top(x + 0.01, along) - top(x - 0.01, along)) / 0.02
      const [nx, ny, nz] = [-slope, 1, -0.1 * along]
      const size = norm(nx, ny, nz)
      const facing = -(nx * dx + ny * dy + nz * dz) / size
      const mirrored = [
        dx + (2 * facing * nx) / size,
        dy + (2 * facing * ny) / size,
        dz + (2 * facing * nz) / size,
      ] as const
      to[at] = CAR_PAINT
      to[at + 1] = toLightUnits(0.05)
      to[at + 2] = toLightUnits(
        (0.04 + 0.6 * Math.pow(1 - clamp(facing, 0, 1), 4)) * skyLight(...mirrored) * 0.13,
      )
      to[at + 3] = to[at + 4] = 0
      return true
    }
    return false
  }

  /** Contact shadows: how much of the space directly above the surface is free. 1 means all of it. */
  private ambientOcclusion(x: number, y: number, z: number, nx: number, ny: number, nz: number): number {
    let taken = 0
    let weight = 1
    for (let h = 0.009; h < 0.2; h *= 2.6) {
      const d = this.field.distance(x + nx * h, y + ny * h, z + nz * h)
      taken += (weight * Math.max(0, h - d)) / h
      weight *= 0.78
    }
    return Math.pow(clamp(1 - taken * 0.4, 0.1, 1), 1.3)
  }

  /** Blurred reflection of the windows, for materials such as leather. */
  private glossyReflection(x: number, y: number, z: number, rx: number, ry: number, rz: number): number {
    const { environment } = this.field
    const seen = environment.glossAt(x, y, z, rx, ry, rz)
    return seen > 0 ? seen * environment.lightFrom(rx, ry, rz) : 0
  }

  private mirrorReflection(x: number, y: number, z: number, rx: number, ry: number, rz: number): number {
    const { field } = this
    const t = field.march(x, y, z, rx, ry, rz, 0.003)
    const [hx, hy, hz] = [x + rx * t, y + ry * t, z + rz * t]
    if (!field.contains(hx, hy, hz)) return field.environment.lightFrom(rx, ry, rz)
    field.distance(hx, hy, hz)
    const id = surface.id
    const { u, v, thread, seams } = surface
    field.solids[field.nearestSolid]!.surface(hx, hy, hz, surface)
    const isGlass = surface.id === GLASS
    const isBright = SURFACE_NAMES[surface.id] === 'roof'
    Object.assign(surface, { id: id, u, v, thread, seams })
    if (isGlass) return field.environment.lightFrom(rx, ry, rz) * 0.8
    return this.light.at(hx, hy, hz, -rx, -ry, -rz) * (isBright ? 0.5 : 0.15) * smoothstep(0, 0.05, t)
  }
}
