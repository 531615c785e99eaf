import {
  Group,
  type CubeTexture,
  type Intersection,
  type Raycaster,
  type Vector2,
  type Vector3Like,
} from 'three'
import { CompareView } from '../compare/compareView'
import { fovZoom } from '../core/fovZoom'
import { Disposables } from '../core/disposables'
import { loadPictures } from '../core/pictures'
import { release } from '../core/release'
import type { Stage } from '../core/stage'
import { type LoadResult, type LoadTask, LoadTasks } from '../core/loadTasks'
import { prefixOf } from '../core/textures'
import { type CameraPose, View } from '../core/view'
import { Backdrop } from './backdrop'
import { type FaceRecipe, MissingPicture, recipe } from './composeFaces'
import { FaceCube } from './faceCube'
import { facePicture, type Faces, FACES, type HdSize } from './faces'
import { FRONT } from './firstFrame'
import { FlatLook } from './flatLook'
import { LayerLook } from './layerLook'
import { packFaces } from './packLook'
import { FaceLoader } from './faceLoader'
import { Tiles } from './tiles'
import { TILES_PER_VIEW } from './tileSet'
import type { Layer, LayeredLook, PanoramaOptions, PanoramaView } from './types'

const MISSING = '图片加载失败'

interface LayersOptions {
  /** What the user reads while they load. */
  progress?: string
  /** Flattens them, for tablets that are short of memory. */
  isMerged?: boolean
  /** A look that opens a panorama is seen from the start pose and brings its mask. */
  isStart?: boolean
  /** Prefix of the mask's faces. No page passes it; it is kept on purpose. */
  mask?: string | false
}

/**
 * A car's interior seen from inside a cube: sharp tiles over a blurred background, or layers over the
 * unchanged interior. It draws on a stage that it is given, so that one canvas can show the car from
 * outside as well.
 */
export class Panorama {
  private readonly owner = new Disposables()
  private readonly tasks: LoadTasks
  private readonly root: Group
  private readonly backdrop = new Backdrop()
  private readonly painter: FaceLoader
  private readonly compareView: CompareView
  private readonly view: View
  private shown: PanoramaView | null = null
  private look: Tiles | LayerLook | FlatLook | null = null
  private lastMergedSwap: Promise<unknown> = Promise.resolve()
  private mask: FaceCube | null = null
  private compared: { prefix: string; ended: () => void } | null = null
  private withdrawRetry: (() => void) | undefined
  private posed = false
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
          // It is about this picture only.
          if (this.layers) this.offerToFill(this.layers)
          visit.add(() => this.withdrawRetry?.())
        },
      },
    ))
    this.owner.add(view)
    const { scene, camera, controls, loop } = view
    controls.minDistance = controls.maxDistance = 1
    controls.addEventListener('start', this.dragStarted)
    controls.addEventListener('end', this.dragEnded)
    this.painter = new FaceLoader(renderer, options.noCache)
    this.tasks = new LoadTasks(ui, loop)
    this.root = new CenteredGroup(camera)
    scene.add(this.root.add(this.backdrop))
    this.compareView = this.owner.add(new CompareView(view))
    this.owner.listen(renderer.domElement, 'webglcontextrestored', () => void this.recover())
  }

  /** Takes the stage. What was loaded before is there at once, and the pose is the one it was left with. */
  enter() {
    this.stage.show(this.view)
  }

  /** What is on show, for tests and measurements. */
  get state() {
    const tiles = this.tiles
    return {
      look: this.look?.name ?? null,
      isLoaded: tiles?.names('isLoaded') ?? [],
      loading: tiles?.names('loading') ?? [],
      drawing: this.view.loop.running,
      resting: this.view.loop.resting,
      memory: { ...this.stage.renderer.info.memory },
    }
  }

  /** Shows a view as a soft picture; it sharpens where one looks when a drag ends. */
  start(view: PanoramaView): Promise<LoadResult> {
    return this.showTiles(view, true)
  }

  /**
   * Another view in the place of what is on show, seen from the same pose. Meanwhile the view before can be turned:
   * covering the page, or not, is up to the caller.
   */
  async switchTiles(change: Partial<PanoramaView>): Promise<LoadResult> {
    const view = { img_path: '', img_vague: '', ...this.shown, ...change }
    if (!this.posed) return this.showTiles(view, true)
    this.tiles?.cancel()
    const outcome = await this.showTiles(view, false)
    // After a failure the view before is still there, without the tiles that were under way.
    if (outcome !== 'overtaken') void this.loadVisibleTiles()
    return outcome
  }

  private showTiles(view: PanoramaView, isStart: boolean) {
    return this.run({ scope: 'look', drawing: !isStart }, async ({ signal }) => {
      const mask = isStart ? this.loadMask(view.mask_path, signal) : undefined
      const faces = this.painter.background(view.img_vague, signal)
      if (isStart) this.backdrop.prepare(this.view)
      const background = await faces
      if (!background) {
        void mask?.then(release)
        this.stage.ui.toast('暂无效果图')
        return false
      }
      if (this.tiles) this.tiles.clearTiles()
      else this.show(new Tiles(this.stage.renderer, this.options.noCache, () => this.view.loop.invalidate()))
      this.shown = view
      this.backdrop.texture = background
      if (isStart) this.takeStartPose()
      this.view.loop.drawNow()
      if (mask) this.showMask(await mask, signal)
      this.resume()
      return true
    })
  }

  /**
   * Loads the tiles in view and settles when all of them have come or failed. A drag asks for those that lie mostly
   * in view, a picture for all that it touches.
   */
  async loadVisibleTiles(reach: 'centers' | 'edges' = 'centers'): Promise<void> {
    const camera = this.view.cameraAtRest(reach === 'edges' ? 'snapshot' : 'page')
    if (this.shown) await this.tiles?.loadVisibleTiles(this.shown.img_path, camera, reach)
  }

  /** Draws the picture's middle so far right of the canvas's, where the page leaves room for it. */
  setPictureShift(px: number) {
    this.view.pictureShift.moveTo(px)
    void this.loadVisibleTiles()
  }

  /** Shows a look as layers over its base. */
  async startLayers(look: LayeredLook, options: LayersOptions = {}): Promise<LoadResult> {
    const { progress: title, isMerged, isStart, mask } = options
    if (isMerged) return this.startMerged(look)
    return this.run({ scope: 'look' }, async ({ signal, progress }) => {
      // The look before makes room as soon as it is sure that there is something to show.
      const background = look.base === undefined ? null : await this.loadBase(look.base, signal)
      const layers = new LayerLook(this.painter)
      this.show(layers)
      this.backdrop.texture = background

      const total = look.layers.length * FACES.length
      let settled = 0
      await layers.load(look.layers, signal, () => {
        settled++
        if (title) progress(title, settled, total)
        // Without a base there is nothing else to see: it appears face by face.
        if (!background) this.view.loop.drawNow()
      })
      if (isStart) this.showMask(await this.loadMask(mask, signal), signal)
      if (isStart || !this.posed) this.takeStartPose()
      this.resume()
      this.offerToFill(layers)
      return true
    })
  }

  /** A look with gaps counts as shown; staff are told, and can have what is missing loaded. */
  private offerToFill(layers: LayerLook) {
    this.withdrawRetry?.()
    if (layers.hasGaps) this.withdrawRetry = this.stage.ui.offerRetry(MISSING, () => void this.fillGaps())
  }

  /** Asks again for the pictures that the look lacks, if any. */
  async fillGaps() {
    const { layers } = this
    if (!layers?.hasGaps) return
    await this.run({ scope: 'gaps', busy: '加载中' }, async ({ signal }) => {
      await layers.fillGaps(signal)
      this.resume()
      this.offerToFill(layers)
      return true
    })
  }

  private startMerged(look: LayeredLook) {
    return this.run({ scope: 'look' }, async (task) => {
      await this.showFlat(new FlatLook(this.stage.renderer), look, '加载中 ', task)
      if (!this.posed) this.takeStartPose()
      this.resume()
      return true
    })
  }

  /** All of a flattened look and its base, or nothing. */
  private async showFlat(flat: FlatLook, look: LayeredLook, action: string, { signal, progress }: LoadTask) {
    // The base counts as a layer.
    const total = (look.layers.length + 1) * FACES.length
    let steps = 0
    try {
      await flat.compose(look, signal, () => ++steps < total && progress(action, steps, total))
      this.backdrop.texture = await this.loadBase(look.base ?? '', signal)
    } catch (error) {
      release(flat)
      throw error
    }
    this.show(flat)
  }

  /** Other materials or colours for some layers: all their pictures or, if one is missing, nothing. */
  async swapLayers(swaps: Layer[]): Promise<LoadResult> {
    if (this.look instanceof FlatLook) return this.swapMerged(swaps)
    return this.reload(
      swaps.map(({ key, ...faces }) => ({ scope: `layer ${key}`, cube: this.layers?.layer(key), faces })),
    )
  }

  private reload(changes: { scope: string; cube: FaceCube | undefined; faces: Faces }[]) {
    const known = changes.flatMap(({ cube, faces }) => (cube ? [{ cube, faces }] : []))
    if (known.length < changes.length) return this.noSuchLayer()
    const scope = changes.map((change) => change.scope)
    return this.run({ scope, busy: '加载中' }, async ({ signal }) => {
      const isPainted = await this.painter.replaceFaces(known, signal)
      if (!isPainted) this.stage.ui.toast(MISSING)
      // What was missing may have been replaced.
      else if (this.layers) this.offerToFill(this.layers)
      this.resume()
      return isPainted
    })
  }

  private swapMerged(swaps: Layer[]): Promise<LoadResult> {
    const swap = async (): Promise<LoadResult> => {
      const flat = this.look
      if (!(flat instanceof FlatLook)) return this.noSuchLayer()
      const { base, layers } = flat.look
      const isKnown = ({ key }: Layer) => layers.some((layer) => layer.key === key)
      if (!swaps.every(isKnown)) return this.noSuchLayer()
      const swapped = layers.map((layer) => swaps.find(({ key }) => key === layer.key) ?? layer)
      return this.run({ scope: 'merged', busy: '加载中' }, async ({ signal }) => {
        await flat.compose({ base, layers: swapped }, signal)
        this.resume()
        return true
      })
    }
    // One after another, as each starts from the list that the one before it left.
    const result = this.lastMergedSwap.then(swap)
    this.lastMergedSwap = result
    return result
  }

  showLayer(key: string, visible: boolean) {
    const layer = this.layers?.layer(key)
    if (layer) layer.visible = visible
    this.view.loop.invalidate()
  }

  /** Lays accessories over a layer. */
  async addSubLayers(key: string, subLayers: Layer[]): Promise<LoadResult> {
    const { layers } = this
    const layer = layers?.layer(key)
    if (!layers || !layer) return this.noSuchLayer()
    return this.run({ scope: `sub-layers ${key}` }, async ({ signal }) => {
      await layers.addSubLayers(layer, subLayers, signal)
      this.resume()
      this.offerToFill(layers)
      return true
    })
  }

  async swapSubLayer(key: string, name: string, faces: Faces): Promise<LoadResult> {
    return this.reload([{ scope: `layer ${key}/${name}`, cube: this.layers?.subLayer(key, name), faces }])
  }

  removeSubLayers(key: string) {
    this.tasks.end(`sub-layers ${key}`)
    this.layers?.removeSubLayers(key)
    this.view.loop.invalidate()
  }

  /** Flattens a look at high definition and shows it in place of its layers. */
  composeHd(look: LayeredLook, size: HdSize): Promise<LoadResult> {
    return this.run({ scope: 'look' }, async (task) => {
      // A tablet has no room for the layers beside the composite.
      this.layers?.park()
      await this.showFlat(new FlatLook(this.stage.renderer, size), look, '正在切换中 ', task)
      task.progress('正在合成中 ', 1, 1)
      this.resume()
      return true
    })
  }

  /** The look as it is seen from here, as a JPEG data address of exactly this size. */
  snapshot(widthPx: number, heightPx: number): string {
    this.tiles?.finishFading()
    const take = () => this.view.snapshot(widthPx, heightPx)
    if (!this.layers) return take()
    const picture = this.layers.whole(take)
    this.view.loop.drawNow()
    return picture
  }

  /** Packs the look on show as the tiles of a view, in a folder; what is on screen stays as it is. */
  async packLook(folder: string, size: HdSize, wanted?: AbortSignal): Promise<Blob | false> {
    let archive: Blob | false = false
    if (wanted?.aborted) return false
    const end = () => this.tasks.end('pack')
    wanted?.addEventListener('abort', end)
    await this.run({ scope: 'pack', busy: '加载图片中', drawing: true }, async ({ signal, progress }) => {
      let tiles = 0
      archive = await packFaces(this.recipesToPack(size), folder, size, signal, () =>
        progress('合成图片中 ', ++tiles, TILES_PER_VIEW),
      )
      return true
    })
    wanted?.removeEventListener('abort', end)
    return archive
  }

  private recipesToPack(size: HdSize): FaceRecipe[] {
    const { look, layers } = this
    const base = prefixOf(this.backdrop.texture)
    return FACES.map((face) =>
      look instanceof FlatLook
        ? look.recipe(face, size)
        : { ...recipe({ base, layers: [] }, face), layers: layers?.addresses(face, size) ?? [] },
    )
  }

  /**
   * Shows the unchanged interior beside the look, both turning together; null ends it. `ended` is called however it
   * ends: it goes with the picture, too, and when another view takes the stage.
   */
  async compare(prefix: string | null, ended = () => {}): Promise<LoadResult> {
    if (prefix === null) {
      this.endCompare()
      this.resume()
      // Half a screen shows less than a whole one.
      void this.loadVisibleTiles()
      return 'shown'
    }
    return this.run({ scope: 'compare', busy: '加载中' }, async ({ signal }) => {
      const addresses = FACES.map((face) => facePicture({ prefix, type: 'jpg' }, face))
      const faces = await loadPictures(addresses, { signal }).catch(() => null)
      signal.throwIfAborted()
      if (!faces) {
        this.stage.ui.toast('该方案暂无对比数据', 2000)
        return false
      }
      try {
        await this.compareView.show(faces, signal)
      } catch (error) {
        signal.throwIfAborted()
        this.stage.ui.toast('对比无法显示，请重试')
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

  /** Turns the view slowly. A drag over the tiles ends that and calls back. */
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
   * What lies under a point of the screen (-1 to 1 on both axes), the nearest first.
   * No page uses it; it is kept on purpose.
   */
  pick(ray: Raycaster, point: Vector2): Intersection[] | false {
    ray.setFromCamera(point, this.view.camera)
    const hits = ray.intersectObjects(this.view.scene.children)
    return hits.length > 0 && hits
  }

  /** Frees everything that is shown; the stage stays, and the next start shows something again. */
  release() {
    this.endCompare()
    this.posed = false
    this.releaseLook()
  }

  /** Empties the view, as before a plan that has no panorama; the next one is seen from the same pose. */
  releaseLook() {
    this.tasks.end('look')
    this.dropLook()
    this.mask?.removeFromParent()
    this.backdrop.texture = null
    this.view.loop.stop()
    this.view.isBlank = true
    this.view.loop.drawNow()
  }

  dispose() {
    this.release()
    release(this.mask)
    release(this.backdrop)
    this.owner.dispose()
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
    this.posed = true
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
    // What a flick left of its motion would carry the view off this pose.
    this.view.stopGliding()
  }

  private get tiles() {
    return this.look instanceof Tiles ? this.look : null
  }

  private get layers() {
    return this.look instanceof LayerLook ? this.look : null
  }

  /** Puts a look in the place of the one before it. The mask lies over everything. */
  private show(look: Tiles | LayerLook | FlatLook) {
    this.dropLook()
    this.look = look
    this.place(look)
    this.view.isBlank = false
  }

  private place(look: Tiles | LayerLook | FlatLook) {
    this.root.add(look, this.backdrop)
    if (this.mask) this.root.add(this.mask)
  }

  private dropLook() {
    clearTimeout(this.idleStop)
    this.withdrawRetry?.()
    this.tiles?.cancel()
    release(this.look)
    this.look = null
  }

  /** A face that is missing stays empty. */
  private async loadMask(prefix: string | false | undefined, signal: AbortSignal) {
    if (!prefix) return null
    const mask = new FaceCube('mask')
    try {
      await this.painter.loadCube(mask, { prefix, type: 'png' }, signal)
    } catch {
      release(mask)
    }
    return mask
  }

  private showMask(mask: FaceCube | null, signal: AbortSignal) {
    if (signal.aborted) release(mask)
    signal.throwIfAborted()
    release(this.mask)
    this.mask = mask
    if (mask) this.root.add(mask)
  }

  /** Most looks of a view lie over the same base, which stays then. */
  private async loadBase(prefix: string, signal: AbortSignal): Promise<CubeTexture> {
    const shown = this.backdrop.texture
    if (shown && prefixOf(shown) === prefix) return shown
    const cube = await this.painter.background(prefix, signal)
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
      const { layers } = this
      if (options.scope === 'look' && layers && !layers.parent) {
        // They had made room for a look that didn't come, perhaps not even for this one.
        await layers.restore(signal)
        this.place(layers)
        this.resume()
      }
      return false
    })
  }

  /** A tablet takes the graphics context away while the app is in the background: load the look again. */
  private async recover() {
    await this.run({ scope: 'recover' }, async ({ signal }) => {
      const prefix = prefixOf(this.backdrop.texture)
      this.backdrop.texture = null
      this.tiles?.clearTiles()
      const background = prefix ? await this.painter.background(prefix, signal) : null
      // Another view may have come meanwhile.
      if (this.backdrop.texture) background?.dispose()
      else this.backdrop.texture = background
      if (this.look && !this.tiles) await (this.look as LayerLook | FlatLook).restore(signal)
      if (this.mask) await this.painter.reload(this.mask, signal)
      this.resume()
      return true
    })
    void this.loadVisibleTiles()
    if (this.compared) void this.compare(this.compared.prefix, this.compared.ended)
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
