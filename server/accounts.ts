import { join } from 'node:path'
import { MULAN, type Sample } from './account'
import type { Account } from './endpoint'
import { joinModules } from './modules'

const samples = await joinModules<Record<string, Sample>>(join(import.meta.dirname, 'accounts'))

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
      short_en_title: 'MULAN',
      show_service: 1,
      show_suspension: 1,
    },
    parent: null,
  },
}))

/** The account tables of the settings: which firms stand in which. Whoever adds a table adds an account that stands in it. */
export const accountTables: Record<string, number[]> = {}
for (const { factory = MULAN, tables = [] } of Object.values(samples))
  for (const table of tables) (accountTables[table] ??= []).push(factory)
