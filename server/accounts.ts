import { join } from 'node:path'
import type { Settings } from '../src/settings'
import { MULAN, type SampleAccount } from './account'
import type { Account } from './endpoint'
import type { Picture } from './endpoints/uploads'
import { joinModules } from './modules'

const samples = await joinModules<Record<string, SampleAccount>>(join(import.meta.dirname, 'accounts'))

export const accounts: Account[] = Object.entries(samples).map(([key, sample]) => ({
  id: Number(key),
  userType: sample.userType ?? 2,
  registered: sample.registered ?? 1,
  review: sample.review ?? 'passed',
  note: sample.note,
  home: sample.home,
  info: {
    id: Number(key),
    phone: sample.phone,
    company: sample.company,
    factory: {
      id: sample.factory ?? MULAN,
      title: sample.factoryTitle ?? '沐岚内饰工厂',
      company: sample.factoryTitle ?? '沐岚内饰工厂',
      realname: '周敏',
      contacts: sample.factoryTitle ? '' : '周敏',
      contacts_phone: sample.factoryTitle ? '' : '400-000-0000',
      short_en_title: 'MULAN',
      show_service: 1,
      show_suspension: 1,
    },
    ...sample.profile,
  },
}))

/** Pictures of the sample shops, by the ids in their profiles. */
const pictures: Picture[] = [
  'uploads/images/shop/front.svg',
  'uploads/images/cover/scene/1010102_seats_800x500.jpg',
].map((path, i) => ({
  id: i + 1,
  user_id: 101,
  path,
}))

/** The records that a new sample shop starts with. */
export const sampleRecords = { accounts, pictures }

/** Firm tables for the settings: the ids in each table. A new table needs a sample account that names it. */
export const firmTables: Settings['tables'] = {}
for (const { factory = MULAN, tables = [] } of Object.values(samples))
  for (const table of tables) (firmTables[table] ??= []).push(factory)
