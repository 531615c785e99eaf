/*
 * Adds the tile that leads the usual menu, with position 10.
 */
import { defineTiles } from '../tile'

export default defineTiles({
  vr: {
    position: 10,
    title: '内饰 VR 定制',
    subtitle: '360° 全景换色',
    photo: 'uploads/images/cover/scene/1010103_seats_800x500.jpg',
    link: '/pages/v2/vrInterior',
  },
})
