import {
  DataTexture,
  DataUtils,
  EquirectangularReflectionMapping,
  HalfFloatType,
  LinearFilter,
  LinearMipmapLinearFilter,
  PMREMGenerator,
  RGBAFormat,
  WebGLCubeRenderTarget,
  type Texture,
  type WebGLRenderer,
} from 'three'

/** Size of the cube faces in pixels: for the sharpest reflections, and for the roughest. */
const EDGE_PIXELS = [128, 8] as const

/**
 * Creates the environment map for a scene without one. It is brighter at the top, so that the shape of the car is
 * visible.
 */
export function defaultEnvironmentMap(): Texture {
  const bottomToTop = [0.25, 0.4, 1.2, 2.4].flatMap((value) => [value, value, value, 1])
  const pixels = new Uint16Array(bottomToTop.map((value) => DataUtils.toHalfFloat(value)))
  const environmentMap = new DataTexture(pixels, 1, 4, RGBAFormat, HalfFloatType)
  environmentMap.mapping = EquirectangularReflectionMapping
  environmentMap.minFilter = environmentMap.magFilter = LinearFilter
  environmentMap.needsUpdate = true
  return environmentMap
}

/** Creates a cube texture with one mipmap for each roughness. Each is half as large as the previous one. */
function createReflectionTarget([largest, smallest]: readonly [number, number]): WebGLCubeRenderTarget {
  const target = new WebGLCubeRenderTarget(largest, {
    type: HalfFloatType,
    minFilter: LinearMipmapLinearFilter,
    generateMipmaps: false,
    depthBuffer: false,
  })
  const mipmaps = []
  for (let side = largest; side >= smallest; side /= 2) mipmaps.push({ width: side, height: side })
  Object.assign(target.texture, { mipmaps, isPMREMTexture: true })
  return target
}

/**
 * Converts environment maps to reflections for every roughness. three.js would do so by itself, but with four times the
 * work.
 */
export class Reflections {
  private readonly generator: PMREMGenerator
  /** The reflections. Their size never changes, because three.js compiles shaders for this size. */
  private target = createReflectionTarget(EDGE_PIXELS)

  constructor(renderer: WebGLRenderer) {
    this.generator = new PMREMGenerator(renderer)
  }

  get environment() {
    return this.target.texture
  }

  /** Compiles the shaders for the conversion by converting a tiny environment map. */
  warmUp() {
    // The three smallest mipmaps use another shader than the rest, so create some of both.
    const target = createReflectionTarget([8, 1])
    const environmentMap = defaultEnvironmentMap()
    this.generator.fromEquirectangular(environmentMap, target)
    environmentMap.dispose()
    target.dispose()
  }

  update(environmentMap: Texture) {
    this.generator.fromEquirectangular(environmentMap, this.target)
  }

  dispose() {
    this.generator.dispose()
    this.target.dispose()
  }
}
