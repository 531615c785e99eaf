/*
 * One shop of the house firm, with its own tiles.
 */
import { defineAccounts } from '../account'

export default defineAccounts({
  107: {
    phone: '13800000107',
    company: '沐岚案例馆',
    note: '案例与下载',
    home: ['case', 'caseShare', 'download'],
  },
})
