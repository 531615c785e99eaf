/*
 * Supplies tiles that the usual home menu leaves out: each is marked `isRare`, so `menu` returns
 * one only when its name is among those passed in. They have links of their own and no parent, so
 * they stand at the top level instead of inside another tile. The key is both the name to ask for
 * and part of the icon path: `vanStrip` leads to `appimg/menu_vanStrip.svg`.
 */
import { defineTiles } from '../tile'

/**
 * Takes the scene and view as one string: '1110101_rear' becomes
 * `uploads/images/cover/scene/1110101_rear_800x500.jpg`, a path below the CDN's base URL.
 */
const photo = (scene: string) => `uploads/images/cover/scene/${scene}_800x500.jpg`

/** Further ways to a car, each opened by a menu of its own. */
export default defineTiles({
  seriesStrip: { isRare: true, place: 60, title: '外观精选', line: '热门系列', link: '/pages/v2/accordion' },
  paintStrip: { isRare: true, place: 61, title: '彩绘精选', line: '整车彩绘', link: '/pages/v2/paint_car' },
  combinedStrip: {
    isRare: true,
    place: 62,
    title: '内外一体车型',
    line: '从车身到座舱',
    photo: photo('1110101_rear'),
    link: '/pages/v2/inOutRefit',
  },
  combinedSeries: {
    isRare: true,
    place: 63,
    title: '内外系列',
    line: '按系列选车',
    photo: photo('1010101_cockpit'),
    link: '/pages/v2/inOutRefit2',
  },
  brandStrip: { isRare: true, place: 64, title: '品牌专区', line: '鹤川', link: '/pages/v2/accordion_tank' },
  interiorStrip: {
    isRare: true,
    place: 65,
    title: '内饰精选',
    line: '360° 全景',
    photo: photo('1010103_seat'),
    link: '/pages/v2/accordionVR',
  },
  vanStrip: {
    isRare: true,
    place: 66,
    title: '商务车',
    line: '车型与方案库',
    photo: photo('1110101_rear'),
    link: '/pages/v2/swcBrand',
  },
  showStrip: {
    isRare: true,
    place: 67,
    title: '展厅车型',
    line: '直达座舱',
    photo: photo('1010102_seat'),
    link: '/pages/v2/swcBrandShow',
  },
  makerStrip: {
    isRare: true,
    place: 68,
    title: '北屿展厅',
    line: '一个品牌',
    link: '/pages/v2/swcBrandBenz',
  },
  highVans: { isRare: true, place: 69, title: '高顶商务车', line: '云栈', link: '/pages/v2/swcShuoling' },
  busyStrip: { isRare: true, place: 70, title: '微改车型', line: '在线车型', link: '/pages/sg/deep' },
})
