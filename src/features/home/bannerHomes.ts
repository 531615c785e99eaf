import { joinTitles } from '@/base/joinTitles'
import type { CatalogueProduct } from '@/features/catalogue/types'
import type { LaunchKind } from '@/net/launches'

/** Home page of a firm edition that shows its cars as full-screen pictures. A tap on a picture opens its car. */
export interface BannerHome {
  /** "cars": one picture per car. "firstCar": all pictures of the first car, which change automatically. */
  pictures: 'cars' | 'firstCar'
  nameOf: (car: CatalogueProduct) => string
  opens: LaunchKind
  store: string
}

const fullName = ({ brand_title, title }: CatalogueProduct) => joinTitles(brand_title, title)

export const bannerHomes = {
  shlg: { pictures: 'cars', nameOf: ({ title }) => title, opens: 'combinedShlg', store: '/pages/shlg/user' },
  lsui: { pictures: 'cars', nameOf: fullName, opens: 'combinedChyu', store: '/pages/chyu/user' },
  chyu: { pictures: 'firstCar', nameOf: fullName, opens: 'combinedChyu', store: '/pages/chyu/user' },
} as const satisfies Record<string, BannerHome>

export type BannerHomeName = keyof typeof bannerHomes

/** Returns the pictures of a car. A car without pictures gets one empty path, so that it is still shown. */
export function picturesOf({ carousels_path }: CatalogueProduct): string[] {
  const paths = [carousels_path ?? []].flat()
  return paths.length ? paths : ['']
}
