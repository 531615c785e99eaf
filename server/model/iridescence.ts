import { clamp } from './math'

/** Sensitivity of the eye to light waves, for X, Y and Z: strength, position and width of the curve. */
const EYE_SENSITIVITY = [
  [5.4856e-13, 1.681e6, 4.3278e9],
  [4.4201e-13, 1.7953e6, 9.3046e9],
  [5.2481e-13, 2.2084e6, 6.6121e9],
] as const
const TO_SCREEN = [
  [3.2404542, -1.5371385, -0.4985314],
  [-0.969266, 1.8760108, 0.041556],
  [0.0556434, -0.2040259, 1.0572252],
] as const
const fresnel = (f0: number, cos: number) => f0 + (1 - f0) * (1 - cos) ** 5
const reflectance = (a: number, b: number) => ((a - b) / (a + b)) ** 2

/**
 * The color of light that went through a film twice, by interference. It depends on the path length and the phase
 * shift at the back of the film.
 */
function interferenceColor(pathLength: number, shifts: readonly number[]) {
  const phase = 2 * Math.PI * pathLength * 1e-9
  const xyz = EYE_SENSITIVITY.map(
    ([value, place, width], i) =>
      value *
      Math.sqrt(2 * Math.PI * width) *
      Math.cos(place * phase + shifts[i]!) *
      Math.exp(-(phase ** 2) * width),
  )
  xyz[0]! +=
    9.747e-14 *
    Math.sqrt(2 * Math.PI * 4.5282e9) *
    Math.cos(2.2399e6 * phase + shifts[0]!) *
    Math.exp(-4.5282e9 * phase ** 2)
  return TO_SCREEN.map((row) => (row[0] * xyz[0]! + row[1] * xyz[1]! + row[2] * xyz[2]!) / 1.0685e-7)
}

/**
 * The color that a surface with a thin film reflects. `base` is its reflectance without the film, `cos` the cosine of
 * the viewing angle.
 */
export function iridescentColor(
  base: readonly number[],
  cos: number,
  index: number,
  thickness: number,
): number[] {
  const inside = Math.sqrt(1 - (1 - cos * cos) / index ** 2)
  const front = fresnel(reflectance(index, 1), cos)
  const through = 1 - front
  const behind = base.map((value) => {
    const root = Math.sqrt(clamp(value, 0, 0.9999))
    const baseIndex = (1 + root) / (1 - root)
    return {
      reflected: fresnel(reflectance(baseIndex, index), inside),
      shift: Math.PI + (baseIndex < index ? Math.PI : 0),
    }
  })
  const pathLength = 2 * index * thickness * inside
  const [once, twice] = [1, 2].map((times) =>
    interferenceColor(
      times * pathLength,
      behind.map(({ shift }) => times * shift),
    ),
  ) as [number[], number[]]
  return behind.map(({ reflected }, c) => {
    const both = clamp(front * reflected, 1e-5, 0.9999)
    const back = (through ** 2 * reflected) / (1 - both)
    const wave = (back - through) * Math.sqrt(both)
    const seen = front + back + 2 * wave * (once[c]! + Math.sqrt(both) * twice[c]!)
    // Convert to the reflectance of a surface that faces the viewer, which the shading expects.
    const edge = Math.min((1 - cos) ** 5, 0.9999)
    return (Math.max(0, seen) - edge) / (1 - edge)
  })
}
