import { type ColorSystem, materialOf } from './parts'
import { MAT_PARTS, type MatOption, type MatPart, matColors, matSurface, PLAIN } from './mats'

/** A series of materials that the mat designer offers for one part of a mat. */
export interface DesignerSeries {
  id: number
  title: string
  /** Names of materials. For the bottom layer: names of textures. */
  surfaces: string[]
}

const leatherSeries = (id: number): DesignerSeries[] => [
  { id, title: '沐岚真皮', surfaces: ['mlnappa'] },
  { id: id + 1, title: '轻养超纤', surfaces: ['chaoxian'] },
]
const SERIES: Record<string, DesignerSeries[]> = {
  dc: [
    { id: 31, title: '经典绗缝', surfaces: ['lingwen', 'lizhiwen'] },
    { id: 32, title: '运动碳纤', surfaces: ['tanxian'] },
  ],
  mc: [
    { id: 33, title: '四季地毯', surfaces: ['siquan', 'rongmian'] },
    { id: 34, title: '耐磨橡胶', surfaces: ['yuanchewen'] },
  ],
  pk: leatherSeries(35),
  bb: leatherSeries(37),
  gb: leatherSeries(39),
}

/** Parts that can be designed. The last one has no series yet. */
export const MAT_AREAS: (Pick<MatPart, 'id' | 'named' | 'title'> & { series: DesignerSeries[] })[] = [
  ...MAT_PARTS.map(({ id, named, title }) => ({ id, named, title, series: SERIES[named] ?? [] })),
  { id: 236, named: 'xb', title: '绣标', series: [] },
]

/** Id of the brown color system. */
const BROWN = 32

/** Patterns without the option "none", unless it is the only one. */
const realPatterns = ({ patterns }: MatPart) => {
  const withoutPlain = patterns.filter(({ id }) => id !== PLAIN.pattern.id)
  return withoutPlain.length ? withoutPlain : patterns
}

interface Chosen {
  mat_series_id?: unknown
  pattern?: unknown
  material?: unknown
  texture?: unknown
}
type NextChoice =
  | { level: 'pattern' | 'material' | 'texture'; options: MatOption[] }
  | { level: 'color'; surface: string; systems: ColorSystem[] }

/** Returns the options of the next choice in a series: pattern, material, texture, then color. Returns undefined for unknown ids. */
export function nextChoice({ mat_series_id, pattern, material, texture }: Chosen): NextChoice | undefined {
  const area = MAT_AREAS.find(({ series }) => series.some(({ id }) => id === Number(mat_series_id)))
  const part = MAT_PARTS.find(({ named }) => named === area?.named)
  const chosenSeries = area?.series.find(({ id }) => id === Number(mat_series_id))
  if (!part || !chosenSeries) return undefined
  const inSeries = (options: MatOption[]) =>
    options.filter(({ named }) => chosenSeries.surfaces.includes(named))
  const byTexture = part.named === 'dc'
  const materials = byTexture ? part.materials : inSeries(part.materials)
  const textures = byTexture ? inSeries(part.textures) : part.textures
  if (!pattern) return { level: 'pattern', options: realPatterns(part) }
  if (!material) return { level: 'material', options: materials }
  if (!texture) return { level: 'texture', options: textures }
  const chosenMaterial = materials.find(({ id }) => id === Number(material))
  const chosenTexture = textures.find(({ id }) => id === Number(texture))
  const surface =
    chosenMaterial && chosenTexture && matSurface(part.named, chosenMaterial.named, chosenTexture.named)
  if (!surface || !materialOf(surface)) return undefined
  // Brown comes first, because it sells best.
  const systems = [...matColors(surface)].sort((a, b) => Number(b.id === BROWN) - Number(a.id === BROWN))
  return { level: 'color', surface, systems }
}
