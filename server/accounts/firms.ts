import { defineAccounts, firmAccount } from '../account'

/** Firms with their own edition of the app, or with special rules in the interior editor. */
export default defineAccounts({
  111: firmAccount(111, '岭川汽车内饰', '岭川版', { tables: ['editionLchn'] }),
  112: firmAccount(112, '圣澜高端改装', '圣澜版', { tables: ['editionShlg'] }),
  113: firmAccount(113, '驰域汽车改装', '品牌通用版', { tables: ['editionGeneric'] }),
  114: firmAccount(114, '驰远汽车改装', '驰远版', {
    tables: ['editionGeneric', 'editionChyu'],
    home: ['chyuHome', 'combinedStrip', 'vr'],
  }),
  115: firmAccount(115, '澜睿汽车改装', '澜睿版', {
    tables: ['editionGeneric', 'editionLsui'],
    home: ['lsuiHome', 'combinedStrip', 'vr'],
  }),
  // A shop of firm 111. It gets the edition of its firm.
  116: {
    phone: '13800000116',
    company: '江畔汽车内饰',
    note: '岭川版门店',
    factory: 111,
    factoryTitle: '岭川汽车内饰',
  },
  121: firmAccount(121, '锦程脚垫', '无原厂纹脚垫', { tables: ['houseFloorHidden'] }),
  122: firmAccount(122, '雅座品牌内饰', '品牌材质', { tables: ['brandMaterials'] }),
  123: firmAccount(123, '轻改工坊', '微改材质', { tables: ['lightModMaterials'] }),
  124: firmAccount(124, '素色内饰', '不显示颜色名称', { tables: ['colorTitlesHidden'] }),
})
