import {
  AlwaysDepth,
  BufferAttribute,
  BufferGeometry,
  DataArrayTexture,
  Frustum,
  GLSL3,
  Group,
  LinearFilter,
  Matrix4,
  Mesh,
  ShaderMaterial,
  Sphere,
  Texture,
  Vector3,
  type Camera,
  type WebGLRenderer,
} from 'three'
import { loadPicture } from '../core/pictures'
import { release } from '../core/release'
import { FACE_UNITS, faceDirection, FACES, TILES_PER_SIDE, tileName } from './faces'

interface Tile {
  name: string
  center: Vector3
  corners: Vector3[]
  isLoaded: boolean
  /** The running download, if there is one. */
  loading: Promise<void> | null
}

const RADIUS = FACE_UNITS / 2
const point = (...[face, a, b]: Parameters<typeof faceDirection>) =>
  new Vector3(...faceDirection(face, a, b)).multiplyScalar(RADIUS)

function allTiles(): Tile[] {
  const half = 1 / TILES_PER_SIDE
  return FACES.flatMap((face) =>
    Array.from({ length: TILES_PER_SIDE ** 2 }, (_, i): Tile => {
      const row = Math.floor(i / TILES_PER_SIDE)
      const column = i % TILES_PER_SIDE
      const a = (2 * column + 1) * half - 1
      const b = (2 * row + 1) * half - 1
      return {
        name: tileName(face, row, column),
        center: point(face, a, b),
        corners: [
          point(face, a - half, b - half),
          point(face, a + half, b - half),
          point(face, a - half, b + half),
          point(face, a + half, b + half),
        ],
        isLoaded: false,
        loading: null,
      }
    }),
  )
}

/**
 * The high-resolution tiles of a panorama, drawn over the low-resolution background. Many tiles share a few large textures,
 * which later views reuse. This keeps the number of draw calls and the use of GPU memory low.
 */
export class Tiles extends Group {
  private readonly tiles = allTiles()
  private sheets: Sheet[] = []
  private loads = new AbortController()

  constructor(
    private readonly renderer: WebGLRenderer,
    private readonly noCache: boolean,
    /** Called when a tile has loaded. */
    private readonly changed: () => void,
  ) {
    super()
    this.name = 'o_psv'
  }

  /**
   * Loads the tiles whose center is visible ("centers") or that are partly visible ("edges"). Resolves when each has loaded
   * or failed.
   */
  async loadVisibleTiles(prefix: string, camera: Camera, reach: 'centers' | 'edges'): Promise<void> {
    const { signal } = this.loads
    // The cube is always centered on the camera, so only the camera's rotation matters.
    const toScreen = new Matrix4()
      .extractRotation(camera.matrixWorldInverse)
      .premultiply(camera.projectionMatrix)
    const { planes } = new Frustum().setFromProjectionMatrix(toScreen)
    const isInView = ({ center, corners }: Tile) =>
      planes.every((plane) =>
        (reach === 'edges' ? corners : [center]).some((point) => plane.distanceToPoint(point) >= 0),
      )
    const onScreen = new Vector3()
    const wanted = this.tiles
      .filter((tile) => !tile.isLoaded && isInView(tile))
      .map((tile) => {
        const { x, y } = onScreen.copy(tile.center).applyMatrix4(toScreen)
        return { tile, offCenter: x * x + y * y }
      })
      // Load the center of the screen first.
      .sort((a, b) => a.offCenter - b.offCenter)
    for (const { tile } of wanted) tile.loading ??= this.load(tile, prefix, signal)
    // `restartDownloads` may replace these promises meanwhile.
    while (wanted.some(({ tile }) => tile.loading)) await Promise.all(wanted.map(({ tile }) => tile.loading))
  }

  /** Ends the fade-in of loaded tiles at once. */
  finishFading() {
    for (const sheet of this.sheets) sheet.finishFading()
  }

  /** Cancels running downloads. Loaded tiles stay. */
  cancel() {
    this.loads.abort()
    this.loads = new AbortController()
    for (const tile of this.tiles) tile.loading = null
  }

  restartDownloads(prefix: string) {
    const running = this.tiles.filter(({ loading }) => loading)
    this.cancel()
    for (const tile of running) tile.loading = this.load(tile, prefix, this.loads.signal)
  }

  /** Removes all tiles, so that only the low-resolution background is visible. */
  clearTiles() {
    this.cancel()
    for (const tile of this.tiles) tile.isLoaded = false
    for (const sheet of this.sheets) sheet.empty()
  }

  /** Names of the tiles in a state, for tests and benchmarks. */
  names(state: 'isLoaded' | 'loading') {
    return this.tiles.filter((tile) => tile[state]).map((tile) => tile.name)
  }

  private async load(tile: Tile, prefix: string, signal: AbortSignal) {
    try {
      // Some 80 tiles may wait for a connection. Whatever staff ask for meanwhile is requested before them.
      const options = { signal, noCache: this.noCache, priority: 'low' } as const
      const picture = await loadPicture(prefix + tile.name, options)
      if (!signal.aborted) {
        this.sheetFor(picture).put(this.renderer, tile.corners, picture)
        tile.isLoaded = true
        this.changed()
      }
      picture.close()
    } catch {
      // The low-resolution background stays visible here. The next drag requests the tile again.
    }
    if (!signal.aborted) tile.loading = null
  }

  private sheetFor(picture: ImageBitmap): Sheet {
    const side = picture.width
    const free = this.sheets.find((sheet) => sheet.sidePx === side && !sheet.full)
    if (free) return free
    // Dispose empty sheets that were made for tiles of another size.
    for (const sheet of this.sheets) if (sheet.sidePx !== side && !sheet.visible) release(sheet)
    this.sheets = this.sheets.filter((sheet) => sheet.parent)
    const sheet = new Sheet(side, this.changed)
    this.sheets.push(sheet)
    this.add(sheet)
    return sheet
  }
}

const TILES_PER_SHEET = 64
const FADE_MS = 200

/** Up to 64 tiles in one texture, drawn with one draw call. */
class Sheet extends Mesh<BufferGeometry, ShaderMaterial> {
  private used = 0
  private readonly texture: DataArrayTexture
  private lastPutMs = 0

  constructor(
    readonly sidePx: number,
    private readonly changed: () => void,
  ) {
    const texture = new DataArrayTexture(null, sidePx, sidePx, TILES_PER_SHEET)
    texture.minFilter = texture.magFilter = LinearFilter
    // Allocate the texture on the GPU only, without a copy in main memory.
    texture.source.dataReady = false
    texture.needsUpdate = true
    super(sheetGeometry(), sheetMaterial(texture))
    this.texture = texture
    this.frustumCulled = false
    this.geometry.boundingSphere = new Sphere(new Vector3(), FACE_UNITS)
    this.empty()
  }

  get full() {
    return this.used === TILES_PER_SHEET
  }

  empty() {
    this.used = 0
    this.geometry.setDrawRange(0, 0)
    this.visible = false
  }

  /** Lets new tiles fade in. Without that the picture would flicker, because they arrive one by one. */
  override onBeforeRender = () => {
    const nowMs = performance.now()
    const isFading = nowMs < this.lastPutMs + FADE_MS
    this.material.uniforms.nowMs!.value = nowMs
    this.material.uniformsNeedUpdate = true
    if (isFading) this.changed()
    else this.material.transparent = false
  }

  finishFading() {
    const since = this.geometry.getAttribute('sinceMs') as BufferAttribute
    since.array.fill(-FADE_MS)
    since.needsUpdate = true
    this.lastPutMs = 0
  }

  put(renderer: WebGLRenderer, corners: Vector3[], picture: ImageBitmap) {
    const slot = this.used++
    const source = new Texture(picture)
    renderer.copyTextureToTexture(source, this.texture, null, new Vector3(0, 0, slot))
    const positions = this.geometry.getAttribute('position') as BufferAttribute
    corners.forEach(({ x, y, z }, i) => positions.setXYZ(slot * 4 + i, x, y, z))
    positions.needsUpdate = true
    const since = this.geometry.getAttribute('sinceMs') as BufferAttribute
    this.lastPutMs = performance.now()
    // Set this before the frame is rendered: opaque objects hide what is below them, which has to stay visible during the fade-in.
    this.material.transparent = true
    since.array.fill(this.lastPutMs, slot * 4, slot * 4 + 4)
    since.needsUpdate = true
    this.geometry.setDrawRange(0, this.used * 6)
    this.visible = true
  }
}

function sheetGeometry() {
  const corners = [0, 0, 1, 0, 0, 1, 1, 1]
  const uvs: number[] = []
  const index: number[] = []
  for (let slot = 0; slot < TILES_PER_SHEET; slot++) {
    for (let i = 0; i < 4; i++) uvs.push(corners[2 * i]!, corners[2 * i + 1]!, slot)
    index.push(...[0, 2, 1, 1, 2, 3].map((i) => slot * 4 + i))
  }
  return new BufferGeometry()
    .setAttribute('position', new BufferAttribute(new Float32Array(TILES_PER_SHEET * 12), 3))
    .setAttribute('sinceMs', new BufferAttribute(new Float32Array(TILES_PER_SHEET * 4), 1))
    .setAttribute('place', new BufferAttribute(new Float32Array(uvs), 3))
    .setIndex(index)
}

const sheetMaterial = (texture: DataArrayTexture) =>
  new ShaderMaterial({
    glslVersion: GLSL3,
    // The background is rendered afterwards, and only where there is no tile.
    depthFunc: AlwaysDepth,
    uniforms: { tiles: { value: texture }, nowMs: { value: 0 } },
    vertexShader: `
      uniform float nowMs;
      in vec3 place;
      in float sinceMs;
      out vec3 vPlace;
      out float vShown;
      void main() {
        vPlace = place;
        vShown = clamp((nowMs - sinceMs) / ${FADE_MS}.0, 0.0, 1.0);
        gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
      }`,
    fragmentShader: `
      uniform sampler2DArray tiles;
      in vec3 vPlace;
      in float vShown;
      out vec4 color;
      void main() {
        color = vec4(texture(tiles, vPlace).rgb, vShown);
      }`,
  })
