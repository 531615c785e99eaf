/*
 * Adds two usual top-level tiles: without `parent` or `isRare`, they appear whenever `menu` is
 * called without names.
 */
import { defineTiles } from '../tile'

export default defineTiles({
  exterior: {
    position: 40,
    title: '外观改色',
    subtitle: '车漆 · 改色膜 · 套件',
    photo: 'uploads/models/covers/cars/sedan/5b1f22.jpg',
    link: '/pages/v2/appearance',
  },
  combined: {
    position: 50,
    title: '内外一体',
    subtitle: '从车身到座舱',
    photo: 'uploads/images/cover/scene/1110101_rear_800x500.jpg',
    link: '/pages/v2/inOutRefit',
  },
})
