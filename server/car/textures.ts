/*
 * Computes the brightness patterns of materials from formulas and seeded noise. An entry in
 * `tiles` pairs a scale with a function `at`, which `texture` calls for every texel of a 256 by
 * 256 tile on the first request; it then averages the tile down to one texel and caches the
 * result. To be seamless, a pattern must repeat after `SIDE` texels, which is why grid cells wrap
 * around and waves complete whole periods on a tile.
 */
import type { Finish } from '../shop/parts'
import { groove, norm, smoothstep } from './shapes'

/** The brightness of a material as a seamless tile; 1 leaves its color unchanged. `levels` are its mipmaps. */
export interface Texture {
  levels: Float32Array[]
  /** The side of the tile is 2^shift texture units. */
  shift: number
}
const SIDE = 256

/**
 * The same seed gives the same sequence of numbers, from 0 up to but not including 1, so tiles
 * look alike in every process. Each call advances the state, so an additional draw changes all
 * that follow.
 */
function noise(seed: number) {
  let state = seed * 2654435761
  return () => {
    state = (Math.imul(state ^ (state >>> 15), 0x2c1b3c6d) + 0x9e3779b9) | 0
    const mixed = Math.imul(state ^ (state >>> 12), 0x297a2d39)
    return ((mixed ^ (mixed >>> 15)) >>> 0) / 4294967296
  }
}

/** Cellular noise, which looks like grained leather: distances to the nearest and second nearest of random points. */
function pebbles(count: number, seed: number): (x: number, y: number) => [number, number] {
  const random = noise(seed)
  const cells = Array.from({ length: count * count }, () => [random(), random()] as const)
  return (x, y) => {
    const [gx, gy] = [(x / SIDE) * count, (y / SIDE) * count]
    const [i, j] = [Math.floor(gx), Math.floor(gy)]
    let [first, second] = [9, 9]
    for (let b = -1; b <= 1; b++)
      for (let a = -1; a <= 1; a++) {
        // Adding `count` keeps the index from going negative: `leather` also asks for 1.6 texels
        // above the first row, where j is -1.
        const cell = cells[((j + b + count) % count) * count + ((i + a + count) % count)]!
        const d = norm(i + a + cell[0] - gx, j + b + cell[1] - gy)
        if (d < first) [first, second] = [d, first]
        else if (d < second) second = d
      }
    return [first, second]
  }
}

function leather(count: number, depth: number, seed: number) {
  const cells = pebbles(count, seed)
  const height = (x: number, y: number) => {
    const [first, second] = cells(x, y)
    return smoothstep(0, 0.35, second - first)
  }
  // The first term lights slopes by comparing the height with that 1.6 texels earlier, the second
  // darkens creases. At `depth` 0.17, the bottom of a crease without slope gets 1 - 0.153 = 0.847,
  // and a flat top stays 1.
  return (x: number, y: number) =>
    1 + depth * (height(x, y) - height(x, y - 1.6)) - depth * 0.9 * (1 - height(x, y))
}

function speckle(depth: number, seed: number) {
  const random = noise(seed)
  const grain = Float32Array.from({ length: SIDE * SIDE }, () => random() - 0.5)
  return (x: number, y: number) => 1 + depth * grain[(y & 255) * SIDE + (x & 255)]!
}

/** Smooth noise from -0.5 to 0.5, with `across` by `down` patches on a tile. */
function patches(across: number, down: number, seed: number) {
  const random = noise(seed)
  const values = Float32Array.from({ length: across * down }, () => random() - 0.5)
  return (x: number, y: number) => {
    const [gx, gy] = [(x / SIDE) * across, (y / SIDE) * down]
    const [i, j] = [Math.floor(gx), Math.floor(gy)]
    const [a, b] = [smoothstep(0, 1, gx - i), smoothstep(0, 1, gy - j)]
    // The remainder joins the last patch to the first: with 5 across, x = 255 lies in patch 4 and
    // blends towards patch 0. Coordinates must not be negative.
    const at = (di: number, dj: number) => values[((j + dj) % down) * across + ((i + di) % across)]!
    return (at(0, 0) * (1 - a) + at(1, 0) * a) * (1 - b) + (at(0, 1) * (1 - a) + at(1, 1) * a) * b
  }
}

/** Short pile with lighter and darker areas, as if touched. */
function suede() {
  const [touched, rubbed, grain] = [patches(5, 6, 8), patches(14, 17, 9), speckle(0.4, 3)]
  return (x: number, y: number) => grain(x, y) + 0.16 * touched(x, y) + 0.26 * rubbed(x, y)
}

/** Long pile with visible brush strokes. */
function velvet() {
  const [strokes, fibres] = [patches(3, 9, 10), patches(128, 20, 11)]
  // Adding x slants the strokes by 45 degrees, and the tile still closes because both coordinates
  // repeat after 256.
  return (x: number, y: number) => 0.97 + 0.14 * strokes(x, (y + x) & 255) + 0.5 * fibres(x, y)
}

/** Padded diamonds between seams, lit from above. */
function quilt(x: number, y: number): number {
  // u and v follow the two diagonals and change by 3 over a tile, so the seams, at whole numbers,
  // meet at its edges.
  const u = (3 * (x + y)) / SIDE
  const v = (3 * (x - y)) / SIDE
  const a = Math.abs(u - Math.round(u))
  const b = Math.abs(v - Math.round(v))
  const line = Math.min(a, b)
  const slope = u - Math.floor(u) - (v - Math.floor(v))
  const swell = 1.05 - 0.34 * Math.pow(1 - line * 2, 4) - 0.16 * slope
  // The stitches run along the nearer seam, seven to a diamond's side, with thread on 60 % of
  // each.
  const dash = (a < b ? v : u) * 7
  const thread = line < 0.022 && dash - Math.floor(dash) < 0.6 ? 0.22 : 0
  return swell - 0.34 * groove(line, 0.06) + thread
}

/** Padded channels across a seat. */
function flutes(_x: number, y: number): number {
  const v = (3 * y) / SIDE
  const line = Math.abs(v - Math.round(v))
  return 1.04 - 0.2 * Math.pow(1 - line * 2, 4) - 0.14 * (v - Math.floor(v)) - 0.3 * groove(line, 0.06)
}

const tiles: Record<
  Finish | 'plastic' | 'cloth' | 'flutes',
  { shift: number; at: (x: number, y: number) => number }
> = {
  nappa: { shift: 8, at: leather(44, 0.1, 1) },
  grain: { shift: 8, at: leather(26, 0.17, 2) },
  quilted: {
    shift: 9,
    at: quilt,
  },
  flutes: { shift: 9, at: flutes },
  perforated: {
    shift: 7,
    at: (x, y) => {
      const [a, b] = [(x % 64) - 32, (y % 64) - 32]
      return 1 - 0.6 * smoothstep(13, 8, norm(a, b))
    },
  },
  suede: { shift: 8, at: suede() },
  velvet: { shift: 8, at: velvet() },
  rubber: {
    shift: 8,
    at: (x, y) => 1 + 0.14 * Math.sin((x / SIDE) * Math.PI * 32) * Math.sin((y / SIDE) * Math.PI * 32),
  },
  loop: {
    shift: 9,
    at: (() => {
      const cells = pebbles(54, 5)
      return (x: number, y: number) => {
        const [first] = cells(x, y)
        return 1.25 - 0.75 * smoothstep(0.1, 0.75, first)
      }
    })(),
  },
  carbon: {
    shift: 6,
    at: (x, y) => {
      // Bright and dark squares shift by one per row, as in twill: columns 0 and 1 are bright in
      // row 0, but 0 and 3 in row 1.
      const [i, j] = [Math.floor(x / 64), Math.floor(y / 64)]
      const along = (i + j) % 4 < 2
      const t = ((along ? y : x) % 128) / 128
      return (along ? 1.35 : 0.72) + 0.22 * Math.sin(t * Math.PI)
    },
  },
  wood: {
    shift: 10,
    at: (x, y) => {
      // p and q make one turn per tile and enter the sines in whole multiples, so the grain closes
      // at the edges.
      const [p, q] = [(x / SIDE) * Math.PI * 2, (y / SIDE) * Math.PI * 2]
      const bend = 1.6 * Math.sin(p) + 0.7 * Math.sin(2 * p + 1 + Math.sin(q))
      const rings = Math.sin(q * 9 + bend * 2) * 0.5 + Math.sin(q * 23 + bend * 3) * 0.25
      return 1 + 0.24 * rings
    },
  },
  plastic: { shift: 7, at: speckle(0.1, 6) },
  cloth: { shift: 8, at: speckle(0.14, 7) },
}

const textures = new Map<string, Texture>()
export function texture(name: keyof typeof tiles): Texture {
  let result = textures.get(name)
  if (!result) {
    const { shift, at } = tiles[name]
    let side = SIDE
    let level = new Float32Array(side * side)
    for (let y = 0; y < side; y++) for (let x = 0; x < side; x++) level[y * side + x] = at(x, y)
    const levels = [level]
    // Each round averages 2 by 2 texels, giving nine levels with sides of 256, 128 and so on down
    // to 1.
    while (side > 1) {
      const half = side / 2
      const next = new Float32Array(half * half)
      for (let y = 0; y < half; y++)
        for (let x = 0; x < half; x++) {
          const from = y * 2 * side + x * 2
          next[y * half + x] =
            (level[from]! + level[from + 1]! + level[from + side]! + level[from + side + 1]!) / 4
        }
      levels.push(next)
      level = next
      side = half
    }
    result = { levels, shift }
    textures.set(name, result)
  }
  return result
}
