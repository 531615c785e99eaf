import { type ColourSystem, materialOf } from './parts'
import { MAT_PARTS, type MatOption, type MatPart, matColours, matSurface, PLAIN } from './mats'

/** What the mat designer offers for an area: its series, and in each what a mat is made of. */
export interface DesignerSeries {
  id: number
  title: string
  /** Materials, or for the bottom its textures. */
  surfaces: string[]
}

const hides = (id: number): DesignerSeries[] => [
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
  pk: hides(35),
  bb: hides(37),
  gb: hides(39),
}

/** The last area is announced only: nobody has a series for it yet. */
export const MAT_AREAS: (Pick<MatPart, 'id' | 'named' | 'title'> & { series: DesignerSeries[] })[] = [
  ...MAT_PARTS.map(({ id, named, title }) => ({ id, named, title, series: SERIES[named] ?? [] })),
  { id: 236, named: 'xb', title: '绣标', series: [] },
]

const BROWN = 32

/** Whoever designs an inlay wants one, so "none" is no pattern here. */
const realPatterns = ({ patterns }: MatPart) => {
  const own = patterns.filter(({ id }) => id !== PLAIN.pattern.id)
  return own.length ? own : patterns
}

interface Chosen {
  mat_series_id?: unknown
  pattern?: unknown
  material?: unknown
  texture?: unknown
}
type Offer =
  | { level: 'pattern' | 'material' | 'texture'; options: MatOption[] }
  | { level: 'color'; surface: string; systems: ColourSystem[] }

/** What is to be chosen next in a series, by what has been chosen already. */
export function nextChoice({ mat_series_id, pattern, material, texture }: Chosen): Offer | undefined {
  const area = MAT_AREAS.find(({ series }) => series.some(({ id }) => id === Number(mat_series_id)))
  const part = MAT_PARTS.find(({ named }) => named === area?.named)
  const chosenSeries = area?.series.find(({ id }) => id === Number(mat_series_id))
  if (!part || !chosenSeries) return undefined
  const offered = (options: MatOption[]) =>
    options.filter(({ named }) => chosenSeries.surfaces.includes(named))
  const byTexture = part.named === 'dc'
  const materials = byTexture ? part.materials : offered(part.materials)
  const textures = byTexture ? offered(part.textures) : part.textures
  if (!pattern) return { level: 'pattern', options: realPatterns(part) }
  if (!material) return { level: 'material', options: materials }
  if (!texture) return { level: 'texture', options: textures }
  const made = materials.find(({ id }) => id === Number(material))
  const grain = textures.find(({ id }) => id === Number(texture))
  const surface = made && grain && matSurface(part.named, made.named, grain.named)
  if (!surface || !materialOf(surface)) return undefined
  // What sells best stands first.
  const systems = [...matColours(surface)].sort((a, b) => Number(b.id === BROWN) - Number(a.id === BROWN))
  return { level: 'color', surface, systems }
}
