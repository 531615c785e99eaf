import type { ViewOptions } from '../core/view'

/** Where the camera stands and how wide it sees (degrees), as stored with products and shares. */
export interface CameraPose {
  position: { x: number; y: number; z: number }
  fov: number
}

/** `key` names the layer, `value` is its folder, ending in "/". */
export interface LayerEntry {
  key: string
  value: string
}
/**
 * A look: the base first (`bg_imgs` with the prefix of the unchanged interior's faces, or `ditu` with a
 * folder), then one entry for each layer, the lowest first.
 */
export type LayerList = LayerEntry[]

/** "6k" gives faces of 1536 pixels, "8k" of 2048. */
export type HdSize = '6k' | '8k'

export interface PackOptions {
  userId: number | string
  shareId: number | string
  viewIndex: number
  size: HdSize
  /** Layer folders exist in high definition (looks made part by part); zone looks have one size only. */
  isDiy: boolean
  /** The HD composite is on screen: its layers come from `layers`, not from the scene. */
  isHd: boolean
  /** The look's list, the base first; read while `isHd` is set. */
  layers: LayerList
}

/** Prefixes of one view's pictures; the engine adds face, row and column. */
export interface PanoramaView {
  /** Sharp tiles: prefix + "face_row_column.jpg". */
  img_path: string
  /** Reduced faces, shown until the tiles are in: prefix + "face.jpg". */
  img_vague: string
  /** Transparent faces over everything: prefix + "face.png". */
  mask_path?: string | false
}

export interface PanoramaOptions extends Pick<
  ViewOptions,
  'fov' | 'near' | 'listenOn' | 'damping' | 'rotateSpeed' | 'pan'
> {
  /** Stops drawing so long after the last drag over tiles; null goes on. */
  idleStopMs: number | null
  /** Ask the server for every picture that is shown, not the browser's cache. */
  noCache: boolean
  wheelZoom: boolean
  startPose: 'front' | 'seat' | CameraPose
}
