/*
 * Sample accounts for the states that a user can be in, such as approved, rejected or not yet
 * registered. Omitted fields get defaults in `server/accounts.ts`: 101 becomes a registered,
 * approved shop of firm 102.
 */
import { DEFAULT_INVITER, DEMO_PHONE, defineAccounts, MULAN } from '../account'

/**
 * Shared by the shops that name this agent as `parent` and by the agent's own account 109, so that
 * their phone numbers agree.
 */
const agent = { phone: '13800000009', realname: '陈岚', company: '云港汽车用品' }

export default defineAccounts({
  101: {
    phone: '13800000001',
    company: '星途汽车改装',
    note: '门店',
    profile: {
      realname: '林晓峰',
      address: '星河路 128 号 1 层',
      address_parse: '云港市滨江区星河路',
      location: '31.2304,121.4737',
      photos: '1,2',
      parent: agent,
    },
  },
  102: {
    phone: DEFAULT_INVITER,
    company: '沐岚内饰工厂',
    note: '工厂账号',
    factory: MULAN,
    tables: ['matPanorama', 'exteriorTest'],
    home: ['exterior', 'combined', 'vr', 'foot', 'interior', 'footCut'],
    profile: { realname: '周敏' },
  },
  103: { phone: '13800000003', company: '', note: '资料未完善', registered: 0 },
  104: {
    phone: '13800000004',
    company: '远山车饰',
    note: '审核未通过',
    review: 'failed',
    profile: {
      realname: '许远',
      photos: '2',
      audit_remark: '照片上看不到门店招牌，请重新拍摄，并补充门店地址。',
      parent: agent,
    },
  },
  105: { phone: '13800000005', company: '', note: '车主', userType: 3 },
  // With the demo account, every tile opens the same showcase.
  106: { phone: DEMO_PHONE, company: '沐岚展厅', note: '演示账号', home: ['vr'] },
  109: { phone: agent.phone, company: agent.company, note: '代理商', profile: { realname: agent.realname } },
})
