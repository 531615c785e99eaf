import { type LoadResult, LoadTasks } from '@/engine/core/loadTasks'
import type { EngineUi } from '@/engine/core/ui'
import { driveInterior } from '@/engine/panorama/interiorEngine'
import type { Faces } from '@/engine/panorama/faces'
import type { Panorama } from '@/engine/panorama/panorama'
import type { OwnPanorama } from '@/engine/panorama/starts'
import type { CameraPose } from '@/engine/core/view'
import type { Layer, LayeredLook, PanoramaView } from '@/engine/panorama/types'

// Node.js has no `requestAnimationFrame`. Nothing is rendered, so a timer is enough.
globalThis.requestAnimationFrame ??= (run) => Number(setTimeout(() => run(0)))

interface FakePanoramaDeps {
  /** Simulates the downloads of an engine call. Returns false or "failed" if they fail. */
  fetch(step: string, what: unknown): Promise<unknown>
  /** Records engine calls that don't download anything. */
  note(step: string, what: unknown): void
  messageCount: Pick<EngineUi, 'showLoading' | 'progress' | 'endProgress' | 'toast'>
}

/** Engine calls that show a progress. */
const IN_STEPS = new Set(['showLayers', 'composeHd', 'packLook'])

/** The look that the panorama shows. `layers` maps keys to addresses, from bottom to top. */
export interface ShownLook {
  kind: 'tiles' | 'layers' | 'composite'
  /** Address prefix of the tiles, if `kind` is "tiles". */
  img_path?: string
  /** Address of the original interior below the layers. */
  base?: string
  layers: Record<string, string>
}
export interface PanoramaState {
  look?: ShownLook
  /** Address of the original interior in the compare view. */
  compared?: string
  /** The camera pose. */
  pose?: CameraPose
}

const JPEG = Buffer.from([0xff, 0xd8])
/** A snapshot. `stateIn` returns the look that it shows. */
const pictureOf = (state: PanoramaState) =>
  `data:image/jpeg;base64,${Buffer.concat([JPEG, Buffer.from(JSON.stringify(state).padEnd(20))]).toString('base64')}`
const packs = new WeakMap<Blob, PanoramaState>()
/** Returns the look that a snapshot or a packed archive shows. */
export const stateIn = (picture: Buffer | Blob): PanoramaState | undefined =>
  picture instanceof Blob ? packs.get(picture) : JSON.parse(picture.subarray(JPEG.length).toString())

/**
 * A fake of `Panorama` that renders nothing but keeps the same state: newer tasks abort older ones, looks are replaced at the
 * same moments, and failures leave the same result. It is used with the real interior engine.
 */
export function createFakePanorama({ fetch, note, messageCount }: FakePanoramaDeps) {
  const loop = { hold: () => () => {} }
  const tasks = new LoadTasks(messageCount, loop as unknown as ConstructorParameters<typeof LoadTasks>[1])
  const state: PanoramaState = {}
  let isPosed = false
  let ended = () => {}

  const stacked = (layers: Layer[]) => Object.fromEntries(layers.map(({ key, prefix }) => [key, prefix]))
  const run = (
    options: Parameters<LoadTasks['run']>[0],
    step: string,
    what: unknown,
    show: (signal: AbortSignal, aborted: Promise<unknown>) => Promise<void> | void,
  ): Promise<LoadResult> =>
    tasks.run(options, async ({ signal, progress }) => {
      if (IN_STEPS.has(step)) progress(step, 0, 1)
      const aborted = new Promise((resolve) => signal.addEventListener('abort', resolve))
      const fetched = await Promise.race([fetch(step, what), aborted])
      signal.throwIfAborted()
      if (!fetched || fetched === 'failed') {
        messageCount.toast(`${step}: 加载失败`)
        return false
      }
      await show(signal, aborted)
      return true
    })
  const showTiles = (step: string, view: PanoramaView, signal?: AbortSignal) =>
    run({ scope: 'look', signal }, step, view, () => {
      state.look = { kind: 'tiles', img_path: view.img_path, layers: {} }
      isPosed = true
    })
  function endCompare() {
    tasks.end('compare')
    state.compared = undefined
    const tell = ended
    ended = () => {}
    tell()
  }

  const panorama = {
    start: (view: PanoramaView) => showTiles('start', view),
    switchTiles: (view: PanoramaView, signal?: AbortSignal) => showTiles('swap', view, signal),
    startLayers: (look: LayeredLook) =>
      run({ scope: 'look' }, 'showLayers', look, async (signal, aborted) => {
        // The base has loaded. Missing layers only leave gaps.
        state.look = { kind: 'layers', base: look.base, layers: stacked(look.layers) }
        await Promise.race([fetch('layers', look.layers), aborted])
        signal.throwIfAborted()
        isPosed = true
      }),
    isMissing: async (layer: Layer) => !(await fetch('findLayer', layer)),
    async swapLayers(layers: Layer[], signal?: AbortSignal): Promise<LoadResult> {
      const applied = state.look?.layers ?? {}
      if (!layers.every(({ key }) => key in applied)) return 'failed'
      const scope = layers.map(({ key }) => `layer ${key}`)
      return run(
        { scope, busy: '加载中', signal },
        'swapLayers',
        layers,
        () => void Object.assign(applied, stacked(layers)),
      )
    },
    /** Accessories belong to their layer. Missing pictures only leave gaps. */
    async addSubLayers(key: string, layers: Layer[], wanted?: AbortSignal): Promise<LoadResult> {
      const applied = state.look?.layers ?? {}
      if (!(key in applied)) return 'failed'
      return tasks.run({ scope: `sub-layers ${key}`, signal: wanted }, async ({ signal }) => {
        for (const { key: name, prefix } of layers) applied[`${key}/${name}`] = prefix
        const aborted = new Promise<void>((resolve) => {
          signal.addEventListener('abort', () => {
            for (const { key: name } of layers) delete applied[`${key}/${name}`]
            resolve()
          })
        })
        await Promise.race([fetch('layers', layers), aborted])
        return !signal.aborted
      })
    },
    async swapSubLayer(
      key: string,
      name: string,
      { prefix }: Faces,
      signal?: AbortSignal,
    ): Promise<LoadResult> {
      const applied = state.look?.layers ?? {}
      const at = `${key}/${name}`
      if (!(at in applied)) return 'failed'
      return run(
        { scope: `layer ${at}`, busy: '加载中', signal },
        'swapSubLayer',
        prefix,
        () => void (applied[at] = prefix),
      )
    },
    removeSubLayers(key: string) {
      tasks.end(`sub-layers ${key}`)
      const applied = state.look?.layers ?? {}
      for (const at of Object.keys(applied)) if (at.startsWith(`${key}/`)) delete applied[at]
    },
    composeHd: (look: LayeredLook, size: string, signal?: AbortSignal) =>
      run({ scope: 'look', signal }, 'composeHd', { ...look, size }, () => {
        state.look = { kind: 'composite', base: look.base, layers: stacked(look.layers) }
      }),
    async compare(prefix: string | null, whenEnded = () => {}, signal?: AbortSignal): Promise<LoadResult> {
      if (prefix !== null)
        return run({ scope: 'compare', busy: '加载中', signal }, 'compare', prefix, () => {
          state.compared = prefix
          ended = whenEnded
        })
      note('compare', null)
      endCompare()
      return 'shown'
    },
    fillGaps: async (signal?: AbortSignal) =>
      state.look?.kind !== 'layers' ||
      (await run({ scope: 'gaps', signal }, 'fillGaps', null, () => {})) === 'shown',
    isRestoring: false,
    restored: async () => {},
    loadVisibleTiles: async () => void (isPosed && (await fetch('loadVisibleTiles', null))),
    snapshot(...size: [number, number]) {
      note('snapshot', size)
      return pictureOf(state)
    },
    async packLook(folder: string, size: string, signal?: AbortSignal) {
      let archive: Blob | false = false
      const packed = new Blob()
      packs.set(packed, structuredClone(state))
      await run({ scope: 'pack', signal }, 'packLook', { folder, size }, () => void (archive = packed))
      return archive
    },
    release() {
      note('release', null)
      endCompare()
      isPosed = false
      tasks.end('look')
      state.look = undefined
    },
    showLayer() {},
    setPose: (pose: CameraPose) => void (state.pose = pose),
    get pose() {
      return state.pose
    },
    autoRotate() {},
  } as unknown as Panorama

  const own: OwnPanorama = { panorama, dispose: () => {} }
  return { engine: driveInterior(Promise.resolve(own)), panorama, state }
}
