/*
 * Builds the engine that shows one car in a scene, as an object of actions over shared closure
 * state. The variable `loaded` holds the current car; it is undefined until a start succeeds, and
 * picking finds nothing before that. A start loads the material file, model, scene and logo side
 * by side, and exchanges the cars once the first three are ready. The collision check, the move
 * into the car and the resume timer all change the same controls, so they depend on the flags and
 * saved values kept here.
 */
import { Box3, MathUtils, Raycaster, type Texture, Vector2, Vector3 } from 'three'
import { openCanvas } from '../core/canvas'
import { ContextRecovery } from '../core/contextRecovery'
import { Disposables } from '../core/disposables'
import { Stage } from '../core/stage'
import { LoadTasks, type LoadTask } from '../core/loadTasks'
import type { EngineUi } from '../core/ui'
import { View } from '../core/view'
import { type Car, isShown } from './car'
import { createCarActions, type LoadedCar, createLoadedCar, resetMaterials } from './carActions'
import { CarFiles } from './files'
import type { MaterialFile } from './materialFile'
import { carProfiles, type CarProfile, type CarProfileName } from './profiles'
import { ShaderWarmup } from './shaderWarmup'
import { Scenery } from './scenery'
import type { CarEngine, CarHit, CarStartOptions, SceneConfig, CanvasPoint } from './types'

export interface CarEngineOptions {
  /** The canvas is added to this element, which also receives the pointer events. */
  container: HTMLElement
  ui: EngineUi
  /** Returns the full address of a file on the CDN. */
  cdn(path: string): string
}

const START_POSITION = new Vector3(256, 0, 360)
const START_TARGET = new Vector3(1, -1, 0)
const MIN_DISTANCE = 20
const RESUME_MS = 6000
const CAMERA_STEPS = 16
/** Loading percentage at which the model has arrived. The rest is for its materials. */
const MODEL_PERCENT = 98.6

/** Vertical field of view of a 45 mm lens on 35 mm film, which is applied to the longer side of the screen. */
const carLens = (aspect: number) => 2 * MathUtils.RAD2DEG * Math.atan(35 / (90 * Math.max(aspect, 1)))

export function createCarEngine(profileName: CarProfileName, { container, ui, cdn }: CarEngineOptions) {
  const profile: CarProfile = carProfiles[profileName]
  const disposables = new Disposables()
  const context = openCanvas(container, true)
  const stage = new Stage({ container, inputElement: container, ui, antialias: true, context })
  disposables.add(stage)
  const view = new View(
    stage,
    {
      fov: carLens(stage.aspect),
      near: 1,
      inputOn: 'canvas',
      damping: 0.07,
      rotateSpeed: 0.2,
      pan: true,
      isInside: false,
      clearColor: profile.clearColor,
      isLit: true,
      sortObjects: profile.sortObjects,
    },
    { tick: () => profile.collides && keepCameraOutside() },
  )
  disposables.add(view)
  const files = disposables.add(new CarFiles(ui, cdn))
  const tasks = new LoadTasks(ui, view.loop)
  const scenery = disposables.add(new Scenery(view, files, profile.scenesLimitTilt))
  const { camera, controls, scene, loop } = view
  let loaded: LoadedCar | undefined
  // The car is passed as a function because each start replaces it; its value at this point would
  // stay undefined.
  const { load, materials, reportMissingPictures, actions } = createCarActions({
    loaded: () => loaded,
    tasks,
    files,
    ui,
    environment: scene.environment,
  })
  controls.minDistance = MIN_DISTANCE
  controls.maxDistance = scenery.maxDistance
  controls.maxPolarAngle = Math.PI / 2
  stage.show(view)
  const contextRecovery = disposables.add(
    new ContextRecovery(stage.renderer, () => {
      // three.js restores everything else.
      scenery.restoreEnvironment()
      loop.invalidate()
    }),
  )
  disposables.add(() => tasks.end('look'))
  disposables.add(() => {
    // Clearing the variable after the disposal makes later actions find no car, and makes a logo
    // that arrives late dispose itself.
    loaded?.car.dispose()
    loaded = undefined
  })

  let isMovingInside = false
  /** Moves the camera into the car. Returns a function that puts the camera back. */
  async function moveCameraInside(): Promise<() => void> {
    const root = loaded?.car.root
    const seat = root?.getObjectByName('Interior') ?? root?.getObjectByName('interior')
    const { minDistance, autoRotate } = controls
    const from = camera.position.clone()
    const uncenter = view.pictureShift.center('smoothly')
    isMovingInside = true
    controls.autoRotate = false
    // With the normal minimum of 20 the controls would push the camera back out of the car.
    controls.minDistance = 0
    // Each step interpolates from the fixed starting point, so step 4 of 16 is a quarter of the
    // way. A model without an interior object skips the loop: the camera stays, but the controls
    // are still changed.
    for (let step = 1; seat && step <= CAMERA_STEPS; step++) {
      await nextFrame()
      camera.position.lerpVectors(from, seat.position, step / CAMERA_STEPS)
      loop.drawNow()
    }
    // Call this before moving inside again. A second move would otherwise save the inside position
    // and the minimum of 0 as the values to restore.
    return () => {
      camera.position.copy(from)
      Object.assign(controls, { minDistance, autoRotate })
      isMovingInside = false
      uncenter()
      controls.update()
      view.stopGliding()
    }
  }

  const cameraBox = new Box3()
  const cameraSize = new Vector3(5, 5, 5)
  // Raises the minimum distance by 5 in each tick while a 5-unit cube around the camera touches
  // the car's box, for example 20, 25, 30. Once the cube is clear, the minimum falls back to 20.
  // The box is that of the car as loaded, so accessories don't enlarge it.
  function keepCameraOutside() {
    if (!loaded || isMovingInside) return
    cameraBox.setFromCenterAndSize(camera.position, cameraSize)
    controls.minDistance = cameraBox.intersectsBox(loaded.box) ? controls.minDistance + 5 : MIN_DISTANCE
  }

  let isRotating = false
  let resumeTimer: ReturnType<typeof setTimeout> | undefined
  disposables.add(() => clearTimeout(resumeTimer))
  // Restarts the wait, so only the last call counts. `isRotating` is read when the timer fires, so
  // a choice made during the wait is respected.
  const resumeLater = () => {
    clearTimeout(resumeTimer)
    resumeTimer = setTimeout(() => (controls.autoRotate = isRotating), RESUME_MS)
  }
  controls.autoRotateSpeed = 1
  controls.addEventListener('start', () => {
    clearTimeout(resumeTimer)
    controls.autoRotate = false
  })
  controls.addEventListener('end', () => profile.resumesRotation && resumeLater())

  function setCamera(
    position: { x: number; y: number; z: number },
    target: { x: number; y: number; z: number },
  ) {
    // Target and position must both be set before `update`, which turns the camera according to
    // them.
    controls.target.copy(target)
    camera.position.copy(position)
    controls.update()
    view.stopGliding()
    loop.drawNow()
  }

  async function loadCar(
    { model, modelSize }: CarStartOptions,
    materialFile: Promise<MaterialFile>,
    { signal }: LoadTask,
  ) {
    let closeLoading: (() => void) | undefined
    const showProgress = (percent: number) =>
      (closeLoading = ui.modelProgress(`${Math.min(100, Math.round(percent))}%`))
    try {
      // With a size of 2000 bytes, 1000 received bytes give 0.5 * 98.6 = 49.3, shown as 49%. The
      // inner limit holds the value at 98.6 if more bytes arrive than announced. Without a
      // positive size the display stays at 0% until the model is there.
      const received = (bytes: number) =>
        modelSize > 0 && showProgress(Math.min(1, bytes / modelSize) * MODEL_PERCENT)
      showProgress(0)
      const [root, file] = await Promise.all([files.model(model, { signal, received }), materialFile])
      showProgress(100)
      resetMaterials(root)
      await file.applyMaterials(root)
      // Compile the shaders in parallel while the scene is loading. The first frame would compile one after the other.
      await stage.renderer.compileAsync(root, camera, scene)
      // The compilation gets no signal, so an abort during it is noticed here.
      signal.throwIfAborted()
      // On success the progress display stays open, and the caller must close it after showing the
      // car.
      return { root, file, closeLoading: () => closeLoading?.() }
    } catch (error) {
      closeLoading?.()
      throw error
    }
  }

  // The logo may arrive after another start has replaced its car. It then belongs to nothing and
  // is disposed.
  function showLogo(car: Car, logo: Texture) {
    if (loaded?.car !== car) return logo.dispose()
    car.logo = logo
    for (const part of [car.root, car.products, car.detached]) car.applyLogo(part)
    loop.invalidate()
  }

  async function open(start: CarStartOptions, shaderWarmup: ShaderWarmup, task: LoadTask) {
    const materialFile = materials(start.materials, task)
    // A blank view shows the new scene at once. Otherwise the function is handed on, so that the
    // old car isn't seen in the new scene.
    const sceneLoading = scenery.load(start.scene, task.signal).then((show) => {
      if (view.isBlank) show()
      else return show
    })
    // Uploads the large pictures of the scene before the first frame. A failure of the scene is handled below.
    sceneLoading.then(() => shaderWarmup.compile()).catch(() => {})
    const loading = loadCar(start, materialFile, task)
    // A failed logo becomes undefined here, so it can't make the start fail.
    const logoLoading =
      start.logo && files.picture(files.address(start.logo), { signal: task.signal }).catch(() => undefined)
    scenery.warmUp()
    shaderWarmup.compile().catch(() => {})
    const { root, file, closeLoading } = await loading
    try {
      const showScene = await sceneLoading
      task.signal.throwIfAborted()
      // Nothing of the old car is touched before this point, so a failed or aborted load leaves it
      // on screen. The constructor of the new car adds its own groups to the scene, so the old
      // ones must leave it.
      loaded?.car.root.removeFromParent()
      loaded?.car.products.removeFromParent()
      loaded?.car.dispose()
      loaded = createLoadedCar(view, profile, root)
      const { car } = loaded
      // The car is shown without waiting for the logo.
      if (logoLoading) void logoLoading.then((logo) => logo && showLogo(car, logo))
      // Undefined if the scene was already shown while the view was blank.
      showScene?.()
      view.isBlank = false
      car.update()
      setCamera(START_POSITION, START_TARGET)
      loop.start()
      resumeLater()
      reportMissingPictures(file)
    } finally {
      closeLoading()
    }
  }

  /** Ends the centring of the picture, which is on while the scene is moved by `offset`. */
  let uncenter: (() => void) | undefined

  const engine: CarEngine = {
    start: (start) =>
      tasks.run({ scope: 'start', drawing: true }, async (task) => {
        const shaderWarmup = new ShaderWarmup(view)
        // Dispose it only after the first frame with the car. Otherwise three.js would delete the compiled programs.
        await open(start, shaderWarmup, task).finally(() => shaderWarmup.dispose())
        return true
      }),
    dispose: () => disposables.dispose(),

    // The function that `scenery.load` resolves to is the commit step of `load`. Without a car the
    // result is false and no scene is loaded.
    setScene: (config: SceneConfig) =>
      load('scene', '加载场景中', (_, { signal }) => scenery.load(config, signal)),
    lacksScene: () => !scenery.isComplete,

    ...actions,

    pick: (point, among) => (loaded ? pick(loaded, point, among) : []),

    rotate(on) {
      isRotating = on
      // Before the first car the wish is only remembered; `open` applies it through the resume
      // timer 6 seconds after the car appears.
      if (!loaded) return
      clearTimeout(resumeTimer)
      controls.autoRotate = on
    },
    setAccuracy: (factor) => stage.setAccuracy(factor),
    lookAt: (x, y, z) => setCamera(camera.position, { x, y, z }),
    pose({ fov, position }) {
      camera.fov = fov
      camera.updateProjectionMatrix()
      setCamera(position, controls.target)
    },
    setPictureShift: (px) => view.pictureShift.moveTo(px),
    offset(x, y, z) {
      // Ends the previous centring first, so that repeated offsets never hold more than one. An
      // offset of 0, 0, 0 leaves none.
      uncenter?.()
      uncenter = x || y || z ? view.pictureShift.center('smoothly') : undefined
      scene.position.set(x, y, z)
      controls.update()
      loop.drawNow()
    },
    async snapshot() {
      if (contextRecovery.isPending) {
        const position = camera.position.clone()
        await contextRecovery.ended()
        // The view may have rotated meanwhile.
        setCamera(position, controls.target)
      }
      // The car is checked after the wait, because it may have been disposed meanwhile. Without
      // one the result is false.
      return !!loaded && view.snapshot(1600, 900)
    },
  }

  function pick({ car }: LoadedCar, point: CanvasPoint, among: 'car' | 'all'): CarHit[] {
    const ray = new Raycaster()
    // The point must be in normalized device coordinates, from -1 to 1 on both axes with y
    // upwards.
    ray.setFromCamera(new Vector2(point.x, point.y), camera)
    // The raycaster also hits invisible objects, such as original parts hidden by accessories, so
    // these are filtered out. The hits stay sorted from near to far.
    return ray
      .intersectObject(among === 'car' ? car.root : scene)
      .filter(({ object }) => isShown(object))
      .map((intersection) => {
        const { object } = intersection
        return { mesh: object.name, parent: object.parent?.name ?? '', intersection }
      })
  }

  // Adds the members to the engine object itself, so its actions and these extras share the same
  // state.
  return Object.assign(engine, {
    view,
    stage,
    moveCameraInside,
    /** For tests and measurements. */ loaded: () => loaded,
  })
}

/** Resolves at the next animation frame, or after 100 ms because hidden pages have no animation frames. */
const nextFrame = () =>
  new Promise<unknown>((resolve) => {
    // Both callbacks run in a visible page, but a promise settles only once, so the later call has
    // no effect.
    requestAnimationFrame(resolve)
    setTimeout(resolve, 100)
  })
