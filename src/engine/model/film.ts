import { Color, type MeshPhysicalMaterial } from 'three'
import type { FilmEffect } from './types'

const filmEffects = new WeakMap<MeshPhysicalMaterial, FilmEffect>()

export const filmEffectOf = (material: MeshPhysicalMaterial) => filmEffects.get(material)

const number = (value: unknown) => Number(value) || 0

const DECLARATIONS = /* glsl */ `
uniform vec3 rimColor;
uniform float rimPower, rimDistance, rimBias, rimOpacity, rampLength;

/* 1 where the surface faces the viewer, 0 at the outline. */
float filmWeight(vec3 normal, vec3 view) {
  float edge = pow(max(1e-5, 1.0 - max(0.0, dot(normalize(normal), normalize(view)))), rimPower);
  if (abs(rimBias) < 1e-5) return edge <= rimDistance ? 1.0 : 0.0;
  float s = clamp((rimDistance + rimBias - edge) / (2.0 * rimBias), 0.0, 1.0);
  return s * s * (3.0 - 2.0 * s);
}

vec3 rainbow(vec3 shaded, float at) {
  vec3 stops[9] = vec3[9](shaded, vec3(1, 0, 0), vec3(1, 0.5, 0), vec3(1, 1, 0), vec3(0, 1, 0), vec3(0, 0, 1),
    vec3(0, 0, 0.5), vec3(0.5, 0, 0.5), vec3(1));
  float step = rampLength / 9.0;
  for (int i = 0; i < 8; i++)
    if (at < float(i + 1) * step) return mix(stops[i], stops[i + 1], (at - float(i) * step) / step);
  return stops[8];
}
`

const OUTPUT_CODE = {
  rim: 'gl_FragColor.rgb += rimColor * filmWeight(normal, vViewPosition) * rimOpacity;',
  laser:
    'gl_FragColor.rgb = mix(gl_FragColor.rgb, rainbow(gl_FragColor.rgb, filmWeight(normal, vViewPosition)), rimOpacity);',
}

/**
 * Adds the effect of a film to a material: extra code at the end of its fragment shader, where colors are in sRGB
 * already. Clones of the material don't have the effect.
 */
export function applyFilmEffect(material: MeshPhysicalMaterial, film: FilmEffect) {
  const kind = Number(film.is_laser) ? 'laser' : 'rim'
  // The shader adds this color to an sRGB color, so don't convert it to linear.
  const { r, g, b } = new Color().setStyle(film.color2 || '#000000', '')
  const uniforms = {
    rimColor: { value: [r, g, b] },
    rimPower: { value: number(film.num) },
    rimDistance: { value: number(film.rim_distance) },
    rimBias: { value: number(film.rim_bias) },
    rimOpacity: { value: number(film.rim_opacity) },
    rampLength: { value: number(film.original) },
  }
  filmEffects.set(material, film)
  material.customProgramCacheKey = () => `film ${kind}`
  material.onBeforeCompile = (shader) => {
    Object.assign(shader.uniforms, uniforms)
    shader.fragmentShader = shader.fragmentShader
      .replace('void main() {', `${DECLARATIONS}\nvoid main() {`)
      .replace('#include <dithering_fragment>', OUTPUT_CODE[kind])
  }
}
