import type { LoadResult } from '../core/loadTasks'
import type { CameraPose } from '../core/view'

export interface SceneConfig {
  /**
   * Full addresses of the environment map (`hdr`), the picture of the sky (`img`) and the model of the ground
   * (`plane`).
   */
  hdr: string
  img: string
  plane: string
  maxDistance?: number
  minDistance?: number
  /** The angle limits are 180° divided by these numbers. */
  maxPolarAngle?: number
  minPolarAngle?: number
}

/** Film effect that changes with the viewing angle: a second color, or a rainbow for laser films. */
export interface FilmEffect {
  color2: string
  num: number | string
  rim_distance: number | string
  rim_bias: number | string
  rim_opacity: number | string
  is_laser?: boolean | number
  /** Length of the rainbow. */
  original?: number | string
}

export interface CarStartOptions {
  /** Full address, or the path of a saved file. */
  model: string
  /** Size in bytes, to calculate the loading percentage. */
  modelSize: number
  materials: string
  scene: SceneConfig
  /** Picture on the number plates. */
  logo?: string | false
}

/** An accessory, as the server describes it. Paths are relative to the CDN. */
export interface Accessory {
  id: number
  type_id: number
  model_path: string
}

/** A mesh below a tap. */
export interface CarHit {
  mesh: string
  parent: string
  /** Intersection from three.js, which `placeDecal` needs. */
  intersection: object
}

/** Position on the canvas, from -1 (left, bottom) to 1 (right, top). */
export interface CanvasPoint {
  x: number
  y: number
}

/**
 * Shows a car in its scene. Promises of loads never reject, and their overlay is always closed. A new load aborts the
 * previous one of the same kind.
 */
export interface CarEngine {
  start(car: CarStartOptions): Promise<LoadResult>
  dispose(): void

  setScene(scene: SceneConfig): Promise<LoadResult>
  /** True if a file of the first scene failed to load. The car is shown nevertheless. */
  lacksScene(): boolean

  /**
   * Paints meshes, given as names separated by commas. `false` keeps their color. Painting the body also paints the
   * meshes that always have its color.
   */
  paint(meshes: string, color: string | false, film?: FilmEffect | false, title?: string): void
  paintParts(parts: readonly { mesh_name: string; color_hex: string }[]): void
  /** Loads a material file and applies its material to a mesh. On the body, it also removes the livery by default. */
  applyMaterial(mesh: string, materials: string, options?: { keepsLivery?: boolean }): Promise<LoadResult>
  flash(mesh: string): Promise<void>

  /**
   * Replaces the accessory of the same type. Ends the color-mix, except for wheels and calipers. If `materials` is '', the
   * model keeps its own materials.
   */
  applyAccessory(accessory: Accessory, materials: string): Promise<LoadResult>
  /** Removes the accessory of a type and shows the original part again. */
  removeAccessory(type_id: number): void
  setTrack(step: number): void
  setCamber(step: number): void
  setHeight(offset: number, fixedMeshes?: string): void

  /** Also ends the color-mix. */
  applyLivery(livery: string): Promise<LoadResult>
  removeLivery(): void
  /** Cancels the loading of a livery. The applied one stays. */
  cancelLivery(): void

  /** Returns the name of the new decal, or false if its picture didn't load. */
  placeDecal(hit: CarHit, picture: string): Promise<string | false>
  moveDecal(name: string, to: 'up' | 'down' | 'left' | 'right'): void
  scaleDecal(name: string, by: 'more' | 'less'): void
  rotateDecal(name: string, by: 1 | -1): void
  removeDecal(name: string): void
  removeDecals(): void

  /**
   * Replaces the body by one whose parts have separate colors. `extraParts` are further meshes of the car to color.
   */
  enterColorMix(body: string, extraParts: readonly string[]): Promise<LoadResult>
  exitColorMix(): void

  /**
   * Returns the visible meshes below a point, nearest first: those of the car with its decals, or of the whole scene.
   */
  pick(point: CanvasPoint, among: 'car' | 'all'): CarHit[]
  has(mesh: string): boolean

  rotate(on: boolean): void
  /** Factor on the device's pixel ratio. */
  setAccuracy(factor: number): void
  lookAt(x: number, y: number, z: number): void
  pose(pose: CameraPose): void
  /** Shifts the center of the picture to the right, so that it is centered between the open panels. */
  setPictureShift(px: number): void
  /** Moves the whole scene. */
  offset(x: number, y: number, z: number): void
  /** Returns a data URL with 1600 x 900 pixels, or false if there is no picture. */
  snapshot(): Promise<string | false>
}

export interface MaterialEntry {
  color?: number | string
  emissive?: number | string
  /** Ids of pictures. The keys are names of texture properties with the suffix "_img_id". */
  userData?: Record<string, string | number>
  mapRepeatX?: number | string
  mapRepeatY?: number | string
  normalRepeatX?: number | string
  normalRepeatY?: number | string
  [property: string]: unknown
}

export interface NodeEntry {
  name?: string
  material?: MaterialEntry
  visible?: boolean | number | string
  children?: NodeEntry[]
}

/** The materials of a car, an accessory or a wrap: an entry for each node, and the addresses of the pictures by id. */
export interface MaterialJson {
  data: Record<string, NodeEntry>
  imgs?: Record<string, string>
}
