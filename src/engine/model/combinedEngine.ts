import { driveInterior, type InteriorEngine } from '../panorama/interiorEngine'
import { Panorama } from '../panorama/panorama'
import { interior as startOptions } from '../panorama/starts'
import { createCarEngine, type CarEngineOptions } from './carEngine'
import { carProfiles, type CarProfileName } from './profiles'

export interface CombinedEngine {
  car: ReturnType<typeof createCarEngine>
  /** Engine of the interior editor. It can load while the exterior is shown, and keeps its look then. */
  interior: InteriorEngine
  readonly isInside: boolean
  /** Shows the interior. With `isAnimated` the camera moves from its current position into the car first. */
  showInterior(options?: { isAnimated: boolean }): Promise<void>
  /** Shows the exterior with the last camera position. */
  showExterior(): void
  dispose(): void
}

/**
 * Creates the engines for the exterior and for the interior panorama of a car. Both use one canvas; one is visible at a
 * time.
 */
export function createCombinedEngine(profile: CarProfileName, options: CarEngineOptions): CombinedEngine {
  const car = createCarEngine(profile, options)
  const { stage, view } = car
  const { interiorStartPose: startPose } = carProfiles[profile]
  const panorama = new Panorama(stage, { ...startOptions, startPose, idleStopMs: null })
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
    async showInterior({ isAnimated } = { isAnimated: false }) {
      if (isInside) return
      isInside = true
      const returnCamera = isAnimated ? await car.moveCameraInside() : undefined
      if (isInside) panorama.enter()
      returnCamera?.()
    },
    showExterior() {
      isInside = false
      stage.show(view)
    },
    dispose,
  }
}
