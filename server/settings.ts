import type { Settings } from '../src/settings'
import { DEFAULT_INVITER, DEMO_PHONE, MULAN } from './account'
import { accountTables } from './accounts'
import { type Keys, publicText } from './keys'
import { HOT_SERIES } from './shop/cars'
import { showcaseSettings } from './shop/showcases'

/** What an app needs to know to work with this shop. */
export const developmentSettings = (origin: string, keys: Keys): Partial<Settings> => ({
  host: `${origin}/`,
  url: origin,
  shareHost: origin,
  demoHost: origin,
  flatMats: { product: 20, firms: { [MULAN]: [20, 174] } },
  curatedSeriesId: HOT_SERIES[0]?.id,
  ...showcaseSettings,
  demoPhone: DEMO_PHONE,
  factorySignIn: true,
  defaultInviter: DEFAULT_INVITER,
  placePicker: `${origin}/mapIframe/mapIframe`,
  key: keys.constant,
  publicKey: publicText(keys.request),
  packageKey: publicText(keys.package),
})

/**
 * The settings file as an installation has it, then the values of the running shop on top. Account tables of both are
 * joined.
 */
export const settingsScript = (file: string, origin: string, keys: Keys) => `${file}
{
  const tables = ${JSON.stringify(accountTables)}
  const own = window.settings.tables ?? {}
  for (const name of Object.keys(tables)) tables[name].push(...(own[name] ?? []))
  Object.assign(window.settings, ${JSON.stringify(developmentSettings(origin, keys))}, { tables: { ...own, ...tables } })
}
`
