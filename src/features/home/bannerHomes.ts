import type { CatalogueProduct } from '@/features/catalogue/types'
import type { LaunchKind } from '@/net/launches'

/** The home of a firm that shows its cars as full-screen pictures, each of which opens its car. */
export interface BannerHome {
  /** A picture for each car, or all pictures of the first car, which turn by themselves. */
  pictures: 'cars' | 'firstCar'
  nameOf: (car: CatalogueProduct) => string
  opens: LaunchKind
  store: string
  /** The way to the store centre stands there without cars, too. */
  storeAlways?: true
}

const fullName = ({ brand_title, title }: CatalogueProduct) => `${brand_title} ${title}`

export const bannerHomes = {
  shlg: { pictures: 'cars', nameOf: ({ title }) => title, opens: 'combinedShlg', store: '/pages/shlg/user' },
  lsui: { pictures: 'cars', nameOf: fullName, opens: 'combinedChyu', store: '/pages/chyu/user' },
  chyu: {
    pictures: 'firstCar',
    nameOf: fullName,
    opens: 'combinedChyu',
    store: '/pages/chyu/user',
    storeAlways: true,
  },
} as const satisfies Record<string, BannerHome>

export type BannerHomeName = keyof typeof bannerHomes

/** The server names one picture or a list of them. A car without any stands there all the same. */
export function picturesOf({ carousels_path }: CatalogueProduct): string[] {
  const paths = [carousels_path ?? []].flat()
  return paths.length ? paths : ['']
}
