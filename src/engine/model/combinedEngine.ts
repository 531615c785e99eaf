import { driveInterior, type InteriorEngine } from '../panorama/interiorEngine'
import { Panorama } from '../panorama/panorama'
import { interior as start } from '../panorama/starts'
import { createCarEngine, type CarPlace } from './carEngine'
import { carProfiles, type CarProfileName } from './profiles'

export interface CombinedEngine {
  car: ReturnType<typeof createCarEngine>
  /** All that the interior editor asks for. It may load before one goes in, and keeps its look outside. */
  interior: InteriorEngine
  readonly isInside: boolean
  /** Shows the interior; `flies` takes the customer there from where the car is seen. */
  goIn(how?: { flies: boolean }): Promise<void>
  /** Shows the car from where it was seen last. */
  goOut(): void
  dispose(): void
}

/** The car from outside and its interior panorama, taking turns on one canvas. */
export function createCombinedEngine(profile: CarProfileName, place: CarPlace): CombinedEngine {
  const car = createCarEngine(profile, place)
  const { stage, view } = car
  const { seat: startPose } = carProfiles[profile]
  const panorama = new Panorama(stage, { ...start, startPose, idleStopMs: null })
  const dispose = () => {
    panorama.dispose()
    car.dispose()
  }
  let isInside = false

  return {
    car,
    interior: driveInterior(Promise.resolve({ panorama, dispose: () => panorama.release() })),
    get isInside() {
      return isInside
    },
    async goIn({ flies } = { flies: false }) {
      if (isInside) return
      isInside = true
      const returnCamera = flies ? await car.flyIn() : undefined
      if (isInside) panorama.enter()
      returnCamera?.()
    },
    goOut() {
      isInside = false
      stage.show(view)
    },
    dispose,
  }
}
