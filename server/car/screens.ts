import { clamp, groove, norm, rect, smoothstep } from './shapes'

/** Pictures on the car's displays, in linear colors: a dark road map and the instrument cluster. */
export interface Picture {
  data: Float32Array
  width: number
  height: number
}
const pictures = new Map<string, Picture>()

export function screenPicture(kind: 'screen' | 'cluster'): Picture {
  let picture = pictures.get(kind)
  if (!picture) {
    const width = 640
    const height = kind === 'screen' ? 376 : 224
    picture = { data: new Float32Array(width * height * 3), width, height }
    const draw = kind === 'screen' ? map : instrument
    for (let y = 0; y < height; y++)
      for (let x = 0; x < width; x++)
        picture.data.set(draw(x / height, y / height, width / height), (y * width + x) * 3)
    pictures.set(kind, picture)
  }
  return picture
}

const line = (distance: number, half: number) => smoothstep(half + 0.003, half - 0.003, Math.abs(distance))

function map(x: number, y: number, w: number): [number, number, number] {
  const dock = smoothstep(0.16, 0.165, x)
  const ground = 0.012 + 0.012 * (1 - y)
  let [r, g, b] = [ground, ground * 1.15, ground * 1.4]
  const bend = 0.12 * Math.sin(x * 3.1) + 0.05 * Math.sin(x * 7)
  const river = smoothstep(0.075, 0.06, Math.abs(y - 0.82 - bend * 0.7))
  b += 0.035 * river
  g += 0.016 * river
  for (let i = 0; i < 7; i++) {
    const street = Math.max(
      line(y - 0.14 * i - bend * 0.4, 0.004),
      line(x - 0.27 * i - 0.1 * Math.sin(y * 3 + i), 0.004),
    )
    r += 0.035 * street
    g += 0.04 * street
    b += 0.045 * street
  }
  const route =
    line(y - 0.62 + (x - 0.2) * 0.32 - 0.09 * Math.sin(x * 5), 0.011) *
    smoothstep(0.35, 0.37, x) *
    smoothstep(1.35, 1.33, x)
  r += 0.16 * route
  g += 0.42 * route
  b += 0.06 * route
  const card = rect(x - w + 0.24, y - 0.2, 0.2, 0.14, 0.03)
  const onCard = smoothstep(0.003, -0.003, card)
  ;[r, g, b] = [
    r * (1 - onCard) + 0.035 * onCard,
    g * (1 - onCard) + 0.038 * onCard,
    b * (1 - onCard) + 0.045 * onCard,
  ]
  for (let i = 0; i < 3; i++) {
    const bar = smoothstep(
      0.003,
      -0.003,
      rect(x - w + 0.28 + i * 0.02, y - 0.13 - i * 0.06, 0.11 - i * 0.02, 0.011, 0.01),
    )
    r += (i ? 0.12 : 0.5) * bar
    g += (i ? 0.13 : 0.5) * bar
    b += (i ? 0.15 : 0.5) * bar
  }
  const icon = norm(x - 0.08, (((y - 0.02) / 0.19) % 1) * 0.19 - 0.095)
  const dots = smoothstep(0.036, 0.032, icon) * smoothstep(0.98, 0.97, y)
  const shade = 0.01 + 0.09 * dots
  return [r * dock + shade * (1 - dock), g * dock + shade * (1 - dock), b * dock + shade * 1.1 * (1 - dock)]
}

function instrument(x: number, y: number, w: number): [number, number, number] {
  let [r, g, b] = [0.006, 0.007, 0.009]
  for (const side of [-1, 1]) {
    const [dx, dy] = [x - w / 2 - side * w * 0.31, y - 0.52]
    const radius = norm(dx, dy)
    const turn = Math.atan2(dx, -dy) / 2.35
    const arc = groove(radius - 0.36, 0.02) * (Math.abs(turn) < 1 ? 1 : 0)
    const isOn = turn < (side < 0 ? -0.25 : 0.1) ? 1 : 0.16
    const ticks =
      groove(radius - 0.3, 0.022) *
      (Math.abs(turn * 8 - Math.round(turn * 8)) < 0.07 && Math.abs(turn) < 1.02 ? 1 : 0)
    r += 0.3 * arc * isOn + 0.25 * ticks
    g += 0.52 * arc * isOn + 0.26 * ticks
    b += 0.16 * arc * isOn + 0.28 * ticks
    const figure =
      smoothstep(0.004, -0.004, rect(Math.abs(dx) - 0.05, dy, 0.032, 0.075, 0.02)) -
      smoothstep(0.004, -0.004, rect(Math.abs(dx) - 0.05, dy, 0.016, 0.058, 0.01))
    r += 0.55 * figure
    g += 0.56 * figure
    b += 0.58 * figure
  }
  // The road ahead between the dials.
  const depth = clamp((y - 0.3) / 0.6, 0, 1)
  const lane = Math.abs(Math.abs(x - w / 2) - 0.03 - 0.13 * depth)
  const road = smoothstep(0.012, 0.004, lane) * smoothstep(0.3, 0.4, y) * smoothstep(0.92, 0.85, y)
  return [r + 0.16 * road, g + 0.2 * road, b + 0.24 * road]
}
