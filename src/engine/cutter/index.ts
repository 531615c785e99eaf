import type { EngineUi } from '../core/ui'
import { FACES } from '../panorama/faces'
import { cutFaces, loadPanorama } from './cutFaces'
import { footCubePacker, packColorCube, type CutTarget } from './pack'

export type { CutTarget } from './pack'

type CutEnd = { ok: true; archive: Blob } | { ok: false; reason: 'busy' | 'failed' }

/**
 * Cuts equirectangular panoramas and packs them as zip archives for the server. Only one cut runs at a time, because a
 * tablet has no memory for more. A second call meanwhile returns "busy".
 */
export function createCutter(ui: Pick<EngineUi, 'showLoading' | 'toast'>) {
  let running = false

  async function run(
    total: number,
    cut: (packed: (count: number) => void) => Promise<Blob>,
  ): Promise<CutEnd> {
    if (running) return { ok: false, reason: 'busy' }
    running = true
    let close = ui.showLoading('切割中')
    const packed = (count: number) => {
      if (count === total) return
      const closeEarlier = close
      close = ui.showLoading(`打包文件${count + 1}/${total}`)
      closeEarlier()
    }
    try {
      return { ok: true, archive: await cut(packed) }
    } catch (error) {
      console.warn('cut failed:', error)
      ui.toast('全景图切割失败，请重试')
      return { ok: false, reason: 'failed' }
    } finally {
      running = false
      close()
    }
  }

  return {
    /** Cuts one view of a color scheme. */
    cutColor: (url: string, target: CutTarget) =>
      run(FACES.length, async (packed) =>
        packColorCube(await cutFaces(await loadPanorama(url), false), target, packed),
      ),

    /** Cuts the floor-mat layer of a color and, if there is one, its seat layer. */
    cutFoot: (urls: readonly [string] | readonly [string, string]) =>
      run(FACES.length * urls.length, async (packed) => {
        const packer = footCubePacker(packed)
        for (const [folder, url] of urls.entries())
          await packer.add(folder as 0 | 1, await cutFaces(await loadPanorama(url), true))
        return packer.finish()
      }),
  }
}
