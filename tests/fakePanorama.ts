import { type LoadResult, LoadTasks } from '@/engine/core/loadTasks'
import type { EngineUi } from '@/engine/core/ui'
import { driveInterior } from '@/engine/panorama/interiorEngine'
import type { Faces } from '@/engine/panorama/faces'
import type { Panorama } from '@/engine/panorama/panorama'
import type { OwnPanorama } from '@/engine/panorama/starts'
import type { CameraPose } from '@/engine/core/view'
import type { Layer, LayeredLook, PanoramaView } from '@/engine/panorama/types'

// Nothing is drawn here, and so nothing waits for a frame.
globalThis.requestAnimationFrame ??= (run) => Number(setTimeout(() => run(0)))

interface FakePanoramaDeps {
  /** Fetches what a step needs; false or "failed" when it doesn't come. */
  fetch(step: string, what: unknown): Promise<unknown>
  /** Hears of steps that need nothing. */
  note(step: string, what: unknown): void
  words: Pick<EngineUi, 'showLoading' | 'progress' | 'endProgress' | 'toast'>
}

/** Staff see how far these are. */
const IN_STEPS = new Set(['showLayers', 'composeHd', 'packLook'])

/** What can be seen. Layers and their addresses, the lowest first. */
export interface Sight {
  kind: 'tiles' | 'layers' | 'composite'
  /** Of tiles. */
  img_path?: string
  /** The unchanged interior below the layers. */
  base?: string
  layers: Record<string, string>
}
export interface Seen {
  look?: Sight
  /** What stands beside it. */
  compared?: string
  /** From where. */
  pose?: CameraPose
}

const JPEG = Buffer.from([0xff, 0xd8])
/** A photograph, in which `seenIn` finds what it shows. */
const pictureOf = (seen: Seen) =>
  `data:image/jpeg;base64,${Buffer.concat([JPEG, Buffer.from(JSON.stringify(seen).padEnd(20))]).toString('base64')}`
const packs = new WeakMap<Blob, Seen>()
/** What a photograph, or a look that was packed, shows. */
export const seenIn = (picture: Buffer | Blob): Seen | undefined =>
  picture instanceof Blob ? packs.get(picture) : JSON.parse(picture.subarray(JPEG.length).toString())

/**
 * The panorama as `Panorama` is, without a picture: the same tasks overtake each other, the old look makes room when the
 * new one does, and what is missing leaves the same behind. It is driven by the interior's own engine.
 */
export function playPanorama({ fetch, note, words }: FakePanoramaDeps) {
  const loop = { hold: () => () => {} }
  const tasks = new LoadTasks(words, loop as unknown as ConstructorParameters<typeof LoadTasks>[1])
  const seen: Seen = {}
  let isPosed = false
  let ended = () => {}

  const stacked = (layers: Layer[]) => Object.fromEntries(layers.map(({ key, prefix }) => [key, prefix]))
  const run = (
    options: Parameters<LoadTasks['run']>[0],
    step: string,
    what: unknown,
    show: (signal: AbortSignal, letGo: Promise<unknown>) => Promise<void> | void,
  ): Promise<LoadResult> =>
    tasks.run(options, async ({ signal, progress }) => {
      if (IN_STEPS.has(step)) progress(step, 0, 1)
      const letGo = new Promise((resolve) => signal.addEventListener('abort', resolve))
      const brought = await Promise.race([fetch(step, what), letGo])
      signal.throwIfAborted()
      if (!brought || brought === 'failed') {
        words.toast(`${step}: 加载失败`)
        return false
      }
      await show(signal, letGo)
      return true
    })
  const showTiles = (step: string, view: PanoramaView) =>
    run({ scope: 'look' }, step, view, () => {
      seen.look = { kind: 'tiles', img_path: view.img_path, layers: {} }
      isPosed = true
    })
  function endCompare() {
    tasks.end('compare')
    seen.compared = undefined
    const tell = ended
    ended = () => {}
    tell()
  }

  const panorama = {
    start: (view: PanoramaView) => showTiles('start', view),
    switchTiles: (view: PanoramaView) => showTiles('swap', view),
    startLayers: (look: LayeredLook) =>
      run({ scope: 'look' }, 'showLayers', look, async (signal, letGo) => {
        // The base is there. Its layers come one by one, and those that are missing leave gaps.
        seen.look = { kind: 'layers', base: look.base, layers: stacked(look.layers) }
        await Promise.race([fetch('layers', look.layers), letGo])
        signal.throwIfAborted()
        isPosed = true
      }),
    async swapLayers(layers: Layer[]): Promise<LoadResult> {
      const applied = seen.look?.layers ?? {}
      if (!layers.every(({ key }) => key in applied)) return 'failed'
      const scope = layers.map(({ key }) => `layer ${key}`)
      return run(
        { scope, busy: '加载中' },
        'swapLayers',
        layers,
        () => void Object.assign(applied, stacked(layers)),
      )
    },
    /** Accessories lie in their layer, and what is missing of them leaves gaps. */
    async addSubLayers(key: string, layers: Layer[]): Promise<LoadResult> {
      const applied = seen.look?.layers ?? {}
      if (!(key in applied)) return 'failed'
      return tasks.run({ scope: `sub-layers ${key}` }, async ({ signal }) => {
        for (const { key: name, prefix } of layers) applied[`${key}/${name}`] = prefix
        await fetch('layers', layers)
        return !signal.aborted
      })
    },
    async swapSubLayer(key: string, name: string, { prefix }: Faces): Promise<LoadResult> {
      const applied = seen.look?.layers ?? {}
      const at = `${key}/${name}`
      if (!(at in applied)) return 'failed'
      return run(
        { scope: `layer ${at}`, busy: '加载中' },
        'swapSubLayer',
        prefix,
        () => void (applied[at] = prefix),
      )
    },
    removeSubLayers(key: string) {
      tasks.end(`sub-layers ${key}`)
      const applied = seen.look?.layers ?? {}
      for (const at of Object.keys(applied)) if (at.startsWith(`${key}/`)) delete applied[at]
    },
    composeHd: (look: LayeredLook, size: string) =>
      run({ scope: 'look' }, 'composeHd', { ...look, size }, () => {
        seen.look = { kind: 'composite', base: look.base, layers: stacked(look.layers) }
      }),
    async compare(prefix: string | null, whenEnded = () => {}): Promise<LoadResult> {
      if (prefix !== null)
        return run({ scope: 'compare', busy: '加载中' }, 'compare', prefix, () => {
          seen.compared = prefix
          ended = whenEnded
        })
      note('compare', null)
      endCompare()
      return 'shown'
    },
    loadVisibleTiles: async () => void (isPosed && (await fetch('loadVisibleTiles', null))),
    snapshot(...size: [number, number]) {
      note('snapshot', size)
      return pictureOf(seen)
    },
    async packLook(folder: string, size: string, signal?: AbortSignal) {
      let archive: Blob | false = false
      const packed = new Blob()
      packs.set(packed, structuredClone(seen))
      const end = () => tasks.end('pack')
      signal?.addEventListener('abort', end)
      await run({ scope: 'pack' }, 'packLook', { folder, size }, () => void (archive = packed))
      signal?.removeEventListener('abort', end)
      return archive
    },
    release() {
      note('release', null)
      endCompare()
      isPosed = false
      tasks.end('look')
      seen.look = undefined
    },
    showLayer() {},
    setPose: (pose: CameraPose) => void (seen.pose = pose),
    get pose() {
      return seen.pose
    },
    autoRotate() {},
  } as unknown as Panorama

  const own: OwnPanorama = { panorama, dispose: () => {} }
  return { engine: driveInterior(Promise.resolve(own)), panorama, seen }
}
