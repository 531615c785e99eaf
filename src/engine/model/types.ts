import type { LoadResult } from '../core/loadTasks'
import type { CameraPose } from '../core/view'

export interface SceneConfig {
  /** Environment map, picture of the sky, model of the ground: full addresses. */
  hdr: string
  img: string
  plane: string
  maxDistance?: number
  minDistance?: number
  /** Divisors of half a turn. */
  maxPolarAngle?: number
  minPolarAngle?: number
}

/** The sheen of a rim or laser film over a colour. */
export interface FilmEffect {
  color2: string
  num: number | string
  rim_distance: number | string
  rim_bias: number | string
  rim_opacity: number | string
  is_laser?: boolean | number
  /** Length of the laser's colour ramp. */
  original?: number | string
}

export interface CarStart {
  /** Full address, or the path of a saved file. */
  model: string
  /** Bytes, for the percentage. */
  modelSize: number
  materials: string
  scene: SceneConfig
  /** Picture on the number plates. */
  logo?: string | false
}

/** An accessory, as the server describes it. Paths lie under the CDN base. */
export interface Accessory {
  id: number
  type_id: number
  model_path: string
}

/** What a tap on the picture met, nearest first. */
export interface CarHit {
  mesh: string
  parent: string
  /** Handed back to `placeDecal`. */
  at: object
}

/** The point of a tap on the viewer: -1 left or bottom, 1 right or top. */
export interface ViewerPoint {
  x: number
  y: number
}

/**
 * A car in its scene. Every load settles, gives back its overlay, and never throws; a later load of the same kind
 * overtakes the one before.
 */
export interface CarEngine {
  start(car: CarStart): Promise<LoadResult>
  dispose(): void

  setScene(scene: SceneConfig): Promise<LoadResult>
  /** Light, sky or ground of the first scene didn't come; the car stands there all the same. */
  lacksScene(): boolean

  /** Paints meshes; false keeps the colour they have. The body's followers come along. */
  paint(meshes: string, color: string | false, film?: FilmEffect | false, title?: string): void
  paintParts(parts: readonly { mesh_name: string; color_hex: string }[]): void
  /** Gives a mesh the surface of a material file. */
  applyMaterial(mesh: string, materials: string): Promise<LoadResult>
  flash(mesh: string): Promise<void>

  /** Fits an accessory in place of the one of its type. But for wheels and calipers, it ends the colour-mix. */
  applyAccessory(accessory: Accessory, materials: string): Promise<LoadResult>
  /** Takes an accessory off; the car's own part shows again. */
  takeOff(type_id: number): void
  setTrack(step: number): void
  setCamber(step: number): void
  setHeight(offset: number, unmoved?: string): void

  /** Ends the colour-mix, too. */
  applyLivery(livery: string): Promise<LoadResult>
  removeLivery(): void
  /** Drops a livery that is on its way; the one that the car wears stays. */
  cancelLivery(): void

  /** The name of the new decal. */
  placeDecal(hit: CarHit, picture: string): Promise<string | false>
  moveDecal(name: string, to: 'up' | 'down' | 'left' | 'right'): void
  scaleDecal(name: string, by: 'more' | 'less'): void
  turnDecal(name: string, by: 1 | -1): void
  removeDecal(name: string): void
  removeDecals(): void

  /** Swaps the body for one whose parts are coloured alone; `extraParts` are meshes of the car that join them. */
  enterColorMix(body: string, extraParts: readonly string[]): Promise<LoadResult>
  exitColorMix(): void

  /** Meshes of the car, decals with them, or of everything in sight. */
  pick(point: ViewerPoint, among: 'car' | 'all'): CarHit[]
  has(mesh: string): boolean

  rotate(on: boolean): void
  /** Share of the device's pixels that are drawn. */
  setAccuracy(share: number): void
  lookAt(x: number, y: number, z: number): void
  pose(pose: CameraPose): void
  /** Draws the picture's middle so far right of the canvas's, where the page leaves room for it. */
  setPictureShift(px: number): void
  /** Moves the whole scene aside. */
  offset(x: number, y: number, z: number): void
  /** 1600 x 900, as an image data address; false when it can't be made. */
  snapshot(): Promise<string | false>
}

export interface MaterialEntry {
  color?: number | string
  emissive?: number | string
  /** Slot names with "_img_id" behind them, and the ids of their pictures. */
  userData?: Record<string, string | number>
  mapRepeatX?: number
  mapRepeatY?: number
  normalRepeatX?: number
  normalRepeatY?: number
  [property: string]: unknown
}

export interface NodeEntry {
  name?: string
  material?: MaterialEntry
  visible?: boolean
  children?: NodeEntry[]
}

/** The surfaces of a car, an accessory or a wrap: what each node wears, and the pictures for it. */
export interface MaterialJson {
  data: Record<string, NodeEntry>
  imgs?: Record<string, string>
}
