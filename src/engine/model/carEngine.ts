import { Box3, MathUtils, Raycaster, Vector2, Vector3 } from 'three'
import { openCanvas } from '../core/canvas'
import { Disposables } from '../core/disposables'
import { Stage } from '../core/stage'
import { LoadTasks, type LoadTask } from '../core/loadTasks'
import type { EngineUi } from '../core/ui'
import { View } from '../core/view'
import { isShown } from './car'
import { createCarActions, type LoadedCar, createLoadedCar, resetMaterials } from './carActions'
import { CarFiles } from './files'
import type { MaterialFile } from './materialFile'
import { carProfiles, type CarProfile, type CarProfileName } from './profiles'
import { ShaderWarmup } from './shaderWarmup'
import { Scenery } from './scenery'
import type { CarEngine, CarHit, CarStart, SceneConfig, ViewerPoint } from './types'

export interface CarPlace {
  /** Gets the canvas, and feels the fingers. */
  container: HTMLElement
  ui: EngineUi
  /** The address of a file that the server names by its path. */
  cdn(path: string): string
}

const START = new Vector3(256, 0, 360)
const AIM = new Vector3(1, -1, 0)
const NEAREST = 20
const RESUME_MS = 6000
const FLIGHT_STEPS = 16
/** The model's share of the loading percentage; its surfaces bring the rest. */
const MODEL_SHARE = 98.6

/** The picture of a 45 mm lens on a 35 mm film, whichever way the screen is longer. */
const carLens = (aspect: number) => 2 * MathUtils.RAD2DEG * Math.atan(35 / (90 * Math.max(aspect, 1)))

export function createCarEngine(profileName: CarProfileName, { container, ui, cdn }: CarPlace) {
  const profile: CarProfile = carProfiles[profileName]
  const owner = new Disposables()
  const context = openCanvas(container, true)
  const stage = new Stage({ container, inputElement: container, ui, antialias: true, context })
  owner.add(stage)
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
    { tick: () => profile.collides && keepOut() },
  )
  owner.add(view)
  const files = owner.add(new CarFiles(ui, cdn))
  const tasks = new LoadTasks(ui, view.loop)
  const scenery = owner.add(new Scenery(view, files, profile.scenesLimitTilt))
  const { camera, controls, scene, loop } = view
  let loaded: LoadedCar | undefined
  const { load, materials, tellMissing, actions } = createCarActions({
    loaded: () => loaded,
    tasks,
    files,
    ui,
  })
  controls.minDistance = NEAREST
  controls.maxDistance = scenery.maxDistance
  controls.maxPolarAngle = Math.PI / 2
  stage.show(view)
  // Tablets take the graphics card's memory away while the app is in the background; it fills again by itself.
  owner.listen(stage.renderer.domElement, 'webglcontextrestored', () => {
    scenery.recover()
    loop.invalidate()
  })
  owner.add(() => tasks.end('look'))
  owner.add(() => loaded?.car.dispose())

  let isFlying = false
  /** Takes the camera into the car. The result puts it back where it was, for the next time outside. */
  async function flyIn(): Promise<() => void> {
    const root = loaded?.car.root
    const seat = root?.getObjectByName('Interior') ?? root?.getObjectByName('interior')
    const { minDistance, autoRotate } = controls
    const from = camera.position.clone()
    const uncenter = view.pictureShift.center('smoothly')
    isFlying = true
    controls.autoRotate = false
    controls.minDistance = 0
    for (let step = 1; seat && step <= FLIGHT_STEPS; step++) {
      await nextFrame()
      camera.position.lerpVectors(from, seat.position, step / FLIGHT_STEPS)
      loop.drawNow()
    }
    return () => {
      camera.position.copy(from)
      Object.assign(controls, { minDistance, autoRotate })
      isFlying = false
      uncenter()
      controls.update()
      view.stopGliding()
    }
  }

  const cameraBox = new Box3()
  const cameraSize = new Vector3(5, 5, 5)
  function keepOut() {
    if (!loaded || isFlying) return
    cameraBox.setFromCenterAndSize(camera.position, cameraSize)
    controls.minDistance = cameraBox.intersectsBox(loaded.box) ? controls.minDistance + 5 : NEAREST
  }

  let turns = false
  let resume: ReturnType<typeof setTimeout> | undefined
  owner.add(() => clearTimeout(resume))
  const resumeLater = () => {
    clearTimeout(resume)
    resume = setTimeout(() => (controls.autoRotate = turns), RESUME_MS)
  }
  controls.autoRotateSpeed = 1
  controls.addEventListener('start', () => {
    clearTimeout(resume)
    controls.autoRotate = false
  })
  controls.addEventListener('end', () => profile.resumesRotation && resumeLater())

  function place(position: { x: number; y: number; z: number }, target: { x: number; y: number; z: number }) {
    controls.target.copy(target)
    camera.position.copy(position)
    controls.update()
    view.stopGliding()
    loop.drawNow()
  }

  async function loadCar(
    { model, modelSize, logo }: CarStart,
    surfaces: Promise<MaterialFile>,
    { signal }: LoadTask,
  ) {
    let closeLoading: (() => void) | undefined
    const tell = (share: number) => (closeLoading = ui.modelProgress(`${Math.min(100, Math.round(share))}%`))
    try {
      const received = (bytes: number) => modelSize > 0 && tell(Math.min(1, bytes / modelSize) * MODEL_SHARE)
      tell(0)
      const [root, file, badge] = await Promise.all([
        files.model(model, { signal, received }),
        surfaces,
        logo ? files.picture(files.address(logo), { signal }).catch(() => null) : null,
      ])
      tell(100)
      resetMaterials(root)
      await file.applyMaterials(root)
      // Drawing would wait for one program after the other; now they are built while the scene is on its way.
      await stage.renderer.compileAsync(root, camera, scene)
      signal.throwIfAborted()
      return { root, badge, file, closeLoading: () => closeLoading?.() }
    } catch (error) {
      closeLoading?.()
      throw error
    }
  }

  async function open(start: CarStart, rehearsal: ShaderWarmup, task: LoadTask) {
    const surfaces = materials(start.materials, task)
    const setting = scenery.load(start.scene, task.signal).then((show) => {
      if (view.isBlank) show()
      else return show
    })
    // Sky and ground are large pictures. When the scene is missing, nobody draws it ahead.
    setting.then(() => rehearsal.compile()).catch(() => {})
    const loading = loadCar(start, surfaces, task)
    scenery.warmUp()
    rehearsal.compile().catch(() => {})
    const { root, badge, file, closeLoading } = await loading
    try {
      const showScene = await setting
      task.signal.throwIfAborted()
      loaded?.car.root.removeFromParent()
      loaded?.car.products.removeFromParent()
      loaded?.car.dispose()
      loaded = createLoadedCar(view, profile, root)
      const { car } = loaded
      car.logo = badge
      car.badge(root)
      showScene?.()
      view.isBlank = false
      car.changed()
      place(START, AIM)
      loop.start()
      resumeLater()
      tellMissing(file)
    } finally {
      closeLoading()
    }
  }

  /** A scene that stands aside has made its own room. */
  let uncenter: (() => void) | undefined

  const engine: CarEngine = {
    start: (start) =>
      tasks.run({ scope: 'start', drawing: true }, async (task) => {
        const rehearsal = new ShaderWarmup(view)
        // It stays until the car is drawn.
        await open(start, rehearsal, task).finally(() => rehearsal.dispose())
        return true
      }),
    dispose: () => owner.dispose(),

    setScene: (config: SceneConfig) =>
      load('scene', undefined, (_, { signal }) => scenery.load(config, signal)),
    lacksScene: () => !scenery.isWhole,

    ...actions,

    pick: (point, among) => (loaded ? pick(loaded, point, among) : []),

    rotate(on) {
      turns = on
      if (!loaded) return
      clearTimeout(resume)
      controls.autoRotate = on
    },
    setAccuracy: (share) => stage.setAccuracy(share),
    lookAt: (x, y, z) => place(camera.position, { x, y, z }),
    pose({ fov, position }) {
      camera.fov = fov
      camera.updateProjectionMatrix()
      place(position, controls.target)
    },
    setPictureShift: (px) => view.pictureShift.moveTo(px),
    offset(x, y, z) {
      uncenter?.()
      uncenter = x || y || z ? view.pictureShift.center('smoothly') : undefined
      scene.position.set(x, y, z)
      controls.update()
      loop.drawNow()
    },
    snapshot: async () => !!loaded && view.snapshot(1600, 900),
  }

  function pick({ car }: LoadedCar, point: ViewerPoint, among: 'car' | 'all'): CarHit[] {
    const ray = new Raycaster()
    ray.setFromCamera(new Vector2(point.x, point.y), camera)
    return ray
      .intersectObject(among === 'car' ? car.root : scene)
      .filter(({ object }) => isShown(object))
      .map((at) => ({ mesh: at.object.name, parent: at.object.parent?.name ?? '', at }))
  }

  return Object.assign(engine, {
    view,
    stage,
    flyIn,
    /** For tests and measurements. */ loaded: () => loaded,
  })
}

/** The next frame, or a moment in a page that draws none. */
const nextFrame = () =>
  new Promise<unknown>((resolve) => {
    requestAnimationFrame(resolve)
    setTimeout(resolve, 100)
  })
