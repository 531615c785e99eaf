/**
 * Holds the makers' logos as plain point lists, with the size of the ring around them. Each logo
 * is a list of separate strokes, and curved ones are sampled into points as well, so whatever
 * draws them needs only straight segments. A closed outline repeats its first point at the end.
 */
type Position = readonly [x: number, y: number]

/**
 * Samples a curve from the first to the last position in 12 steps. The middle position only pulls
 * the curve and isn't reached: with [-30, -16], [0, 34] and [30, -16], the point at t = 0.5 is [0,
 * 9].
 */
const quadraticCurve = ([ax, ay]: Position, [bx, by]: Position, [cx, cy]: Position): Position[] =>
  Array.from({ length: 13 }, (_, i) => {
    const t = i / 12
    const [a, b, c] = [(1 - t) ** 2, 2 * t * (1 - t), t * t]
    return [a * ax + b * bx + c * cx, a * ay + b * by + c * cy]
  })

/** Size of the ring around a maker's logo. */
export const RING = { wide: 54, high: 44 }
/** Logos of the sample makers, as lines around the origin; y runs downwards. */
export const MARKS: Record<string, readonly (readonly Position[])[]> = {
  beiyu: [
    [
      [-30, 14],
      [0, -26],
      [30, 14],
    ],
    [
      [-14, 16],
      [0, -4],
      [14, 16],
    ],
  ],
  yunzhan: [
    [
      [-34, 0],
      [-8, 0],
    ],
    [
      [8, 0],
      [34, 0],
    ],
    [
      [0, -34],
      [0, -8],
    ],
    [
      [0, 8],
      [0, 34],
    ],
  ],
  anlan: [quadraticCurve([-30, -16], [0, 34], [30, -16]), quadraticCurve([-16, -18], [0, 10], [16, -18])],
  hechuan: [
    [
      [-26, -20],
      [-26, 20],
    ],
    [
      [0, -30],
      [0, 30],
    ],
    [
      [26, -20],
      [26, 20],
    ],
  ],
  lingshuo: [
    [
      [-30, 18],
      [10, -26],
    ],
    [
      [-10, 26],
      [30, -18],
    ],
  ],
  qingyan: [
    [
      [-32, 0],
      [0, -20],
      [32, 0],
      [0, 20],
      [-32, 0],
    ],
  ],
  shancheng: [
    [
      [-32, 14],
      [-12, -14],
      [4, 8],
      [14, -6],
      [32, 14],
    ],
  ],
  zhouxing: [
    [
      [-30, -10],
      [30, -10],
    ],
    [
      [-22, 8],
      [22, 8],
    ],
    [
      [-12, 24],
      [12, 24],
    ],
  ],
  neibu: [
    [
      [0, -32],
      [0, 32],
    ],
    [
      [-28, -14],
      [0, 4],
      [28, -14],
    ],
  ],
  daizhengli: [quadraticCurve([-28, 4], [0, -60], [28, 4]), quadraticCurve([-16, 8], [0, -32], [16, 8])],
}
