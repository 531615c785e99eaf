import { BoxGeometry, Group, Mesh, MeshPhysicalMaterial, type Object3D, Scene, Texture } from 'three'
import { vi } from 'vitest'
import type { FrameLoop } from '@/engine/core/frameLoop'
import { LoadTasks } from '@/engine/core/loadTasks'
import type { PaintableMesh } from '@/engine/model/car'
import { createCarActions, createLoadedCar } from '@/engine/model/carActions'
import type { CarFiles } from '@/engine/model/files'
import { carProfiles, type CarProfileName } from '@/engine/model/profiles'
import type { EditorUi } from '@/editor/ui'

vi.stubGlobal('ImageBitmap', class {})
// The engine logs a warning for each missing file.
vi.spyOn(console, 'warn').mockImplementation(() => {})

const box = new BoxGeometry()
const grey = () => new MeshPhysicalMaterial({ color: '#777777' })
/** Material of the meshes that are never painted. */
const plain = grey()
const mesh = (name: string, surface = plain) => Object.assign(new Mesh(box, surface), { name })
const group = (name: string, ...children: Object3D[]) => Object.assign(new Group(), { name }).add(...children)
const corners = (end: string, ...names: string[]) =>
  ['left_front', 'left_back', 'right_front', 'right_back'].map((corner, i) =>
    group(corner + end, ...names.map((name) => mesh(`${name}_0${i + 1}`))),
  )
const wheels = () => corners('', 'rim', 'inside', 'check')
const calipers = () => corners('_B', 'caliper')
const sampleCar = () =>
  group(
    'car',
    mesh('carBody', grey()),
    group('wheelHub', ...wheels()),
    group('wheelBrake', ...calipers()),
    group('Front_master', mesh('bars')),
    group('Back_master', mesh('edge')),
    group('Mirror_master', mesh('mirrors')),
    group('frontLip', mesh('lip', grey())),
    group('airKnife', mesh('knives')),
  )
/** The parts of a model file. The first entry whose word occurs in the path is used. */
const MODELS: [word: string, parts: () => Object3D[]][] = [
  ['wheels/', wheels],
  ['brakes/', calipers],
  ['panels/', () => [group('carBody_diy', mesh('door'), mesh('hood'))]],
  ['lip_', () => [group('lips', mesh('lip'))]],
  ['mirror_', () => [group('mirrors', mesh('caps'), mesh('feet'))]],
  ['knives', () => [group('knives', mesh('blades'))]],
  ['', () => [group('kit', mesh('carBody_color'))]],
]

/** Simulates the download of a file. Resolves to false if it fails. */
type Fetch = <T>(kind: 'model' | 'materials' | 'picture', file: () => T) => Promise<T | false>

/**
 * A car made of boxes, changed by the real engine code. Only rendering is missing, and the test decides when and whether files
 * arrive.
 */
export function createHeadlessCar(profile: CarProfileName, fetch: Fetch, ui: EditorUi) {
  const car = createLoadedCar(
    { scene: new Scene(), loop: { invalidate() {} } },
    carProfiles[profile],
    sampleCar(),
  )
  /** Paths of the loaded material files. The roughness of a material encodes the index of its file. */
  const surfaces: string[] = []

  async function get<T>(
    kind: Parameters<Fetch>[0],
    { signal }: { signal: AbortSignal },
    file: () => T,
  ): Promise<T> {
    const gone = new Promise<never>((_, reject) =>
      signal.addEventListener('abort', () => reject(signal.reason as Error)),
    )
    const found = await Promise.race([fetch(kind, file), gone])
    if (found === false) throw new Error(`no ${kind}`)
    return found
  }
  const files: Pick<CarFiles, 'address' | 'model' | 'materials' | 'picture'> = {
    address: (path) => path,
    model: (path, wanted) =>
      get('model', wanted, () => {
        const parts = MODELS.find(([word]) => path.includes(word))![1]()
        return Object.assign(new Group().add(...parts), { userData: { path } })
      }),
    materials: (path, wanted) =>
      get('materials', wanted, () => {
        if (!surfaces.includes(path)) surfaces.push(path)
        return { data: { carBody: { material: { roughness: surfaces.indexOf(path) / 1000 } } } }
      }),
    picture: (path, wanted) => get('picture', wanted, () => Object.assign(new Texture(), { name: path })),
  }
  const words = { showLoading: ui.showLoading, progress() {}, endProgress() {} }
  const loop = { hold: () => () => {} } as unknown as FrameLoop
  const { actions } = createCarActions({
    loaded: () => car,
    tasks: new LoadTasks(words, loop),
    files,
    ui: { tell: (title) => ui.toast(title) },
    environment: null,
  })

  const colorsOf = (parts: readonly Object3D[]) =>
    Object.fromEntries(
      (parts as PaintableMesh[]).map(({ name, material }) => [name, `#${material.color.getHexString()}`]),
    )
  return {
    actions,
    /** Returns the visible state of the car. */
    seen() {
      const { body, root, products } = car.car
      const livery = body.children.find(({ name }) => name === 'carMapMesh') as PaintableMesh | undefined
      const parts = products.getObjectByName('carBody_diy')
      const fitted = products.children.filter((part) => part !== parts)
      return {
        film: surfaces[Math.round(body.material.roughness * 1000)],
        color: colorsOf([body]).carBody!,
        livery: livery?.material.map?.name,
        /** Colors of the body's parts, if it is split for the color-mix. */
        parts: parts && colorsOf(parts.children),
        /** Colors of the accessories' parts, by the path of the accessory's model. */
        fitted: Object.fromEntries(
          fitted.map(({ userData, children }) => [
            userData.path as string,
            colorsOf(children.flatMap((one) => one.children)),
          ]),
        ),
        /** Original parts that are hidden because an accessory replaces them. */
        hidden: root.children.filter(({ visible }) => !visible).map(({ name }) => name),
        ownLip: colorsOf([root.getObjectByName('lip')!]).lip!,
      }
    },
  }
}
export type Seen = ReturnType<ReturnType<typeof createHeadlessCar>['seen']>
