import { openCanvas } from '../core/canvas'
import { prefetchPicture } from '../core/pictures'
import type { LoadResult } from '../core/loadTasks'
import type { EngineUi } from '../core/ui'
import { FirstFrame, FRONT_FACES } from './firstFrame'
import { type Face, facePicture, FACES, type HdSize } from './faces'
import type { Panorama } from './panorama'
import type { OwnPanorama } from './starts'
import type { CameraPose } from '../core/view'
import type { Layer, LayeredLook, PanoramaView } from './types'

interface View {
  img_path: string
  img_vague: string
  /** Prefix of the mask's faces. */
  mask?: string
}

interface EngineOptions {
  /** Gets the canvas. */
  container: HTMLElement
  /** Feels the fingers; lies around or over the container. */
  inputElement: HTMLElement
  ui: EngineUi
}

const SNAPSHOTS = { share: [1600, 900], cover: [600, 323] } as const
/** A picture to share waits so long for the tiles in view; then it takes them as they are. */
const SHARPEN_MS = 4000

/** So long the script that draws everything else waits for a first picture that is on its way. */
const FIRST_MS = 1000

/** The panorama with the page to itself. What draws is a large script of its own: a first picture goes ahead of it. */
export function createInteriorEngine(place: EngineOptions) {
  // It holds the page up for a moment: what the page asks for at its start goes first.
  const canvas = Promise.resolve().then(() => openCanvas(place.container, false))
  let first: Promise<unknown> | undefined

  async function open() {
    const context = await canvas
    await first
    const { createPanorama } = await import('./starts')
    // It may have been asked for meanwhile.
    await first
    return createPanorama('interior', { ...place, context })
  }

  return driveInterior(open(), (...picture) => {
    const shown = canvas.then((context) => !!context && showFirstFrame(context, ...picture))
    first = Promise.race([shown, new Promise((resolve) => setTimeout(resolve, FIRST_MS))])
    return shown
  })

  async function showFirstFrame(
    context: WebGL2RenderingContext,
    ...[faces, isWanted, middlePx]: Parameters<ShowFirst>
  ) {
    const picture = new FirstFrame(context)
    const put = async (face: Face) => {
      const bitmap = await faces[face]!
      if (isWanted()) picture.put(face, bitmap)
    }
    try {
      await Promise.all(FRONT_FACES.map(put))
      if (!isWanted()) return false
      picture.draw(middlePx() / place.container.offsetWidth)
      place.container.append(context.canvas as HTMLCanvasElement)
      // What draws from then on needs all of them, or takes the picture back.
      await Promise.all(faces)
      return isWanted()
    } catch {
      return false
    } finally {
      picture.dispose()
    }
  }
}

/** Shows six soft faces, in face order, while nothing else can draw; false when it didn't come to that. */
type ShowFirst = (
  faces: Promise<ImageBitmap>[],
  isWanted: () => boolean,
  middlePx: () => number,
) => Promise<boolean>

/**
 * The panorama as the interior editor drives it. Steps may be called at any time: each waits for a start, and for the
 * panorama to open; meanwhile the first pictures are on their way.
 */
export function driveInterior(whenOpen: Promise<OwnPanorama>, showFirstFrame?: ShowFirst) {
  const opening = whenOpen.then((opened) => (own = opened))
  let own: OwnPanorama | undefined
  let starting: Promise<unknown> | null = null
  let lastStep = 0
  let middlePx = 0

  /** Runs steps in the order in which they were called. */
  const step = <Result>(run: (panorama: Panorama) => Result | Promise<Result>): Promise<Result> =>
    opening.then(({ panorama }) => run(panorama))
  /** Runs a step after the start under way, unless a later one has come meanwhile. */
  async function afterStart(run: (panorama: Panorama) => Promise<LoadResult>): Promise<LoadResult> {
    const own = ++lastStep
    await starting
    return own === lastStep ? step(run) : 'overtaken'
  }
  const shown = async (outcome: Promise<LoadResult>) => (await outcome) === 'shown'
  const toView = ({ img_path, img_vague, mask }: View): PanoramaView => ({
    img_path,
    img_vague,
    mask_path: mask ?? false,
  })

  return {
    /** Settles when the engine can draw; rejects where the tablet can't. */
    opened: opening.then(() => true),
    start(view: View): Promise<LoadResult> {
      const ownStep = ++lastStep
      const lowRes = { prefix: view.img_vague, type: 'jpg' } as const
      const faces = own ? [] : FACES.map((face) => prefetchPicture(facePicture(lowRes, face)))
      const start = step((panorama) => panorama.start(toView(view)))
      starting = start
      // Customers look at the first picture before anybody turns it.
      void start.then((outcome) => {
        // Asking for so many tiles at once would hold that picture up.
        const loadVisibleTiles = () => void (ownStep === lastStep && own?.panorama.loadVisibleTiles())
        if (outcome === 'shown') requestAnimationFrame(() => setTimeout(loadVisibleTiles))
      })
      if (own || !showFirstFrame) return start
      const first = showFirstFrame(
        faces,
        () => !own && ownStep === lastStep,
        () => middlePx,
      )
      return first.then((isShown) => (isShown && !view.mask ? 'shown' : start))
    },
    swap: (view: View): Promise<LoadResult> => afterStart((panorama) => panorama.switchTiles(toView(view))),
    /** Ends a start under way and empties the view. */
    release() {
      lastStep++
      return step((panorama) => panorama.release())
    },
    /** `isMerged` flattens them, for tablets that are short of memory. */
    showLayers: (look: LayeredLook, options?: { progress?: string; isMerged?: boolean }) =>
      shown(afterStart((panorama) => panorama.startLayers(look, options))),
    swapLayers: (layers: Layer[]) => shown(step((panorama) => panorama.swapLayers(layers))),
    showLayer: (key: string, on: boolean) => step((panorama) => panorama.showLayer(key, on)),
    pose: (pose: CameraPose) => step((panorama) => panorama.setPose(pose)),
    setPictureShift(px: number) {
      middlePx = px
      return step((panorama) => panorama.setPictureShift(px))
    },
    readPose: () => step((panorama) => panorama.pose),
    rotate: (on: boolean, stopped: () => void) => step((panorama) => panorama.autoRotate(on, stopped)),
    compare: (prefix: string | null, ended?: () => void) =>
      shown(step((panorama) => panorama.compare(prefix, ended))),
    composeHd: (look: LayeredLook, size: HdSize) =>
      shown(afterStart((panorama) => panorama.composeHd(look, size))),
    snapshot: (size: keyof typeof SNAPSHOTS): Promise<string> =>
      step(async (panorama) => {
        // The picture is often taken from a pose where nobody has looked yet.
        const waited = new Promise((resolve) => setTimeout(resolve, SHARPEN_MS))
        await Promise.race([panorama.loadVisibleTiles('edges'), waited])
        const [width, height] = SNAPSHOTS[size]
        return panorama.snapshot(width, height)
      }),
    packLook: (folder: string, size: HdSize, signal?: AbortSignal) =>
      step((panorama) => panorama.packLook(folder, size, signal)),
    /** For tests and measurements, once it is open. */
    get panorama() {
      return own!.panorama
    },
    dispose() {
      lastStep++
      void opening.then(({ dispose }) => dispose())
    },
  }
}

export type InteriorEngine = ReturnType<typeof createInteriorEngine>
