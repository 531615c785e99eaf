import {
  Group,
  type CubeTexture,
  type Intersection,
  type Raycaster,
  type Vector2,
  type Vector3Like,
} from 'three'
import { CompareView } from '../compare/compareView'
import { ContextRecovery } from '../core/contextRecovery'
import { fovZoom } from '../core/fovZoom'
import { Disposables } from '../core/disposables'
import { fetchFile, isNotFound, isServerFailure, loadPictures } from '../core/pictures'
import { release } from '../core/release'
import type { Stage } from '../core/stage'
import { type LoadResult, type LoadTask, LoadTasks } from '../core/loadTasks'
import { prefixOf } from '../core/textures'
import { type CameraPose, View } from '../core/view'
import { Backdrop } from './backdrop'
import { type FaceRecipe, MissingPicture, recipe } from './composeFaces'
import { FaceCube } from './faceCube'
import { facePicture, type Faces, FACES, type HdSize, UP } from './faces'
import { FRONT } from './firstFrame'
import { MergedLook } from './mergedLook'
import { LayerLook } from './layerLook'
import { packFaces } from './packLook'
import { FaceLoader, hasLoadedFaces, hasMissingFaces } from './faceLoader'
import { restorePictures } from './restorePictures'
import { Tiles } from './tiles'
import { TILES_PER_VIEW } from './tileSet'
import type { Layer, LayeredLook, PanoramaOptions, PanoramaView } from './types'

const MISSING = '图片加载失败'
const COMPARE_FAILED = '对比无法显示，请重试'

interface LayersOptions {
  /** Text shown with the progress. */
  progress?: string
  /** Merges the layers into one picture per face, for tablets with little memory. */
  isMerged?: boolean
  /** True for the first look of a panorama: it is shown from the start pose and loads its mask. */
  isStart?: boolean
  /** Address prefix of the mask's faces. No page passes it; it is kept on purpose. */
  mask?: string | false
}

/**
 * Shows a car's interior from inside a cube: high-resolution tiles over a low-resolution background, or layers over the
 * original interior. The stage is passed in, so that the same canvas can also show the car from outside.
 */
export class Panorama {
  private readonly disposables = new Disposables()
  private readonly tasks: LoadTasks
  private readonly root: Group
  private readonly backdrop = new Backdrop()
  private readonly faceLoader: FaceLoader
  private readonly compareView: CompareView
  private readonly contextRecovery: ContextRecovery
  private readonly view: View
  private shown: PanoramaView | null = null
  private look: Tiles | LayerLook | MergedLook | null = null
  /** Staff may go back to it after a high-resolution picture, maybe without a network. */
  private lastMerged: MergedLook | undefined
  private lastMergedSwap: Promise<unknown> = Promise.resolve()
  private mask: FaceCube | null = null
  private compared: { prefix: string; ended: () => void } | null = null
  private removeRetryOffer: (() => void) | undefined
  private hasPose = false
  private idleStop: ReturnType<typeof setTimeout> | undefined
  private rotationStopped: (() => void) | undefined

  constructor(
    private readonly stage: Stage,
    private readonly options: PanoramaOptions,
  ) {
    const { renderer, ui, inputElement } = stage
    const view = (this.view = new View(
      stage,
      { ...options, isInside: true, clearColor: '#ffffff', isLit: false, sortObjects: false },
      {
        entered: (visit) => {
          const zoomed = () => view.loop.invalidate()
          visit.add(fovZoom(inputElement, view.camera, { wheel: options.wheelZoom, zoomed }))
          visit.add(() => this.endCompare())
          // The retry offer belongs to this view only, so it is removed when another view is shown.
          this.offerRetryForGaps()
          visit.add(() => this.removeRetryOffer?.())
        },
      },
    ))
    this.disposables.add(view)
    const { scene, camera, controls, loop } = view
    controls.minDistance = controls.maxDistance = 1
    controls.addEventListener('start', this.dragStarted)
    controls.addEventListener('end', this.dragEnded)
    this.faceLoader = new FaceLoader(renderer, options.noCache)
    this.tasks = new LoadTasks(ui, loop)
    this.root = new CenteredGroup(camera)
    scene.add(this.root.add(this.backdrop))
    this.compareView = this.disposables.add(new CompareView(view))
    this.contextRecovery = this.disposables.add(
      new ContextRecovery(renderer, (signal) => this.restore(signal)),
    )
    this.disposables.listen(window, 'online', () => {
      // Downloads that began without a network may hang for long.
      if (this.shown) this.tiles?.restartDownloads(this.shown.img_path)
      void this.loadVisibleTiles()
    })
  }

  /** Shows the panorama on the stage, with its loaded pictures and its last camera pose. */
  enter() {
    this.stage.show(this.view)
  }

  /** What is shown at the moment, for tests and benchmarks. */
  get state() {
    const tiles = this.tiles
    return {
      look: this.look?.name ?? null,
      loadedTiles: tiles?.names('isLoaded') ?? [],
      loading: tiles?.names('loading') ?? [],
      drawing: this.view.loop.running,
      resting: this.view.loop.resting,
      memory: { ...this.stage.renderer.info.memory },
    }
  }

  /** Shows a view in low resolution. The visible tiles are loaded when a drag ends. */
  start(view: PanoramaView): Promise<LoadResult> {
    return this.showTiles(view, true)
  }

  /**
   * Replaces the view and keeps the camera pose. The old view can be rotated until the new one has loaded. The caller
   * decides whether to open a loading overlay. The old view also stays if `wanted` is aborted.
   */
  async switchTiles(change: Partial<PanoramaView>, wanted?: AbortSignal): Promise<LoadResult> {
    const view = { img_path: '', img_vague: '', ...this.shown, ...change }
    if (!this.hasPose) return this.showTiles(view, true)
    this.tiles?.cancel()
    const outcome = await this.showTiles(view, false, wanted)
    // If the old view is still shown, the downloads of its tiles were cancelled.
    if (outcome !== 'superseded' || wanted?.aborted) void this.loadVisibleTiles()
    return outcome
  }

  private showTiles(view: PanoramaView, isStart: boolean, wanted?: AbortSignal) {
    return this.run({ scope: 'look', drawing: !isStart, signal: wanted }, async ({ signal }) => {
      const mask = isStart ? this.loadMask(view.mask_path, signal) : undefined
      const faces = this.faceLoader.background(view.img_vague, signal)
      if (isStart) this.backdrop.prepare(this.view)
      const background = await faces
      if (!background) {
        this.stage.ui.toast('暂无效果图')
        return false
      }
      this.faceLoader.forget()
      if (this.tiles) this.tiles.clearTiles()
      else this.show(new Tiles(this.stage.renderer, this.options.noCache, () => this.view.loop.invalidate()))
      this.shown = view
      this.backdrop.texture = background
      this.offerRetryForGaps()
      if (isStart) this.takeStartPose()
      this.view.loop.drawNow()
      if (mask) this.showMask(await mask, signal)
      this.resume()
      return true
    })
  }

  /**
   * Loads the visible tiles and resolves when each has loaded or failed. "centers" loads the tiles whose center is
   * visible, which is enough after a drag. "edges" loads all that are partly visible, as a snapshot needs.
   */
  async loadVisibleTiles(reach: 'centers' | 'edges' = 'centers'): Promise<void> {
    const camera = this.view.cameraAtRest(reach === 'edges' ? 'snapshot' : 'page')
    if (this.shown) await this.tiles?.loadVisibleTiles(this.shown.img_path, camera, reach)
  }

  /** Shifts the center of the picture to the right by this distance, to center it between the open panels. */
  setPictureShift(px: number) {
    this.view.pictureShift.moveTo(px)
    void this.loadVisibleTiles()
  }

  /** Shows a look as layers over its base. */
  async startLayers(look: LayeredLook, options: LayersOptions = {}): Promise<LoadResult> {
    const { progress: title, isMerged, isStart, mask } = options
    if (isMerged) return this.startMerged(look)
    return this.run({ scope: 'look' }, async ({ signal, progress }) => {
      // Load the base first, so that the old look is removed only if there is something to show.
      const background = look.base === undefined ? null : await this.loadBase(look.base, signal)
      const layers = new LayerLook(this.faceLoader)
      this.show(layers)
      this.backdrop.texture = background

      const total = look.layers.length * FACES.length
      let settled = 0
      await layers.load(look.layers, signal, () => {
        settled++
        if (title) progress(title, settled, total)
        // Without a base, show each face as soon as it has loaded.
        if (!background) this.view.loop.drawNow()
      })
      this.faceLoader.forget()
      if (isStart) this.showMask(await this.loadMask(mask, signal), signal)
      if (isStart || !this.hasPose) this.takeStartPose()
      this.resume()
      this.offerRetryForGaps()
      return true
    })
  }

  /** True if a picture is missing. The mask may lack some from the start, so only those that were lost count there. */
  private get hasGaps() {
    const { look, mask, backdrop } = this
    const isMaskLost = !!mask?.planes.some(({ material, visible }) => material.map && !visible)
    return backdrop.isLost || isMaskLost || (!!look && hasMissingFaces(look))
  }

  /** True if a look of layers is shown, but none of its pictures could be loaded. */
  get isEmpty() {
    return !!this.layers && !hasLoadedFaces(this.layers)
  }

  /** Offers a retry if pictures of the look are missing. Such a look still counts as shown. */
  private offerRetryForGaps() {
    this.removeRetryOffer?.()
    // Another view may be on the stage by now. This one makes its offer when it is shown again.
    if (this.hasGaps && this.stage.isShowing(this.view))
      this.removeRetryOffer = this.stage.ui.offerRetry(MISSING, () => this.fillGaps())
  }

  /**
   * Loads the missing pictures of the look again. Returns false if the server failed to send one of them, or if the loading was
   * aborted. Pictures that the server doesn't have stay missing.
   */
  async fillGaps(wanted?: AbortSignal): Promise<boolean> {
    const { look, mask, backdrop } = this
    if (!this.hasGaps) return true
    let isComplete = false
    let isMaskComplete = true
    // Nothing blocks the page meanwhile, so staff may rotate the picture or change other colors.
    await this.run({ scope: 'gaps', drawing: true, signal: wanted }, async ({ signal }) => {
      if (backdrop.isLost) backdrop.texture = await this.loadBase(prefixOf(backdrop.texture)!, signal)
      if (mask) isMaskComplete = await this.faceLoader.loadMissing(mask, signal)
      isComplete = !look || look instanceof Tiles || (await look.fillGaps(signal))
      this.resume()
      return true
    })
    if (this.look !== look) return isComplete
    // If the server doesn't have the missing pictures, another retry would be useless.
    if (isComplete && isMaskComplete) this.removeRetryOffer?.()
    // Also after an aborted attempt: the pictures are still missing.
    else this.offerRetryForGaps()
    return isComplete
  }

  private startMerged(look: LayeredLook) {
    return this.run({ scope: 'look' }, async (task) => {
      const merged = new MergedLook(this.stage.renderer)
      await this.showMerged(merged, look, '加载中 ', task)
      this.lastMerged = merged
      if (!this.hasPose) this.takeStartPose()
      this.resume()
      return true
    })
  }

  /** Shows a merged look if all its pictures and its base could be loaded. Otherwise it throws, and the old look stays. */
  private async showMerged(
    merged: MergedLook,
    look: LayeredLook,
    action: string,
    { signal, progress }: LoadTask,
  ) {
    // The base counts as one more layer.
    const total = (look.layers.length + 1) * FACES.length
    let steps = 0
    await merged.compose(look, signal, {
      previous: this.lastMerged,
      step: () => ++steps < total && progress(action, steps, total),
      beforeUpload: async () => {
        this.backdrop.texture = await this.loadBase(look.base ?? '', signal)
        // Staff may go back to the layers afterwards, maybe without a network.
        if (this.layers) this.faceLoader.keep(this.layers)
        // Frees the old look first, because a tablet hasn't enough GPU memory for both.
        this.show(merged)
      },
    })
  }

  /**
   * Returns whether the server has no pictures of a layer. False also if it doesn't respond. Requests only the face above,
   * which is nearly always empty and therefore small.
   */
  isMissing(layer: Faces, signal?: AbortSignal): Promise<boolean> {
    // Shorter than usual, because the page loads the layer next and then waits for the server again.
    const options = { signal, noCache: this.options.noCache, idleTimeoutMs: 10_000 }
    return fetchFile(facePicture(layer, UP), options).then(() => false, isNotFound)
  }

  /** Replaces the pictures of some layers. Changes nothing if one of them is missing or `wanted` is aborted. */
  async swapLayers(swaps: Layer[], wanted?: AbortSignal): Promise<LoadResult> {
    if (this.look instanceof MergedLook) return this.swapMerged(swaps, wanted)
    return this.reload(
      swaps.map(({ key, ...faces }) => ({ scope: `layer ${key}`, cube: this.layers?.layer(key), faces })),
      wanted,
    )
  }

  private reload(
    changes: { scope: string; cube: FaceCube | undefined; faces: Faces }[],
    wanted: AbortSignal | undefined,
  ) {
    const known = changes.flatMap(({ cube, faces }) => (cube ? [{ cube, faces }] : []))
    if (known.length < changes.length) return this.noSuchLayer()
    const scope = changes.map((change) => change.scope)
    return this.run({ scope, busy: '加载中', signal: wanted }, async ({ signal }) => {
      const isReplaced = await this.faceLoader.replaceFaces(known, signal)
      if (!isReplaced) this.stage.ui.toast(MISSING)
      // The missing pictures may be among the replaced ones.
      else if (!this.hasGaps) this.removeRetryOffer?.()
      this.resume()
      return isReplaced
    })
  }

  private swapMerged(swaps: Layer[], wanted: AbortSignal | undefined): Promise<LoadResult> {
    const swap = async (): Promise<LoadResult> => {
      const merged = this.look
      if (!(merged instanceof MergedLook)) return this.noSuchLayer()
      const { base, layers } = merged.look
      const isKnown = ({ key }: Layer) => layers.some((layer) => layer.key === key)
      if (!swaps.every(isKnown)) return this.noSuchLayer()
      const swapped = layers.map((layer) => swaps.find(({ key }) => key === layer.key) ?? layer)
      return this.run({ scope: 'merged', busy: '加载中', signal: wanted }, async ({ signal }) => {
        // This loads the missing pictures, too. A retry that is still running would bring the previous color back.
        this.tasks.end('gaps')
        await merged.compose({ base, layers: swapped }, signal)
        if (!this.hasGaps) this.removeRetryOffer?.()
        this.resume()
        return true
      })
    }
    // Run the swaps one after another, because each starts from the result of the previous one.
    const result = this.lastMergedSwap.then(swap)
    this.lastMergedSwap = result
    return result
  }

  showLayer(key: string, visible: boolean) {
    const layer = this.layers?.layer(key)
    if (layer) layer.visible = visible
    this.view.loop.invalidate()
  }

  /** Adds accessories as further layers directly above a layer. Adds none if `wanted` is aborted. */
  async addSubLayers(key: string, subLayers: Layer[], wanted?: AbortSignal): Promise<LoadResult> {
    const { layers } = this
    const layer = layers?.layer(key)
    if (!layers || !layer) return this.noSuchLayer()
    return this.run({ scope: `sub-layers ${key}`, signal: wanted }, async ({ signal }) => {
      await layers.addSubLayers(layer, subLayers, signal)
      this.resume()
      this.offerRetryForGaps()
      return true
    })
  }

  async swapSubLayer(key: string, name: string, faces: Faces, wanted?: AbortSignal): Promise<LoadResult> {
    const cube = this.layers?.subLayer(key, name)
    return this.reload([{ scope: `layer ${key}/${name}`, cube, faces }], wanted)
  }

  removeSubLayers(key: string) {
    this.tasks.end(`sub-layers ${key}`)
    this.layers?.removeSubLayers(key)
    if (!this.hasGaps) this.removeRetryOffer?.()
    this.view.loop.invalidate()
  }

  /** Merges a look in high resolution and shows the result in place of its layers. They stay if that fails or is aborted. */
  composeHd(look: LayeredLook, size: HdSize, signal?: AbortSignal): Promise<LoadResult> {
    return this.run({ scope: 'look', signal }, async (task) => {
      await this.showMerged(new MergedLook(this.stage.renderer, size), look, '正在切换中 ', task)
      task.progress('正在合成中 ', 1, 1)
      this.resume()
      return true
    })
  }

  /** Returns the whole look as a JPEG data address of exactly this size, seen from `pose` or as on screen. */
  snapshot(widthPx: number, heightPx: number, pose?: CameraPose): string {
    const { controls, loop } = this.view
    const { autoRotate } = controls
    // Otherwise each frame would rotate the view a little further.
    controls.autoRotate = false
    if (pose) this.setPose(pose)
    this.tiles?.finishFading()
    const take = () => this.view.snapshot(widthPx, heightPx)
    const picture = this.layers ? this.layers.whole(take) : take()
    controls.autoRotate = autoRotate
    // Hides the layers again that are visible in snapshots only.
    if (this.layers) loop.drawNow()
    return picture
  }

  /** Cuts the look into tiles and returns them as a zip archive with one folder, or false if that failed. The screen doesn't change. */
  async packLook(folder: string, size: HdSize, wanted?: AbortSignal): Promise<Blob | false> {
    let archive: Blob | false = false
    const options = { scope: 'pack', busy: '加载图片中', drawing: true, signal: wanted }
    await this.run(options, async ({ signal, progress }) => {
      let tiles = 0
      archive = await packFaces(this.recipesToPack(size), folder, size, signal, () =>
        progress('合成图片中 ', ++tiles, TILES_PER_VIEW),
      )
      return true
    })
    return archive
  }

  private recipesToPack(size: HdSize): FaceRecipe[] {
    const { look, layers } = this
    const base = prefixOf(this.backdrop.texture)
    return FACES.map((face) =>
      look instanceof MergedLook
        ? look.recipe(face, size)
        : { ...recipe({ base, layers: [] }, face), layers: layers?.addresses(face, size) ?? [] },
    )
  }

  /**
   * Shows the original interior beside the look; both rotate together. Null ends the comparison. `ended` is called when it
   * ends, also if that happens because the panorama is released or another view is shown.
   */
  async compare(prefix: string | null, ended = () => {}, wanted?: AbortSignal): Promise<LoadResult> {
    if (prefix === null) {
      this.endCompare()
      this.resume()
      // The full width shows more tiles than the half did.
      void this.loadVisibleTiles()
      return 'shown'
    }
    return this.run({ scope: 'compare', busy: '加载中', signal: wanted }, async ({ signal }) => {
      const addresses = FACES.map((face) => facePicture({ prefix, type: 'jpg' }, face))
      const faces = await loadPictures(addresses, { signal }).catch((error: unknown) => {
        signal.throwIfAborted()
        this.stage.ui.toast(isServerFailure(error) ? COMPARE_FAILED : '该方案暂无对比数据', 2000)
      })
      if (!faces) return false
      try {
        await this.compareView.show(faces, signal)
      } catch (error) {
        signal.throwIfAborted()
        this.stage.ui.toast(COMPARE_FAILED, 2000)
        throw error
      }
      signal.throwIfAborted()
      this.compared = { prefix, ended }
      this.resume()
      return true
    })
  }

  get pose(): CameraPose {
    const { position, fov } = this.view.camera
    return { position: { x: position.x, y: position.y, z: position.z }, fov }
  }

  setPose({ position, fov }: CameraPose) {
    const { camera, controls, loop } = this.view
    camera.fov = fov
    camera.updateProjectionMatrix()
    this.turn(position, controls.target)
    loop.drawNow()
  }

  lookAt(x: number, y: number, z: number) {
    this.turn(this.view.camera.position, { x, y, z })
    this.view.loop.drawNow()
  }

  /** Rotates the view slowly. A drag ends the rotation and calls `stopped`. */
  autoRotate(on: boolean, stopped?: () => void) {
    const { controls, loop } = this.view
    controls.autoRotate = on
    controls.autoRotateSpeed = 1.2
    this.rotationStopped = stopped
    if (!on) return
    clearTimeout(this.idleStop)
    loop.start()
  }

  /**
   * Returns the objects under a point of the screen (-1 to 1 on both axes), nearest first, or false if there are none.
   * No page uses it; it is kept on purpose.
   */
  pick(ray: Raycaster, point: Vector2): Intersection[] | false {
    ray.setFromCamera(point, this.view.camera)
    const hits = ray.intersectObjects(this.view.scene.children)
    return hits.length > 0 && hits
  }

  /** Frees everything that is shown. The panorama can be started again afterwards. */
  release() {
    this.endCompare()
    this.hasPose = false
    this.releaseLook()
  }

  /** Empties the view, for example for a plan without a panorama. The camera pose is kept for the next look. */
  releaseLook() {
    this.tasks.end('look')
    this.dropLook()
    this.faceLoader.forget()
    this.lastMerged = undefined
    this.backdrop.texture = null
    this.view.loop.stop()
    this.view.isBlank = true
    this.view.loop.drawNow()
  }

  dispose() {
    this.release()
    release(this.mask)
    release(this.backdrop)
    this.disposables.dispose()
  }

  private endCompare() {
    this.tasks.end('compare')
    this.compareView.close()
    const { compared } = this
    this.compared = null
    compared?.ended()
  }

  private readonly dragStarted = () => {
    clearTimeout(this.idleStop)
    if (this.look) this.view.loop.start()
  }

  private readonly dragEnded = () => {
    if (!this.tiles) return
    const { controls, loop } = this.view
    controls.autoRotate = false
    this.rotationStopped?.()
    void this.loadVisibleTiles()
    const { idleStopMs } = this.options
    clearTimeout(this.idleStop)
    if (idleStopMs !== null) this.idleStop = setTimeout(() => loop.stop(), idleStopMs)
  }

  private takeStartPose() {
    const { startPose } = this.options
    const { camera } = this.view
    this.hasPose = true
    camera.fov = this.options.fov
    camera.updateProjectionMatrix()
    if (startPose === 'seat') return this.turn(camera.position, { x: 0, y: -0.6, z: 3 })
    this.turn(FRONT.from, FRONT.target)
    if (startPose !== 'front') this.setPose(startPose)
  }

  private turn(from: Vector3Like, target: Vector3Like) {
    const { camera, controls } = this.view
    controls.target.copy(target)
    camera.position.copy(from)
    controls.update()
    // Otherwise the rotation that continues after a drag would change this pose.
    this.view.stopGliding()
  }

  private get tiles() {
    return this.look instanceof Tiles ? this.look : null
  }

  private get layers() {
    return this.look instanceof LayerLook ? this.look : null
  }

  /** Replaces the look on screen and disposes the old one. The mask stays on top. */
  private show(look: Tiles | LayerLook | MergedLook) {
    this.dropLook()
    this.look = look
    this.root.add(look, this.backdrop)
    if (this.mask) this.root.add(this.mask)
    this.view.isBlank = false
  }

  private dropLook() {
    clearTimeout(this.idleStop)
    this.removeRetryOffer?.()
    this.tiles?.cancel()
    release(this.look)
    this.look = null
  }

  /** Loads the mask. Missing faces stay empty. Returns null if there is no mask. */
  private async loadMask(prefix: string | false | undefined, signal: AbortSignal) {
    if (!prefix) return null
    const mask = new FaceCube('mask')
    // It is in the scene from now on, so that `restore` finds its pictures if the WebGL context is lost meanwhile.
    mask.visible = false
    this.root.add(mask)
    signal.addEventListener('abort', () => release(mask))
    // Rejects only if the signal was aborted.
    await this.faceLoader.loadCube(mask, { prefix, type: 'png' }, signal).catch(() => {})
    return mask
  }

  private showMask(mask: FaceCube | null, signal: AbortSignal) {
    signal.throwIfAborted()
    release(this.mask)
    this.mask = mask
    if (!mask) return
    mask.visible = true
    this.root.add(mask)
  }

  /** Returns the base of a look. The current one is reused if it has the same address, as most looks of a view do. */
  private async loadBase(prefix: string, signal: AbortSignal): Promise<CubeTexture> {
    const shown = this.backdrop.texture
    if (shown && !this.backdrop.isLost && prefixOf(shown) === prefix) return shown
    const cube = await this.faceLoader.background(prefix, signal)
    if (!cube) throw new MissingPicture('base')
    return cube
  }

  private noSuchLayer(): Promise<LoadResult> {
    this.stage.ui.toast('找不到该部位')
    return Promise.resolve('failed')
  }

  private resume() {
    this.view.loop.invalidate()
    this.view.loop.start()
  }

  private run(options: Parameters<LoadTasks['run']>[0], work: (task: LoadTask) => Promise<boolean>) {
    return this.tasks.run(options, async (task) => {
      const { signal } = task
      try {
        if (await work(task)) return true
      } catch (error) {
        if (signal.aborted) throw error
        if (error instanceof MissingPicture)
          this.stage.ui.toast(error.part === 'base' ? '加载失败,底图缺失' : '加载失败,数据缺失')
        else console.warn(error)
      }
      return false
    })
  }

  /** True while the look isn't on the GPU, because the browser has dropped the WebGL context. */
  get isRestoring() {
    return this.contextRecovery.isPending
  }

  /** Resolves when the look is on the GPU again, or when `signal` is aborted. */
  restored(signal?: AbortSignal) {
    return this.contextRecovery.ended(signal)
  }

  /** Restores the look from main memory. Only the high-resolution tiles and the comparison are downloaded again. */
  private async restore(signal: AbortSignal) {
    // This is no task, because a new look would abort it. If that can't be loaded, the restored one stays.
    const resume = this.view.loop.hold()
    this.tiles?.clearTiles()
    const isComplete = await restorePictures(this.stage.renderer, this.root, this.backdrop, signal)
    resume()
    if (signal.aborted) return
    // Draw now, because a look that is loading may pause the loop for long.
    this.view.loop.drawNow()
    if (!isComplete) this.offerRetryForGaps()
    void this.loadVisibleTiles()
    void this.restoreCompare()
  }

  private async restoreCompare(): Promise<void> {
    const { compared } = this
    if (!compared) return
    const outcome = await this.compare(compared.prefix, compared.ended)
    if (outcome === 'failed') return void this.compare(null)
    // A new look has aborted the attempt. The comparison continues with that look.
    if (outcome === 'superseded' && this.compared === compared && !this.tasks.isRunning('compare'))
      return this.restoreCompare()
  }
}

/** Stays around the camera, which turns about a point one unit away: near and far pictures keep together. */
class CenteredGroup extends Group {
  constructor(private readonly camera: View['camera']) {
    super()
    this.name = 'panorama'
  }

  override updateMatrixWorld(force?: boolean) {
    this.position.copy(this.camera.position)
    super.updateMatrixWorld(force)
  }
}
