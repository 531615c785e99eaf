import { DEMO_PHONE, defineAccounts, MULAN } from '../account'

export default defineAccounts({
  101: { phone: '13800000001', company: '星途汽车改装', note: '门店' },
  102: { phone: '13800000002', company: '沐岚内饰工厂', note: '工厂账号', factory: MULAN },
  103: { phone: '13800000003', company: '', note: '资料未完善', registered: 0 },
  104: { phone: '13800000004', company: '远山车饰', note: '审核未通过', review: 'failed' },
  105: { phone: '13800000005', company: '', note: '车主', userType: 3 },
  // Every tile of the demonstration leads to the same showcase.
  106: { phone: DEMO_PHONE, company: '沐岚展厅', note: '演示账号', home: ['vr'] },
})
