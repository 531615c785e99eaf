import type { Account } from './endpoint'

interface Sample {
  phone: string
  company: string
  /** What this account is for, as the shop's start and its phone page say it. */
  note: string
  /** The firm that the shop belongs to; an account with its own id here is the firm itself. */
  factory: number
  factoryTitle?: string
  userType?: 2 | 3
  registered?: 0 | 1
  review?: 'passed' | 'failed'
  /** Configured tables that list this account's firm. */
  tables?: string[]
}

const MULAN = 102
export const DEMO_PHONE = '13800000006'

/** A firm that signs in itself; its phone number ends like its id. */
const firm = (id: number, company: string, note: string, table: string): Sample => ({
  phone: `13800000${id}`,
  company,
  note,
  factory: id,
  factoryTitle: company,
  tables: [table],
})

/** Accounts by id. Whoever adds a table to the settings adds an account that stands in it. */
const samples: Record<number, Sample> = {
  101: { phone: '13800000001', company: '星途汽车改装', note: '门店', factory: MULAN },
  102: { phone: '13800000002', company: '沐岚内饰工厂', note: '工厂账号', factory: MULAN },
  103: { phone: '13800000003', company: '', note: '资料未完善', factory: MULAN, registered: 0 },
  104: { phone: '13800000004', company: '远山车饰', note: '审核未通过', factory: MULAN, review: 'failed' },
  105: { phone: '13800000005', company: '', note: '车主', factory: MULAN, userType: 3 },
  106: { phone: DEMO_PHONE, company: '沐岚展厅', note: '演示账号', factory: MULAN },
  // Firms with an edition of their own, or with rules of their own in the interior editor.
  111: firm(111, '岭川汽车内饰', '岭川版', 'editionLchn'),
  112: firm(112, '圣澜高端改装', '圣澜版', 'editionShlg'),
  113: firm(113, '驰域汽车改装', '品牌通用版', 'editionGeneric'),
  121: firm(121, '锦程脚垫', '无原厂纹脚垫', 'houseFloorHidden'),
  122: firm(122, '雅座品牌内饰', '品牌材质', 'brandMaterials'),
  123: firm(123, '轻改工坊', '微改材质', 'lightModMaterials'),
  124: firm(124, '素色内饰', '不显示颜色名称', 'colorTitlesHidden'),
}

export const accounts: Account[] = Object.entries(samples).map(([key, sample]) => ({
  id: Number(key),
  userType: sample.userType ?? 2,
  registered: sample.registered ?? 1,
  review: sample.review ?? 'passed',
  note: sample.note,
  info: {
    id: Number(key),
    phone: sample.phone,
    company: sample.company,
    factory: {
      id: sample.factory,
      title: sample.factoryTitle ?? '沐岚内饰工厂',
      short_en_title: 'MULAN',
      show_service: 1,
      show_suspension: 1,
    },
    parent: null,
  },
}))

/** The account tables of the settings: which firms stand in which. */
export const accountTables: Record<string, number[]> = {}
for (const { factory, tables = [] } of Object.values(samples))
  for (const table of tables) (accountTables[table] ??= []).push(factory)
