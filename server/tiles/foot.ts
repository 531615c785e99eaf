/*
 * Spreads the floor mat tiles over three places in the menu. `foot` is a usual top-level tile,
 * `matDesigner` sits inside `interior`, and the rest are rare and must be requested by name. The
 * three priced mat tiles share one page and differ in the `footName` of their links. `matDesigner`
 * has the same position as `exterior`, but in the usual menu they are on different levels.
 */
import { defineTiles } from '../tile'

export default defineTiles({
  foot: {
    position: 20,
    title: '脚垫定制',
    subtitle: '立体脚垫 · 平面脚垫',
    photo: 'appimg/v2pb_pmjd.jpg',
    link: '/pages/v2/footSort',
  },
  matDesigner: {
    parent: 'interior',
    position: 40,
    title: '脚垫设计师',
    subtitle: '逐层选材，自由搭配',
    photo: 'appimg/v2pb_360jd.jpg',
    link: '/pages/v2/footMat',
  },
  matDesignerPlain: {
    position: 39,
    title: '脚垫设计师',
    subtitle: '按名称搜索配色',
    photo: 'appimg/v2pb_360jd.jpg',
    link: '/pages/v2/footMat_old',
    isRare: true,
  },
  footCut: {
    position: 60,
    title: '全景切图',
    subtitle: '脚垫配色 · 工厂专用',
    photo: 'appimg/v2pb_360jd.jpg',
    link: '/pages/v2/foot_cut?footName=360jd',
    isRare: true,
  },
  footPriced: {
    position: 36,
    title: '脚垫定制',
    subtitle: '本店价格',
    photo: 'appimg/v2pb_360jd.jpg',
    link: '/pages/v2/foot_2?footName=360jd',
    isRare: true,
  },
  flatPriced: {
    position: 37,
    title: '平面脚垫',
    subtitle: '本店价格',
    photo: 'appimg/v2pb_pmjd.jpg',
    link: '/pages/v2/foot_2?footName=pmjd',
    isRare: true,
  },
  trunkPriced: {
    position: 38,
    title: '尾箱垫',
    subtitle: '本店价格',
    photo: 'appimg/v2pb_wxd.jpg',
    link: '/pages/v2/foot_2?footName=wxd',
    isRare: true,
  },
})
