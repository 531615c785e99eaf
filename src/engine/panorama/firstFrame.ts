import { BACKGROUND_SLOTS, type Face } from './faces'
import { lowResFaces } from './lowResFaces'

/** The first camera pose of a panorama: position, target and field of view in degrees. */
export const FRONT = { from: { x: 0, y: 128, z: 256 }, target: { x: 1, y: -1, z: 0 }, fov: 90 }
/** The faces that are visible from this pose, on screens of any width. */
export const FRONT_FACES: readonly Face[] = [0, 1, 3, 5]

const { from, target, fov } = FRONT

/** Draws one triangle that covers the screen, and passes the viewing direction of each point on. */
const vertexShader = `#version 300 es
  uniform float aspect;
  uniform float middle;
  out vec3 vDirection;
  void main() {
    vec2 place = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4.0 - 1.0;
    vec2 beside = (place - vec2(middle, 0)) * vec2(aspect, 1) * tan(radians(${fov / 2}.0));
    vec3 ahead = normalize(vec3(${target.x - from.x}, ${target.y - from.y}, ${target.z - from.z}));
    vec3 right = normalize(cross(ahead, vec3(0, 1, 0)));
    // Mirror the direction, because cube textures are defined as seen from outside.
    vDirection = (ahead + beside.x * right + beside.y * cross(right, ahead)) * vec3(-1, 1, 1);
    gl_Position = vec4(place, 0, 1);
  }`
const fragmentShader = `#version 300 es
  precision highp float;
  precision highp samplerCube;
  #define varying in
  #define textureCube texture
  #define gl_FragColor color
  out vec4 color;
  ${lowResFaces}`

/**
 * Draws the low-resolution faces exactly as the panorama will show them first, but in plain WebGL, because three.js and its
 * shaders take longer to load. `dispose()` leaves only the picture in the context.
 */
export class FirstFrame {
  private readonly program: WebGLProgram
  private readonly texture: WebGLTexture
  private sidePx = 0

  constructor(private readonly gl: WebGL2RenderingContext) {
    this.program = gl.createProgram()
    this.texture = gl.createTexture()
    this.compile(gl.VERTEX_SHADER, vertexShader)
    this.compile(gl.FRAGMENT_SHADER, fragmentShader)
    gl.linkProgram(this.program)
  }

  private compile(kind: number, source: string) {
    const { gl, program } = this
    const shader = gl.createShader(kind)!
    gl.shaderSource(shader, source)
    gl.compileShader(shader)
    gl.attachShader(program, shader)
    gl.deleteShader(shader)
  }

  put(face: Face, picture: ImageBitmap) {
    const { gl } = this
    gl.bindTexture(gl.TEXTURE_CUBE_MAP, this.texture)
    if (!this.sidePx) {
      this.sidePx = picture.width
      gl.texStorage2D(gl.TEXTURE_CUBE_MAP, 1, gl.RGBA8, this.sidePx, this.sidePx)
      gl.texParameteri(gl.TEXTURE_CUBE_MAP, gl.TEXTURE_MIN_FILTER, gl.LINEAR)
      gl.pixelStorei(gl.UNPACK_COLORSPACE_CONVERSION_WEBGL, gl.NONE)
    }
    const slot = gl.TEXTURE_CUBE_MAP_POSITIVE_X + BACKGROUND_SLOTS.indexOf(face)
    gl.texSubImage2D(slot, 0, 0, 0, gl.RGBA, gl.UNSIGNED_BYTE, picture)
  }

  /** `middle` is the distance between the centers of picture and canvas, positive to the right, as a fraction of the canvas's width. */
  draw(middle: number) {
    const { gl, program } = this
    gl.useProgram(program)
    gl.uniform1f(gl.getUniformLocation(program, 'side'), this.sidePx)
    gl.uniform1f(gl.getUniformLocation(program, 'aspect'), gl.drawingBufferWidth / gl.drawingBufferHeight)
    gl.uniform1f(gl.getUniformLocation(program, 'middle'), 2 * middle)
    gl.drawArrays(gl.TRIANGLES, 0, 3)
    gl.useProgram(null)
  }

  dispose() {
    this.gl.deleteProgram(this.program)
    this.gl.deleteTexture(this.texture)
  }
}
