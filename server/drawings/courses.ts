import { type Angle, angleOrder, schemePhoto } from '../car/angles'
import { develop } from '../car/develop'
import { film } from '../car/film'
import { dressed, palette } from '../car/paint'
import type { Picture } from '../car/prints'
import type { Studio } from '../car/studio'
import { defineDrawings } from '../drawing'
import { CARS } from '../shop/cars'
import { findScheme, schemesOf } from '../shop/plans'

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
const SIZE = [640, 400] as const

function course(studio: Studio, angle: Angle): Promise<Picture> {
  const car = CARS[0]!
  const order = angleOrder(studio, car, angle, SIZE)
  const schemes = schemesOf(car.record.id * 100 + (angle === 'floor' ? 5 : 1)).slice(0, 4)
  const looks = schemes.map(({ id }) => findScheme(id)!.look)
  return studio.kept(['course', order, car.originalColors, looks.map(dressed)], async () => {
    const shot = await studio.shots.get(order)
    return filmOf(
      looks.map((look) => develop(shot, palette(car.originalColors, look))),
      shot,
    )
  })
}
/** Stills that melt into each other. */
async function filmOf(stills: Buffer[], { width, height }: { width: number; height: number }) {
  const [hold, fade] = [9, 5]
  const frames = stills.flatMap((still, i) => {
    const next = stills[(i + 1) % stills.length]!
    return Array.from({ length: hold + fade }, (_, step) => {
      const share = Math.max(0, step - hold + 1) / (fade + 1)
      return share ? Buffer.from(still.map((value, at) => value + (next[at]! - value) * share)) : still
    })
  })
  return { body: await film(frames, { width, height, fps: 10 }), type: 'video/webm' }
}

export default defineDrawings([
  {
    pattern: /^video_course\/course_(\w+)\.(mp4|jpg)$/,
    draw([, name, kind]) {
      const angle = Object.hasOwn(COURSES, name!) ? COURSES[name!] : undefined
      if (!angle) return undefined
      return kind === 'jpg' ? schemePhoto('1010101', angle, SIZE) : (studio) => course(studio, angle)
    },
  },
])
