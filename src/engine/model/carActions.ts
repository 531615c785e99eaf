import {
  Box3,
  MathUtils,
  Mesh,
  MeshPhysicalMaterial,
  type Intersection,
  type Material,
  type Object3D,
  type Texture,
} from 'three'
import type { LoadResult, LoadTask, LoadTasks } from '../core/loadTasks'
import type { EngineUi } from '../core/ui'
import { Accessories, isOnWheels } from './accessories'
import { Car, isPaintable, type CarScene } from './car'
import { ColorMix } from './colorMix'
import { Decals } from './decals'
import type { CarFiles } from './files'
import { Livery } from './livery'
import { MaterialFile } from './materialFile'
import type { CarProfile } from './profiles'
import type { Suspension } from './suspension'
import type { CarEngine } from './types'

/** A car with the helpers that change it. */
export interface LoadedCar {
  car: Car
  accessories: Accessories
  colorMix: ColorMix
  decals: Decals
  livery: Livery
  /** Bounding box of the car as it was loaded. */
  box: Box3
}

export function createLoadedCar(carScene: CarScene, profile: CarProfile, root: Object3D): LoadedCar {
  const car = new Car(carScene, profile, root)
  const decals = new Decals(car.body, profile.decals)
  root.add(decals.group)
  car.suspension.addBodyPart(decals.group)
  return {
    car,
    decals,
    accessories: new Accessories(car),
    colorMix: new ColorMix(car),
    livery: new Livery(car),
    box: new Box3().setFromObject(root),
  }
}

/** The mesh of a body kit that has the body's paint. */
const BODY_COLOR_MESH = 'carBody_color'

/**
 * Replaces the materials of a model by plain ones of the same color, because a separate file describes the materials.
 * That file has no entry for the mesh with the body's paint, which therefore keeps its ambient occlusion map.
 */
export function resetMaterials(root: Object3D) {
  root.traverse((object) => {
    if (!(object instanceof Mesh)) return
    const { color, aoMap } = [object.material].flat()[0] as MeshPhysicalMaterial
    object.material = new MeshPhysicalMaterial({
      color,
      aoMap: object.name === BODY_COLOR_MESH ? aoMap : null,
    })
  })
}

/**
 * Makes the materials of a model without a material file paintable. Each mesh gets its own material, with the textures and
 * values of the model.
 */
function convertMaterials(root: Object3D) {
  root.traverse((object) => {
    // These meshes only tell the size of a rim.
    if (object.name.startsWith('check_')) object.visible = false
    if (!(object instanceof Mesh)) return
    // The reflectivity of unlit materials has another meaning.
    const { reflectivity: _, ...values } = [object.material].flat()[0] as Material & { reflectivity?: number }
    // The clone has its own id, and doesn't share colors with the model's material.
    object.material = Object.assign(new MeshPhysicalMaterial(), values).clone()
  })
}

interface CarActionsDeps {
  /** The car on screen. */
  loaded(): LoadedCar | undefined
  tasks: LoadTasks
  files: Pick<CarFiles, 'address' | 'model' | 'materials' | 'picture'>
  ui: Pick<EngineUi, 'tell'>
  /** The reflections of the scene. */
  environment: Texture | null
}

/** Creates the actions that change the loaded car. They don't need a renderer, so unit tests can run them. */
export function createCarActions({ loaded, tasks, files, ui, environment }: CarActionsDeps) {
  /** Loads files, then applies the result with the returned function, unless the task was aborted. */
  function load(
    scope: string,
    busy: string | undefined,
    work: (car: LoadedCar, task: LoadTask) => Promise<(() => void) | undefined>,
  ): Promise<LoadResult> {
    return tasks.run({ scope, busy, isCancelledByBackKey: true, drawing: true }, async (task) => {
      const loadedCar = loaded()
      if (!loadedCar) return false
      const commit = await work(loadedCar, task)
      task.signal.throwIfAborted()
      commit?.()
      loadedCar.car.update()
      return !!commit
    })
  }
  async function materials(path: string, task: LoadTask) {
    const json = await files.materials(files.address(path), task)
    return new MaterialFile(json, task.signal, environment)
  }
  function reportMissingPictures(file: MaterialFile) {
    if (file.missingPictures) ui.tell('导入图片失败', file.missingPictures)
  }
  function change(step: (car: LoadedCar) => void) {
    const loadedCar = loaded()
    if (!loadedCar) return
    step(loadedCar)
    loadedCar.car.update()
  }
  function adjustSuspension(step: (suspension: Suspension) => void) {
    const car = loaded()?.car
    if (!car) return
    step(car.suspension)
    car.redraw()
  }

  /** Parts that got a material in the color-mix. Loads of these are cancelled when it ends. */
  const partsWithMaterial = new Set<string>()
  function cancelPartMaterials() {
    for (const name of partsWithMaterial) tasks.end(`material ${name}`)
    partsWithMaterial.clear()
  }
  function exitColorMix({ colorMix }: LoadedCar) {
    cancelPartMaterials()
    colorMix.exit()
  }

  return {
    load,
    materials,
    reportMissingPictures,
    actions: {
      paint(names, ...how) {
        // A material that is still loading belongs to an earlier choice.
        for (const name of names.split(',')) tasks.end(`material ${name}`)
        loaded()?.car.paint(names, ...how)
      },
      paintParts: (parts) => loaded()?.car.paintParts(parts),
      applyMaterial(name, path, { keepsLivery = false } = {}) {
        if (name !== 'carBody') partsWithMaterial.add(name)
        return load(`material ${name}`, undefined, async ({ car, livery }, task) => {
          const mesh = name === 'carBody' ? car.body : car.find(name)
          if (!isPaintable(mesh)) return
          const file = await materials(path, task)
          // Missing pictures of a film aren't reported, because the message would appear with each of its colors.
          const material = await file.wrapMaterialFor(mesh)
          return () => {
            if (mesh === car.body && !keepsLivery) {
              tasks.end('livery')
              livery.remove()
            }
            car.setMaterial(mesh, material)
          }
        })
      },
      flash: async (name) => loaded()?.car.flash(loaded()!.car.find(name)),

      applyAccessory: ({ type_id, model_path }, path) =>
        load(`type ${type_id}`, '加载中', async (loadedCar, task) => {
          const [part, file] = await Promise.all([
            files.model(files.address(model_path), task),
            path ? materials(path, task) : undefined,
          ])
          if (file) {
            resetMaterials(part)
            await file.applyMaterials(part, { keep: BODY_COLOR_MESH })
          } else convertMaterials(part)
          return () => {
            const type = Number(type_id)
            // Other accessories overlap the body, so the color-mix must end.
            if (!isOnWheels(type)) exitColorMix(loadedCar)
            loadedCar.accessories.apply(type, part)
            if (file) reportMissingPictures(file)
          }
        }),
      removeAccessory(type) {
        tasks.end(`type ${type}`)
        change(({ accessories, colorMix }) => {
          accessories.remove(Number(type))
          colorMix.updateMirrorCovers()
        })
      },
      setTrack: (step) => adjustSuspension((suspension) => suspension.setTrack(step)),
      setCamber: (step) => adjustSuspension((suspension) => suspension.setCamber(step)),
      setHeight(offset, fixedMeshes) {
        if (fixedMeshes !== undefined)
          adjustSuspension((suspension) => suspension.setHeight(offset, fixedMeshes.split(',')))
      },

      applyLivery: (path) =>
        load('livery', undefined, async (loadedCar, task) => {
          const picture = await files.picture(files.address(path), task)
          return () => {
            exitColorMix(loadedCar)
            loadedCar.livery.apply(picture)
          }
        }),
      cancelLivery: () => tasks.end('livery'),
      removeLivery() {
        tasks.end('livery')
        change(({ livery }) => livery.remove())
      },

      async placeDecal(hit, address) {
        let name: string | false = false
        // A unique scope for each decal, so that a new one doesn't abort the loading of another.
        await load(`decal ${MathUtils.generateUUID()}`, undefined, async ({ decals }, task) => {
          const transform = decals.transformAt(hit.intersection as Intersection)
          const picture = await files.picture(files.address(address), { ...task, isUpright: true })
          return () => (name = decals.add(picture, transform))
        })
        return name
      },
      moveDecal: (name, to) => change(({ decals }) => decals.move(name, to)),
      scaleDecal: (name, by) => change(({ decals }) => decals.scale(name, by)),
      rotateDecal: (name, by) => change(({ decals }) => decals.rotate(name, by)),
      removeDecal: (name) => change(({ decals }) => decals.remove(name)),
      removeDecals: () => change(({ decals }) => decals.clear()),

      enterColorMix: (path, extraParts) =>
        load('color-mix', '加载中', async ({ colorMix }, task) => {
          const model = await files.model(files.address(path), task)
          const splitBody = model.children[0]
          if (!splitBody) return
          resetMaterials(splitBody)
          splitBody.name = 'carBody_diy'
          return () => {
            cancelPartMaterials()
            colorMix.enter(splitBody, extraParts)
          }
        }),
      exitColorMix() {
        tasks.end('color-mix')
        change(exitColorMix)
      },
      has: (mesh) => !!loaded()?.car.find(mesh),
    } satisfies Partial<CarEngine>,
  }
}
