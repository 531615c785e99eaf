/*
 * Defines the interior group and two separate tiles with the shop's own prices. `interior` has no
 * link, so it opens the tiles that name it as `parent`; renaming its key would orphan them,
 * including `matDesigner` in another table. The priced tiles are rare and have no parent, so they
 * appear only when asked for by name.
 */
import { defineTiles } from '../tile'

/**
 * Position decides the order, not the place in this table: `package` (33) follows `wheel` (32)
 * although it is written last.
 */
export default defineTiles({
  interior: {
    position: 30,
    title: '座舱精品',
    subtitle: '座套 · 方向盘套 · 整装',
    photo: 'uploads/images/cover/scene/1010102_seat_800x500.jpg',
  },
  seat: {
    parent: 'interior',
    position: 31,
    title: '座套定制',
    subtitle: '专车专用，分区配色',
    photo: 'uploads/images/cover/scene/1010103_seat_800x500.jpg',
    link: '/pages/v2/seatDetail',
  },
  wheel: {
    parent: 'interior',
    position: 32,
    title: '方向盘套',
    subtitle: '皮质与缝线',
    photo: 'uploads/images/cover/scene/1010101_wheel_800x500.jpg',
    link: '/pages/v2/steeringWheel',
  },
  seatPriced: {
    position: 34,
    title: '座套定制',
    subtitle: '本店价格',
    photo: 'uploads/images/cover/scene/1010103_seat_800x500.jpg',
    link: '/pages/v2/seatDetail_2',
    isRare: true,
  },
  wheelPriced: {
    position: 35,
    title: '方向盘套',
    subtitle: '本店价格',
    photo: 'uploads/images/cover/scene/1010101_wheel_800x500.jpg',
    link: '/pages/v2/steeringWheel_2',
    isRare: true,
  },
  package: {
    parent: 'interior',
    position: 33,
    title: '整装方案',
    subtitle: '整车内饰一步到位',
    photo: 'uploads/images/cover/scene/1110102_rear_800x500.jpg',
    link: '/pages/v2/optimization',
  },
})
