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
  /** Address prefix of the mask's faces. */
  mask?: string
}

interface EngineOptions {
  /** The canvas is added to this element. */
  container: HTMLElement
  /** Receives touch, pointer and wheel events. Lies around or over the container. */
  inputElement: HTMLElement
  ui: EngineUi
}

interface SnapshotOptions {
  pose?: CameraPose
  signal?: AbortSignal
}

const SNAPSHOTS = { share: [1600, 900], cover: [600, 323] } as const
/** Longest wait for the visible tiles before a snapshot is taken. */
const SHARPEN_MS = 4000

/** Longest wait for the first picture before the rendering script is started. */
const FIRST_MS = 1000

/**
 * Creates the panorama of an interior editor. three.js and the panorama are loaded as a separate large script; a first
 * picture is drawn in plain WebGL before it has arrived.
 */
export function createInteriorEngine(place: EngineOptions) {
  // Creating the WebGL context blocks the page for a moment, so let the page send its first requests before.
  const canvas = Promise.resolve().then(() => openCanvas(place.container, false))
  let first: Promise<unknown> | undefined

  async function open() {
    const context = await canvas
    await first
    const { createPanorama } = await import('./starts')
    // The first picture may have been requested while the script was loading.
    await first
    if (!context?.isContextLost()) return createPanorama('interior', { ...place, context })
    // The tablet was asleep meanwhile. Browsers don't restore a context that three.js didn't use yet, so take a new one.
    ;(context.canvas as HTMLCanvasElement).remove()
    return createPanorama('interior', place)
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
    if (context.isContextLost()) return false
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
      // Wait for the remaining faces, because the panorama needs all of them and replaces this picture if one is missing.
      await Promise.all(faces)
      return isWanted()
    } catch {
      return false
    } finally {
      picture.dispose()
    }
  }
}

/** Draws six low-resolution faces, in face order, before three.js has loaded. Returns false if that was not possible or not wanted any more. */
type ShowFirst = (
  faces: Promise<ImageBitmap>[],
  isWanted: () => boolean,
  middlePx: () => number,
) => Promise<boolean>

/**
 * The methods that the interior editor calls. They may be called at any time: each waits until the panorama is open and the
 * current start has ended. The first pictures are downloaded meanwhile.
 */
export function driveInterior(whenOpen: Promise<OwnPanorama>, showFirstFrame?: ShowFirst) {
  const opening = whenOpen.then((opened) => (own = opened))
  let own: OwnPanorama | undefined
  let starting: Promise<unknown> | null = null
  let lastStep = 0
  let middlePx = 0

  /** Runs a step as soon as the panorama is open. Steps run in the order of the calls. */
  const step = <Result>(run: (panorama: Panorama) => Result | Promise<Result>): Promise<Result> =>
    opening.then(({ panorama }) => run(panorama))
  /** Runs a step after the current start has ended, unless a newer step was called meanwhile. */
  async function afterStart(run: (panorama: Panorama) => Promise<LoadResult>): Promise<LoadResult> {
    const own = ++lastStep
    await starting
    return own === lastStep ? step(run) : 'superseded'
  }
  const shown = async (outcome: Promise<LoadResult>) => (await outcome) === 'shown'
  const toView = ({ img_path, img_vague, mask }: View): PanoramaView => ({
    img_path,
    img_vague,
    mask_path: mask ?? false,
  })

  return {
    /** Resolves when the engine can render. Rejects if the tablet has no WebGL. */
    opened: opening.then(() => true),
    start(view: View): Promise<LoadResult> {
      const thisStep = ++lastStep
      const lowRes = { prefix: view.img_vague, type: 'jpg' } as const
      const faces = own ? [] : FACES.map((face) => prefetchPicture(facePicture(lowRes, face)))
      const start = step((panorama) => panorama.start(toView(view)))
      starting = start
      // Load the visible tiles now, because customers look at the first picture before anyone rotates it.
      void start.then((outcome) => {
        // Wait until the first frame is on screen; so many requests at once would delay it.
        const loadVisibleTiles = () => void (thisStep === lastStep && own?.panorama.loadVisibleTiles())
        if (outcome === 'shown') requestAnimationFrame(() => setTimeout(loadVisibleTiles))
      })
      if (own || !showFirstFrame) return start
      const first = showFirstFrame(
        faces,
        () => !own && thisStep === lastStep,
        () => middlePx,
      )
      return first.then((isShown) => (isShown && !view.mask ? 'shown' : start))
    },
    swap: (view: View, signal?: AbortSignal): Promise<LoadResult> =>
      afterStart((panorama) => panorama.switchTiles(toView(view), signal)),
    /** Cancels a running start and empties the view. */
    release() {
      lastStep++
      return step((panorama) => panorama.release())
    },
    /** With `isMerged` the layers are merged into one picture per face, for tablets with little memory. */
    showLayers: (look: LayeredLook, options?: { progress?: string; isMerged?: boolean }) =>
      shown(afterStart((panorama) => panorama.startLayers(look, options))),
    isMissing: (layer: Layer, signal?: AbortSignal) => step((panorama) => panorama.isMissing(layer, signal)),
    swapLayers: (layers: Layer[], signal?: AbortSignal) =>
      shown(step((panorama) => panorama.swapLayers(layers, signal))),
    showLayer: (key: string, on: boolean) => step((panorama) => panorama.showLayer(key, on)),
    pose: (pose: CameraPose) => step((panorama) => panorama.setPose(pose)),
    setPictureShift(px: number) {
      middlePx = px
      return step((panorama) => panorama.setPictureShift(px))
    },
    readPose: () => step((panorama) => panorama.pose),
    rotate: (on: boolean, stopped: () => void) => step((panorama) => panorama.autoRotate(on, stopped)),
    compare: (prefix: string | null, ended?: () => void, signal?: AbortSignal) =>
      shown(step((panorama) => panorama.compare(prefix, ended, signal))),
    composeHd: (look: LayeredLook, size: HdSize, signal?: AbortSignal) =>
      shown(afterStart((panorama) => panorama.composeHd(look, size, signal))),
    /**
     * Returns a JPEG data address, taken from `pose` or from the current one. First loads missing pictures once more. Returns
     * '' if the server still fails to send one of them, or if `signal` is aborted during this.
     */
    snapshot: (size: keyof typeof SNAPSHOTS, { pose, signal }: SnapshotOptions = {}): Promise<string> =>
      step(async (panorama) => {
        do {
          await panorama.restored(signal)
          if (signal?.aborted || !(await panorama.fillGaps(signal))) return ''
          // The tiles that are visible from this pose may not have been loaded yet.
          if (pose) panorama.setPose(pose)
          const waited = new Promise((resolve) => setTimeout(resolve, SHARPEN_MS))
          await Promise.race([panorama.loadVisibleTiles('edges'), waited])
          // The tablet may have dropped the picture meanwhile.
        } while (panorama.isRestoring)
        if (signal?.aborted) return ''
        const [width, height] = SNAPSHOTS[size]
        return panorama.snapshot(width, height, pose)
      }),
    packLook: (folder: string, size: HdSize, signal?: AbortSignal) =>
      step((panorama) => panorama.packLook(folder, size, signal)),
    /** For tests and benchmarks. Available when `opened` has resolved. */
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
