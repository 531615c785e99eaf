import type { AlbumRecord, AppBanner, AppMenuItem } from '../../src/features/home/types'
import { DEMO_PHONE } from '../accounts'
import { defineEndpoints } from '../endpoint'

const tile = (name: string, title: string, link: string, child?: AppMenuItem[]): AppMenuItem => ({
  title,
  image_path: `appimg/menu_${name}.svg`,
  link,
  child,
})

export const menu = [
  tile('vr', '内饰 VR 定制', '/pages/v2/vrInterior'),
  tile('foot', '脚垫定制', '/pages/v2/footSort'),
  tile('interior', '座舱精品', '', [
    tile('seat', '座套定制', '/pages/v2/seatDetail'),
    tile('wheel', '方向盘套', '/pages/v2/steeringWheel'),
    tile('package', '整装方案', '/pages/v2/optimization'),
  ]),
  tile('exterior', '外观改色', '/pages/v2/appearance'),
  tile('combined', '内外一体', '/pages/v2/appearance_inToOut'),
]

/** A colour scheme, photographed. */
export const scene = (scheme: number, angle: string, size: string) =>
  `uploads/images/cover/scene/${scheme}_${angle}_${size}.jpg`

/** One car in three colour schemes: what the app is about, before a word is read. */
const banner = [1010101, 1010102, 1010103].map<AppBanner>((scheme) => ({
  image_url: scene(scheme, 'cockpit', '1600x1000'),
}))

export const albums: AlbumRecord[] = [
  { id: 1, title: '2026 内饰材质与色彩', cover_url: scene(1010103, 'seat', '800x500') },
  { id: 2, title: '商务座舱改装案例', cover_url: scene(1110101, 'rear', '800x500') },
]

export default defineEndpoints<'getAppTpl2' | 'getAlbumList'>({
  getAppTpl2(request) {
    const { info } = request.needAccount()
    return {
      column: [
        { category: 1, type_id: 2 },
        { category: 1, type_id: 13 },
      ],
      // Every tile of the demonstration leads to the same showcase.
      template: { menu: info.phone === DEMO_PHONE ? menu.slice(0, 1) : menu },
      banner,
    }
  },

  getAlbumList(request) {
    request.needAccount()
    return { data: albums }
  },
})
