/**
 * The address of the page that shows mats in the car's panorama holds the whole look, as a list of cube folders; the
 * lowest lies first. Editors write it, the page reads it.
 */
export interface VrLayer {
  /** "ditu" the bare interior, "plan" and "planSeat" a scheme's mat and its top, "dituSeat" the seats, else a part. */
  key: string
  /** Address of the folder with the six faces, ending with "/". */
  value: string
  /** On the first one: the plan's title. */
  planName?: string
}

export interface VrLaunch {
  layers: VrLayer[]
  /** Something lies on top that can be lifted off. */
  hasTop: boolean
}

export const vrAddress = ({ layers, hasTop }: VrLaunch) =>
  `/static/footVr?is_mc=${Number(hasTop)}&imgs=${encodeURIComponent(JSON.stringify(layers))}`

/** An address without a readable list shows nothing. */
export function readVrLaunch(address: string): VrLaunch {
  const hasTop = /is_mc=(.*?)&imgs=/.exec(address)?.[1] === '1'
  const text = address.split('imgs=').slice(1).at(-1) ?? ''
  try {
    const layers: unknown = JSON.parse(decodeURIComponent(text))
    return { hasTop, layers: Array.isArray(layers) ? (layers as VrLayer[]) : [] }
  } catch {
    return { hasTop, layers: [] }
  }
}

/** What is lifted off together, to show the mat below. */
export function topLayers(layers: VrLayer[]): string[] {
  const keys = layers.map(({ key }) => key)
  const tops = keys.includes('planSeat') ? ['planSeat'] : keys.includes('mc') ? ['mc', 'pk', 'bb'] : ['plan']
  return [...tops, 'buckle'].filter((key) => keys.includes(key))
}
