/**
 * A layer of the panorama page for mats. The address of that page contains the whole look as a list of layers, the
 * lowest first. The editors write the address, and the page reads it.
 */
export interface VrLayer {
  /**
   * "ditu": interior without mats. "plan", "planSeat": a scheme's mat and its top. "dituSeat": seats. Otherwise a part.
   */
  key: string
  /** Address of the folder with the six faces, ending with "/". */
  value: string
  /** Title of the plan. Only in the first layer. */
  planName?: string
}

export interface VrLaunch {
  layers: VrLayer[]
  /** There is a top layer that staff can hide. */
  hasTop: boolean
}

export const vrAddress = ({ layers, hasTop }: VrLaunch) =>
  `/static/footVr?is_mc=${Number(hasTop)}&imgs=${encodeURIComponent(JSON.stringify(layers))}`

/** Reads the look from the page's address. Returns no layers if the list can't be parsed. */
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

/** Keys of the layers that are hidden together to show the mat below. */
export function topLayers(layers: VrLayer[]): string[] {
  const keys = layers.map(({ key }) => key)
  const tops = keys.includes('planSeat') ? ['planSeat'] : keys.includes('mc') ? ['mc', 'pk', 'bb'] : ['plan']
  return [...tops, 'buckle'].filter((key) => keys.includes(key))
}
