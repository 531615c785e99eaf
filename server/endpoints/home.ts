/*
 * Provides the content of the home page: tiles, banner and albums. It also exports the function
 * for scheme photo paths, which other endpoint files use for their covers.
 */
import type { AlbumRecord, AppBanner } from '../../src/features/home/types'
import { defineEndpoints } from '../endpoint'
import { menu } from '../tiles'

/** Path of a photo of a color scheme. */
export const schemePhoto = (scheme: number, angle: string, size: string) =>
  `uploads/images/cover/scene/${scheme}_${angle}_${size}.jpg`

/** Banner of the home page: one car in three color schemes. */
export const banner = [1010101, 1010102, 1010103].map<AppBanner>((scheme) => ({
  image_url: schemePhoto(scheme, 'cockpit', '1600x1000'),
}))

/**
 * This list and the banner are built while the module loads, so `schemePhoto` must stay declared
 * above them: a `const` cannot be used before its line has run.
 */
export const albums: AlbumRecord[] = [
  { id: 1, title: '2026 内饰材质与色彩', cover_url: schemePhoto(1010103, 'seat', '800x500') },
  { id: 2, title: '商务座舱改装案例', cover_url: schemePhoto(1110101, 'rear', '800x500') },
]

export default defineEndpoints<'getAppTpl2' | 'getAlbumList'>({
  getAppTpl2(request) {
    // `home` is undefined for accounts without tiles of their own, and `menu` gets it as it is.
    const { home } = request.requireAccount()
    return {
      column: [
        { category: 1, type_id: 2 },
        { category: 1, type_id: 13 },
      ],
      template: { menu: menu(home) },
      banner,
    }
  },

  getAlbumList(request) {
    request.requireAccount()
    return { data: albums }
  },
})
