import { Box3, MathUtils, Mesh, MeshPhysicalMaterial, type Intersection, type Object3D } from 'three'
import type { LoadResult, LoadTask, LoadTasks } from '../core/loadTasks'
import type { EngineUi } from '../core/ui'
import { Accessories, isOnWheels } from './accessories'
import { Car, isPainted, type CarScene } from './car'
import { ColorMix } from './colorMix'
import { Decals } from './decals'
import type { CarFiles } from './files'
import { Livery } from './livery'
import { MaterialFile } from './materialFile'
import type { CarProfile } from './profiles'
import type { Suspension } from './suspension'
import type { CarEngine } from './types'

/** A car and all that can be put on it. */
export interface LoadedCar {
  car: Car
  accessories: Accessories
  colorMix: ColorMix
  decals: Decals
  livery: Livery
  box: Box3
}

export function createLoadedCar(place: CarScene, profile: CarProfile, root: Object3D): LoadedCar {
  const car = new Car(place, profile, root)
  const decals = new Decals(car.body, profile.decals)
  root.add(decals.group)
  car.stance.joinBody(decals.group)
  return {
    car,
    decals,
    accessories: new Accessories(car),
    colorMix: new ColorMix(car),
    livery: new Livery(car),
    box: new Box3().setFromObject(root),
  }
}

/** The mesh of a kit that wears the body's paint. */
const BODY_PAINTED = 'carBody_color'

/** Models keep only their colours: files of their own bring their surfaces. What wears the body's paint has none. */
export function resetMaterials(root: Object3D) {
  root.traverse((object) => {
    if (!(object instanceof Mesh)) return
    const { color, aoMap } = [object.material].flat()[0] as MeshPhysicalMaterial
    object.material = new MeshPhysicalMaterial({ color, aoMap: object.name === BODY_PAINTED ? aoMap : null })
  })
}

interface CarActionsDeps {
  /** The car that stands there. */
  loaded(): LoadedCar | undefined
  tasks: LoadTasks
  files: Pick<CarFiles, 'address' | 'model' | 'materials' | 'picture'>
  ui: Pick<EngineUi, 'tell'>
}

/** Dresses the car that stands there and undresses it. None of this draws: unit tests do the same without a screen. */
export function createCarActions({ loaded, tasks, files, ui }: CarActionsDeps) {
  /** What a load gives is put on at once, if it is still wanted. */
  function load(
    scope: string,
    busy: string | undefined,
    work: (car: LoadedCar, task: LoadTask) => Promise<(() => void) | undefined>,
  ): Promise<LoadResult> {
    return tasks.run({ scope, busy, drawing: true }, async (task) => {
      const own = loaded()
      if (!own) return false
      const commit = await work(own, task)
      task.signal.throwIfAborted()
      commit?.()
      own.car.changed()
      return !!commit
    })
  }
  async function materials(path: string, task: LoadTask) {
    const json = await files.materials(files.address(path), task)
    return new MaterialFile(json, task.signal)
  }
  function tellMissing(file: MaterialFile) {
    if (file.failures) ui.tell('导入图片失败', file.failures)
  }
  function change(step: (car: LoadedCar) => void) {
    const own = loaded()
    if (!own) return
    step(own)
    own.car.changed()
  }
  function move(step: (stance: Suspension) => void) {
    const car = loaded()?.car
    if (!car) return
    step(car.stance)
    car.redraw()
  }

  /** Parts that were given a surface for the colour-mix alone: none may come when that is over. */
  const parts = new Set<string>()
  function endParts() {
    for (const name of parts) tasks.end(`wear ${name}`)
    parts.clear()
  }
  function exitColorMix({ colorMix }: LoadedCar) {
    endParts()
    colorMix.exit()
  }

  return {
    load,
    materials,
    tellMissing,
    actions: {
      paint(names, ...how) {
        // A surface that is still on its way belongs to the choice before.
        for (const name of names.split(',')) tasks.end(`wear ${name}`)
        loaded()?.car.paint(names, ...how)
      },
      paintParts: (parts) => loaded()?.car.paintParts(parts),
      applyMaterial(name, path) {
        if (name !== 'carBody') parts.add(name)
        return load(`wear ${name}`, undefined, async ({ car, livery }, task) => {
          const mesh = name === 'carBody' ? car.body : car.find(name)
          if (!isPainted(mesh)) return
          const file = await materials(path, task)
          const surface = await file.wrapFor(mesh)
          return () => {
            // A wrap covers the whole body: nobody sees a livery below it.
            if (mesh === car.body) {
              tasks.end('livery')
              livery.takeOff()
            }
            car.dress(mesh, surface)
            tellMissing(file)
          }
        })
      },
      flash: async (name) => loaded()?.car.flash(loaded()!.car.find(name)),

      applyAccessory: ({ type_id, model_path }, path) =>
        load(`type ${type_id}`, '加载中', async (own, task) => {
          const [part, file] = await Promise.all([
            files.model(files.address(model_path), task),
            materials(path, task),
          ])
          resetMaterials(part)
          await file.applyMaterials(part, { keep: BODY_PAINTED })
          return () => {
            const type = Number(type_id)
            // Kits reach over the body, which comes back whole for them.
            if (!isOnWheels(type)) exitColorMix(own)
            own.accessories.fit(type, part)
            tellMissing(file)
          }
        }),
      takeOff(type) {
        tasks.end(`type ${type}`)
        change(({ accessories, colorMix }) => {
          accessories.takeOff(Number(type))
          colorMix.coverMirrors()
        })
      },
      setTrack: (step) => move((stance) => stance.setTrack(step)),
      setCamber: (step) => move((stance) => stance.setCamber(step)),
      setHeight(offset, unmoved) {
        if (unmoved !== undefined) move((stance) => stance.setHeight(offset, unmoved.split(',')))
      },

      applyLivery: (path) =>
        load('livery', undefined, async (own, task) => {
          const picture = await files.picture(files.address(path), task)
          return () => {
            exitColorMix(own)
            own.livery.apply(picture)
          }
        }),
      cancelLivery: () => tasks.end('livery'),
      removeLivery() {
        tasks.end('livery')
        change(({ livery }) => livery.takeOff())
      },

      async placeDecal(hit, address) {
        let name: string | false = false
        // Each tap makes a decal of its own; none overtakes another.
        await load(`decal ${MathUtils.generateUUID()}`, undefined, async ({ decals }, task) => {
          const aim = decals.aim(hit.at as Intersection)
          const picture = await files.picture(files.address(address), { ...task, isUpright: true })
          return () => (name = decals.stick(picture, aim))
        })
        return name
      },
      moveDecal: (name, to) => change(({ decals }) => decals.move(name, to)),
      scaleDecal: (name, by) => change(({ decals }) => decals.scale(name, by)),
      turnDecal: (name, by) => change(({ decals }) => decals.turn(name, by)),
      removeDecal: (name) => change(({ decals }) => decals.remove(name)),
      removeDecals: () => change(({ decals }) => decals.clear()),

      enterColorMix: (path, extraParts) =>
        load('colour-mix', undefined, async ({ colorMix }, task) => {
          const model = await files.model(files.address(path), task)
          const split = model.children[0]
          if (!split) return
          resetMaterials(split)
          split.name = 'carBody_diy'
          return () => {
            endParts()
            colorMix.enter(split, extraParts)
          }
        }),
      exitColorMix() {
        tasks.end('colour-mix')
        change(exitColorMix)
      },
      has: (mesh) => !!loaded()?.car.find(mesh),
    } satisfies Partial<CarEngine>,
  }
}
