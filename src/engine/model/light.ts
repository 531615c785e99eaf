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

/** Pixels along the edge of the sharpest reflections, and of the softest. */
const SIDES = [128, 8] as const

/** In place of a picture of the light: brighter from above than from below, so that a car shows its shape. */
export function plainLight(): Texture {
  const fromBelow = [0.25, 0.4, 1.2, 2.4].flatMap((value) => [value, value, value, 1])
  const halves = new Uint16Array(fromBelow.map((value) => DataUtils.toHalfFloat(value)))
  const light = new DataTexture(halves, 1, 4, RGBAFormat, HalfFloatType)
  light.mapping = EquirectangularReflectionMapping
  light.minFilter = light.magFilter = LinearFilter
  light.needsUpdate = true
  return light
}

/** Room for what surfaces reflect, from mirrors to the roughest, each half as large as the one before. */
function room([sharp, soft]: readonly [number, number]): WebGLCubeRenderTarget {
  const target = new WebGLCubeRenderTarget(sharp, {
    type: HalfFloatType,
    minFilter: LinearMipmapLinearFilter,
    generateMipmaps: false,
    depthBuffer: false,
  })
  const mipmaps = []
  for (let side = sharp; side >= soft; side /= 2) mipmaps.push({ width: side, height: side })
  Object.assign(target.texture, { mipmaps, isPMREMTexture: true })
  return target
}

/** Spreads pictures of light over rough and smooth surfaces: a quarter of the work that the renderer would do by itself. */
export class Lighting {
  private readonly generator: PMREMGenerator
  /** What the car reflects. Its size doesn't change: programs are built for it. */
  private target = room(SIDES)

  constructor(renderer: WebGLRenderer) {
    this.generator = new PMREMGenerator(renderer)
  }

  get environment() {
    return this.target.texture
  }

  /** Has the graphics card learn it, on a few pixels. */
  warmUp() {
    // The three softest sizes are made in another way than the rest.
    const trial = room([8, 1])
    const light = plainLight()
    this.generator.fromEquirectangular(light, trial)
    light.dispose()
    trial.dispose()
  }

  spread(light: Texture) {
    this.generator.fromEquirectangular(light, this.target)
  }

  dispose() {
    this.generator.dispose()
    this.target.dispose()
  }
}
