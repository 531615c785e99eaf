/*
 * Adds firm accounts whose phone numbers end with their ids. Each name in `tables` also puts the
 * firm's id into that table of the settings.
 */
import { defineAccounts, firmAccount } from '../account'

/**
 * A `home` list replaces the usual tiles, so accounts with one of these sets show just its two.
 */
const vans = { home: ['vanStrip', 'showStrip'] }
const combined = { home: ['combinedStrip', 'combinedSeries'] }

/** Shops whose home page opens other car catalogues than the usual one. */
export default defineAccounts({
  151: firmAccount(151, '百车汇改装城', '全部车型目录', {
    home: [
      'seriesStrip',
      'paintStrip',
      'combinedStrip',
      'combinedSeries',
      'brandStrip',
      'interiorStrip',
      'vanStrip',
      'showStrip',
      'makerStrip',
      'highVans',
      'busyStrip',
      'olderInterior',
      'seatStrip',
      'demoHome',
    ],
  }),
  152: firmAccount(152, '云栈商务车', '单一商务车型', { ...vans, tables: ['singleVan'] }),
  153: firmAccount(153, '车改展示中心', '展厅账号', { ...vans, tables: ['showcase'] }),
  154: firmAccount(154, '三禾车改', '三禾版', { ...combined, tables: ['editionGeneric', 'editionSanh'] }),
})
