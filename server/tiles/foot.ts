import { defineTiles } from '../tile'

export default defineTiles({
  foot: {
    place: 20,
    title: '脚垫定制',
    line: '立体脚垫 · 平面脚垫',
    photo: 'appimg/v2pb_pmjd.jpg',
    link: '/pages/v2/footSort',
  },
})
