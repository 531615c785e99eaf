import type { Plan } from './bodies'
import type { Field, Solid, Surface } from './field'
import { Backdrop } from './backdrop'
import { lampSeen, type LightField, outsideLight } from './light'
import { clamp, norm, smooth } from './shapes'
import { ZONES, zone } from './zones'

/**
 * What a direction meets, in five numbers of 16 bits, free of any colour: zone with thread, fineness and seams, light, shine,
 * and the place on the covering. Any look can be painted from these without asking the scene again.
 */
export const SAMPLE = 5
export const LIGHT_UNIT = 1 / 16384
/** Place on the covering in steps of a quarter millimetre. */
const PLACE_UNIT = 0.00025

const SHINY = new Set((['chrome', 'stay', 'mirror', 'screen', 'cluster'] as const).map(zone))
const GLASS = zone('outside')
const BONNET = zone('hood')
const GROUND = zone('ground')
const SCREENS = new Set([zone('screen'), zone('cluster')])

/** A little light from nowhere, as a photographer brings it for the footwells. */
const FILL = 0.075

const surface: Surface = { zone: 0, u: 0, v: 0, thread: 0, seams: 0 }
const store = (value: number) => clamp(Math.round(value / LIGHT_UNIT), 0, 65535)

const height = (solid: Solid, x: number, y: number, z: number) =>
  solid.distance(x, y, z) - (solid.relief ? solid.relief(x, y, z) : 0)

export class Tracer {
  constructor(
    private readonly field: Field,
    private readonly light: LightField,
    private readonly plan: Plan,
  ) {}

  /** How far all rays of a bundle can go together, `spread` being its half width at distance 1. */
  reach(eye: readonly number[], direction: readonly number[], spread: number): number {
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

  /** `spread` is the width of a pixel at distance 1; nothing is met before `start`. */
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
    // Down to the surface itself: contact shadows read hairbreadths, and would show contour lines.
    for (let i = 0; i < 2; i++) t += field.distance(eye[0]! + dx * t, eye[1]! + dy * t, eye[2]! + dz * t)
    const x = eye[0]! + dx * t
    const y = eye[1]! + dy * t
    const z = eye[2]! + dz * t
    if (field.room instanceof Backdrop) {
      field.distance(x, y, z)
      if (!field.contains(x, y, z) || !field.nearest) {
        this.ground(field.room, eye, [dx, dy, dz], to, at)
        return
      }
    }
    field.distance(x, y, z)
    const solid = field.solids[field.nearest]!
    surface.u = surface.v = NaN
    surface.thread = surface.seams = 0
    solid.surface(x, y, z, surface)

    if (surface.zone === GLASS) {
      if (dz < 0 && this.bonnet(eye, dx, dy, dz, to, at)) return
      to[at] = GLASS
      to[at + 1] = store(1)
      to[at + 2] = 0
      to[at + 3] = Math.round((Math.atan2(dx, -dz) / (2 * Math.PI) + 0.5) * 65535)
      to[at + 4] = Math.round((Math.asin(clamp(dy, -1, 1)) / Math.PI + 0.5) * 65535)
      return
    }

    // The normal leans with seams and folds; the footprint keeps these from flickering far away.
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

    const open = this.openness(x, y, z, nx, ny, nz)
    let light = (this.light.at(x, y, z, nx, ny, nz) + FILL) * open
    let gleam = 0
    const { key } = field.room
    const [kx, ky, kz] = key.direction
    const towards = nx * kx + ny * ky + nz * kz
    if (towards > 0) {
      const seen = lampSeen(field, [x + nx * 0.004, y + ny * 0.004, z + nz * 0.004])
      light += key.light * seen * towards
      const mirrored = 2 * towards * facing + dx * kx + dy * ky + dz * kz
      gleam = 0.5 * seen * Math.pow(clamp(mirrored, 0, 1), 12)
    }

    const twice = 2 * facing
    const rx = dx + nx * twice
    const ry = dy + ny * twice
    const rz = dz + nz * twice
    const glance = 0.04 + 0.96 * Math.pow(1 - clamp(facing, 0, 1), 5)
    let shine: number
    if (SHINY.has(surface.zone))
      shine = this.reflection(x + nx * 0.004, y + ny * 0.004, z + nz * 0.004, rx, ry, rz)
    else shine = (this.sheen(x, y, z, rx, ry, rz) * open + gleam) * Math.min(0.018 + glance * 0.75, 0.3)
    if (SCREENS.has(surface.zone)) shine *= glance

    if (SCREENS.has(surface.zone)) {
      surface.u *= 65535 * PLACE_UNIT
      surface.v *= 65535 * PLACE_UNIT
    } else if (Number.isNaN(surface.u)) {
      const [ax, ay, az] = [Math.abs(nx), Math.abs(ny), Math.abs(nz)]
      surface.u = ax > ay && ax > az ? z : x
      surface.v = ay > ax && ay > az ? z : y
    }
    // Steps of half an octave above a quarter millimetre.
    const footprint = (t * spread) / Math.max(0.2, Math.abs(facing))
    const fineness = clamp(Math.round(2 * Math.log2(footprint / PLACE_UNIT)), 0, 15)
    to[at] = surface.zone | (surface.thread > 0 ? 256 : 0) | (fineness << 9) | (surface.seams << 13)
    to[at + 1] = store(light)
    to[at + 2] = store(shine)
    to[at + 3] = Math.round(surface.u / PLACE_UNIT) & 65535
    to[at + 4] = Math.round(surface.v / PLACE_UNIT) & 65535
  }

  /** The studio's ground, with the shadows that things throw on it. */
  private ground(
    room: Backdrop,
    eye: readonly number[],
    [dx, dy, dz]: readonly [number, number, number],
    to: Uint16Array<ArrayBufferLike>,
    at: number,
  ) {
    const { level } = room
    const fall = dy < -0.001 ? (level - eye[1]!) / dy : 99
    const [x, z] = [eye[0]! + dx * fall, eye[2]! + dz * fall]
    const { field } = this
    const { min, max } = field.bounds
    const margin = Math.min(x - min[0], max[0] - x, z - min[2], max[2] - z)
    let seen = 1
    if (margin > 0) {
      const free = this.light.at(x, level, z, 0, 1, 0) / this.light.at(min[0], level, min[2], 0, 1, 0)
      const shade = Math.min(1, free) * this.openness(x, level, z, 0, 1, 0)
      const lit = lampSeen(field, [x, level + 0.004, z], 0.16)
      seen = 1 + (shade * (0.62 + 0.38 * lit) - 1) * smooth(0, 0.25, margin)
    }
    to[at] = GROUND
    to[at + 1] = store(room.pool(x, z) * seen)
    to[at + 2] = to[at + 3] = to[at + 4] = 0
  }

  /** The bonnet beyond the windscreen lies outside the cabin's field: a slightly crowned sheet. */
  private bonnet(
    eye: readonly number[],
    dx: number,
    dy: number,
    dz: number,
    to: Uint16Array<ArrayBufferLike>,
    at: number,
  ): boolean {
    const { belt, cowl, width } = this.plan
    const top = (x: number, along: number) =>
      belt + 0.05 - 0.05 * along * along - 0.1 * x * x + 0.013 * smooth(0.2, 0.46, Math.abs(x) - 0.1 * along)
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
      to[at] = BONNET
      to[at + 1] = store(0.05)
      to[at + 2] = store(
        (0.04 + 0.6 * Math.pow(1 - clamp(facing, 0, 1), 4)) * outsideLight(...mirrored) * 0.13,
      )
      to[at + 3] = to[at + 4] = 0
      return true
    }
    return false
  }

  /** Contact shadows: how much of the room right above the surface is free. */
  private openness(x: number, y: number, z: number, nx: number, ny: number, nz: number): number {
    let taken = 0
    let weight = 1
    for (let h = 0.009; h < 0.2; h *= 2.6) {
      const d = this.field.distance(x + nx * h, y + ny * h, z + nz * h)
      taken += (weight * Math.max(0, h - d)) / h
      weight *= 0.78
    }
    return Math.pow(clamp(1 - taken * 0.4, 0.1, 1), 1.3)
  }

  /** The windows as a soft gleam on leather. */
  private sheen(x: number, y: number, z: number, rx: number, ry: number, rz: number): number {
    const { room } = this.field
    const seen = room.glance(x, y, z, rx, ry, rz)
    return seen > 0 ? seen * room.lamp(rx, ry, rz) : 0
  }

  private reflection(x: number, y: number, z: number, rx: number, ry: number, rz: number): number {
    const { field } = this
    const t = field.march(x, y, z, rx, ry, rz, 0.003)
    const [hx, hy, hz] = [x + rx * t, y + ry * t, z + rz * t]
    if (!field.contains(hx, hy, hz)) return field.room.lamp(rx, ry, rz)
    field.distance(hx, hy, hz)
    const mark = surface.zone
    const { u, v, thread, seams } = surface
    field.solids[field.nearest]!.surface(hx, hy, hz, surface)
    const isGlass = surface.zone === GLASS
    const isBright = ZONES[surface.zone] === 'roof'
    Object.assign(surface, { zone: mark, u, v, thread, seams })
    if (isGlass) return field.room.lamp(rx, ry, rz) * 0.8
    return this.light.at(hx, hy, hz, -rx, -ry, -rz) * (isBright ? 0.5 : 0.15) * smooth(0, 0.05, t)
  }
}
