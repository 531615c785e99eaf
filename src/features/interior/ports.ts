import type { Outcome } from '@/engine/core/tasks'
import type { Faces, HdSize } from '@/engine/panorama/faces'
import type { CameraPose, LayeredLook } from '@/engine/panorama/types'
import type { UserInfo } from '@/net/types'

/** Where the pictures of one view lie: prefixes of its tiles and of its blurred faces. */
export interface TileView {
  img_path: string
  img_vague: string
}

/** The picture. Every promise settles; an overtaken step shows nothing. */
export interface InteriorEngine {
  start(view: TileView & { mask?: string }): Promise<Outcome>
  swap(view: TileView & { mask?: string }): Promise<Outcome>
  release(): void
  /** `isMerged` flattens them, for tablets that are short of memory. */
  showLayers(look: LayeredLook, options?: { progress?: string; isMerged?: boolean }): Promise<boolean>
  swapLayer(key: string, faces: Faces, kind: 'part' | 'zone'): Promise<boolean>
  showLayer(key: string, on: boolean): void
  pose(pose: CameraPose): void
  rotate(on: boolean, stopped: () => void): void
  compare(prefix: string | null): Promise<boolean>
  composeHd(look: LayeredLook, size: HdSize): Promise<boolean>
  snapshot(size: 'share' | 'cover'): Promise<string>
  /** Packs what is on show as the tiles of one view, in a folder that ends with "/". */
  packLook(folder: string, size: HdSize): Promise<Blob | false>
}

/** What the surrounding page supplies: which car, which account, and where a finished look goes. */
export interface InteriorHost {
  productId(): string
  productNamed(): string
  slugs: { brand_named: string; car_named: string; year_named: string }
  account(): UserInfo | false
  launch(): {
    title: string
    is8k: string
    isFactory: boolean
    vanPlanId: string | false
  }
  handOver(route: string, pairs: [string, string][]): void
  leave(): void
}
