import { defineAccounts, firm } from '../account'

/** Firms with an edition of their own, or with rules of their own in the interior editor. */
export default defineAccounts({
  111: firm(111, '岭川汽车内饰', '岭川版', { tables: ['editionLchn'] }),
  112: firm(112, '圣澜高端改装', '圣澜版', { tables: ['editionShlg'] }),
  113: firm(113, '驰域汽车改装', '品牌通用版', { tables: ['editionGeneric'] }),
  114: firm(114, '驰远汽车改装', '驰远版', {
    tables: ['editionGeneric', 'editionChyu'],
    home: ['chyuHome', 'combinedStrip', 'vr'],
  }),
  115: firm(115, '澜睿汽车改装', '澜睿版', {
    tables: ['editionGeneric', 'editionLsui'],
    home: ['lsuiHome', 'combinedStrip', 'vr'],
  }),
  121: firm(121, '锦程脚垫', '无原厂纹脚垫', { tables: ['houseFloorHidden'] }),
  122: firm(122, '雅座品牌内饰', '品牌材质', { tables: ['brandMaterials'] }),
  123: firm(123, '轻改工坊', '微改材质', { tables: ['lightModMaterials'] }),
  124: firm(124, '素色内饰', '不显示颜色名称', { tables: ['colorTitlesHidden'] }),
})
