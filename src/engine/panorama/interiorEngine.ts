import type { Outcome } from '../core/tasks'
import type { EngineUi } from '../core/ui'
import { createPanorama } from './starts'
import type { Faces, HdSize } from './faces'
import type { CameraPose, LayeredLook, PanoramaView } from './types'

interface View {
  img_path: string
  img_vague: string
  /** Prefix of the mask's faces. */
  mask?: string
}

interface Place {
  /** Gets the canvas. */
  container: HTMLElement
  /** Feels the fingers; lies around or over the container. */
  touch: HTMLElement
  ui: EngineUi
}

const SNAPSHOTS = { share: [1600, 900], cover: [600, 323] } as const
/** A picture to share waits so long for the tiles in view; then it takes them as they are. */
const SHARPEN_MS = 4000

/** The panorama as the interior editor drives it. Steps may be called at any time: each waits for a start. */
export function createInteriorEngine(place: Place) {
  const own = createPanorama('interior', place)
  const { panorama } = own
  let starting: Promise<unknown> | null = null
  let lastStep = 0

  const toView = ({ img_path, img_vague, mask }: View): PanoramaView => ({
    img_path,
    img_vague,
    mask_path: mask ?? false,
  })

  /** Runs a step after the start under way, unless a later one has come meanwhile. */
  async function afterStart(step: () => Promise<Outcome>): Promise<Outcome> {
    const own = ++lastStep
    await starting
    return own === lastStep ? step() : 'overtaken'
  }
  const shown = async (outcome: Promise<Outcome>) => (await outcome) === 'shown'

  return {
    start(view: View): Promise<Outcome> {
      lastStep++
      const start = panorama.start(toView(view))
      starting = start
      // Customers look at the first picture before anybody turns it.
      void start.then((outcome) => (outcome === 'shown' ? panorama.sharpen() : undefined))
      return start
    },
    swap: (view: View): Promise<Outcome> => afterStart(() => panorama.switchTiles(toView(view))),
    /** Ends a start under way and empties the view. */
    release() {
      lastStep++
      panorama.release()
    },
    /** `isMerged` flattens them, for tablets that are short of memory. */
    showLayers: (look: LayeredLook, options?: { progress?: string; isMerged?: boolean }) =>
      shown(afterStart(() => panorama.startLayers(look, options))),
    swapLayer: (key: string, faces: Faces, kind: 'part' | 'zone') =>
      shown(kind === 'zone' ? panorama.swapZone(key, faces) : panorama.swapLayer(key, faces)),
    showLayer: (key: string, on: boolean) => panorama.showLayer(key, on),
    pose: (pose: CameraPose) => panorama.setPose(pose),
    rotate: (on: boolean, stopped: () => void) => panorama.autoRotate(on, stopped),
    compare: (prefix: string | null) => shown(panorama.compare(prefix)),
    composeHd: (look: LayeredLook, size: HdSize) => shown(afterStart(() => panorama.composeHd(look, size))),
    async snapshot(size: keyof typeof SNAPSHOTS): Promise<string> {
      // The picture is often taken from a pose where nobody has looked yet.
      await Promise.race([
        panorama.sharpen('edges'),
        new Promise((resolve) => setTimeout(resolve, SHARPEN_MS)),
      ])
      const [width, height] = SNAPSHOTS[size]
      return panorama.snapshot(width, height)
    },
    packLook: (folder: string, size: HdSize) => panorama.packLook(folder, size),
    /** For tests and measurements. */
    panorama,
    dispose: own.dispose,
  }
}

export type InteriorEngine = ReturnType<typeof createInteriorEngine>
