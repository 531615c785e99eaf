import type { CameraPose, ViewOptions } from '../core/view'
import type { Faces } from './faces'

/** One part or zone of an interior; swaps find it by its key. */
export interface Layer extends Faces {
  key: string
}

export interface LayeredLook {
  /** Prefix of the faces that lie below all layers; without them the lowest layer covers everything. */
  base?: string
  /** The lowest first. */
  layers: Layer[]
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
  'fov' | 'near' | 'inputOn' | 'damping' | 'rotateSpeed' | 'pan'
> {
  /** Stops drawing so long after the last drag over tiles; null goes on. */
  idleStopMs: number | null
  /** Ask the server for every picture that is shown, not the browser's cache. */
  noCache: boolean
  wheelZoom: boolean
  startPose: 'front' | 'seat' | CameraPose
}
