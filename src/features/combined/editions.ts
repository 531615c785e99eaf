import { type ExteriorEdition, editions as exteriors } from '@/features/exterior/editions'
import { type InteriorEdition, editions as interiors } from '@/features/interior/editions'

/** The pages that dress a car outside and inside: the two editors, each with a row of its own. */
export interface CombinedEdition {
  exterior: ExteriorEdition
  interior: InteriorEdition
}

/** From a low corner, so that the whole car fills a wide picture. */
const pose = {
  fov: 24.67817455665239,
  position: { x: 185.9305405445859, y: 71.88916210985461, z: 393.8449761194198 },
}

const { ownPrices } = interiors
const interior: InteriorEdition = {
  ...ownPrices,
  menus: { ...ownPrices.menus, myPlans: 'never' },
  start: { ...ownPrices.start, tips: 'none' },
  share: { kinds: ['poster', 'list'], price: 'total' },
  tools: { service: true, rotate: false, tutorials: false },
}

const main: CombinedEdition = {
  exterior: {
    ...exteriors.main,
    engine: 'combined',
    brands: { choice: 'severalOrWrap', opensFirst: 'never' },
    livery: { inSeries: true, chosen: 'worn', isGuarded: true },
    scenes: { limits: 'all', recorded: false },
    menus: { suspension: 'always', liveryByAccount: true, interior: true },
    colors: { column: 'wide', picker: 'always', search: true },
    colorMix: { entry: 'DIY改色', title: 'DIY定制' },
    prices: 'none',
    tools: { rotate: true, share: true, list: true, photos: true, service: 'byAccount' },
    record: { indexes: 'all', priceList: true, logo: true, pose },
  },
  interior,
}

/** One row for each page. */
export const editions = { main } as const satisfies Record<string, CombinedEdition>
