import type { CameraPose, ViewOptions } from '../core/view'
import type { Faces } from './faces'

/** The pictures of one part or zone. `key` identifies the layer when its pictures are replaced. */
export interface Layer extends Faces {
  key: string
}

export interface LayeredLook {
  /** Address prefix of the faces below all layers. Without a base, the lowest layer fills the whole picture. */
  base?: string
  /** From bottom to top. */
  layers: Layer[]
}

/** Address prefixes of one view's pictures. The engine adds face, row and column. */
export interface PanoramaView {
  /** High-resolution tiles: prefix + "face_row_column.jpg". */
  img_path: string
  /** Low-resolution faces, shown until the tiles have loaded: prefix + "face.jpg". */
  img_vague: string
  /** Transparent faces above all layers: prefix + "face.png". */
  mask_path?: string | false
}

export interface PanoramaOptions extends Pick<
  ViewOptions,
  'fov' | 'near' | 'inputOn' | 'damping' | 'rotateSpeed' | 'pan'
> {
  /** Rendering stops this long after the last drag. Null: never. */
  idleStopMs: number | null
  /** Bypasses the browser's HTTP cache for all pictures. */
  noCache: boolean
  wheelZoom: boolean
  startPose: 'front' | 'seat' | CameraPose
}
