import { defineTiles } from '../tile'

export default defineTiles({
  foot: {
    place: 20,
    title: '脚垫定制',
    line: '立体脚垫 · 平面脚垫',
    photo: 'appimg/v2pb_pmjd.jpg',
    link: '/pages/v2/footSort',
  },
  matDesigner: {
    under: 'interior',
    place: 40,
    title: '脚垫设计师',
    line: '逐层选材，自由搭配',
    photo: 'appimg/v2pb_360jd.jpg',
    link: '/pages/v2/footMat',
  },
  matDesignerPlain: {
    place: 39,
    title: '脚垫设计师',
    line: '按名称搜索配色',
    photo: 'appimg/v2pb_360jd.jpg',
    link: '/pages/v2/footMat_old',
    isRare: true,
  },
  footCut: {
    place: 60,
    title: '全景切图',
    line: '脚垫配色 · 工厂专用',
    photo: 'appimg/v2pb_360jd.jpg',
    link: '/pages/v2/foot_cut?footName=360jd',
    isRare: true,
  },
  footPriced: {
    place: 36,
    title: '脚垫定制',
    line: '本店价格',
    photo: 'appimg/v2pb_360jd.jpg',
    link: '/pages/v2/foot_2?footName=360jd',
    isRare: true,
  },
  flatPriced: {
    place: 37,
    title: '平面脚垫',
    line: '本店价格',
    photo: 'appimg/v2pb_pmjd.jpg',
    link: '/pages/v2/foot_2?footName=pmjd',
    isRare: true,
  },
  trunkPriced: {
    place: 38,
    title: '尾箱垫',
    line: '本店价格',
    photo: 'appimg/v2pb_wxd.jpg',
    link: '/pages/v2/foot_2?footName=wxd',
    isRare: true,
  },
})
