/*
 * Makes the tutorial videos and their still pictures. For a video, the first car is prepared once
 * from the course's angle, colored with up to four schemes, and the results are blended into
 * frames for the encoder. The still is an ordinary scheme photo of the same size.
 */
import { type Angle, angleJob, schemePhoto } from '../car/angles'
import { renderOpaque } from '../car/render'
import { encodeWebm } from '../car/webm'
import { lookKey, palette } from '../car/materials'
import type { Picture } from '../car/renderJobs'
import type { CarRenderer } from '../car/carRenderer'
import { defineDrawings } from '../drawing'
import { CARS } from '../shop/cars'
import { findScheme, schemesOf } from '../shop/plans'

/** Tutorials, each with the camera angle of its video. The video shows a part in changing colors. */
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

function course(renderer: CarRenderer, angle: Angle): Promise<Picture> {
  const car = CARS[0]!
  const job = angleJob(renderer, car, angle, SIZE)
  // Plan ids are the car's id followed by two digits: car 101 gives 10105 for the floor and 10101
  // for other angles.
  const schemes = schemesOf(car.record.id * 100 + (angle === 'floor' ? 5 : 1)).slice(0, 4)
  const looks = schemes.map(({ id }) => findScheme(id)!.look)
  // The key contains all colors, so a changed scheme leads to a new video.
  return renderer.cached(['course', job, car.originalColors, looks.map(lookKey)], async () => {
    const gBuffer = await renderer.gBuffers.get(job)
    return videoOf(
      looks.map((look) => renderOpaque(gBuffer, palette(car.originalColors, look))),
      gBuffer,
    )
  })
}
/** A video of pictures that fade into each other. */
async function videoOf(pictures: Buffer[], { width, height }: { width: number; height: number }) {
  const [hold, fade] = [9, 5]
  const frames = pictures.flatMap((picture, i) => {
    const next = pictures[(i + 1) % pictures.length]!
    return Array.from({ length: hold + fade }, (_, step) => {
      // Steps 0 to 8 give 0 and show the picture unchanged, then steps 9 to 13 give 1/6 to 5/6.
      // The last picture fades into the first, so the video can loop.
      const fraction = Math.max(0, step - hold + 1) / (fade + 1)
      return fraction
        ? Buffer.from(picture.map((value, at) => value + (next[at]! - value) * fraction))
        : picture
    })
  })
  return { body: await encodeWebm(frames, { width, height, fps: 10 }), type: 'video/webm' }
}

export default defineDrawings([
  {
    pattern: /^video_course\/course_(\w+)\.(mp4|jpg)$/,
    draw([, name, kind]) {
      const angle = Object.hasOwn(COURSES, name!) ? COURSES[name!] : undefined
      if (!angle) return undefined
      return kind === 'jpg' ? schemePhoto('1010101', angle, SIZE) : (renderer) => course(renderer, angle)
    },
  },
])
