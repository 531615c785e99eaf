import { defineAccounts, firmAccount } from '../account'

const home = ['exterior', 'seriesStrip', 'paintStrip']

/** Shops whose exterior editor has more or fewer functions than the usual one. */
export default defineAccounts({
  161: firmAccount(161, '轻奢贴膜中心', '外观无涂装', { home, tables: ['exteriorQuvrin', 'exteriorTest'] }),
  163: firmAccount(163, '商务车内饰中心', '圣澜版精简外观', { tables: ['editionShlg', 'exteriorShlg'] }),
  164: {
    ...firmAccount(164, '城南贴膜', '外观无悬挂与客服', { home }),
    profile: {
      factory: { id: 164, company: '城南贴膜', contacts: '', show_service: 0, show_suspension: 0 },
    },
  },
  162: firmAccount(162, '原厂色卡店', '外观无自选颜色', { home, tables: ['exteriorNoPicker'] }),
})
