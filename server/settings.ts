import type { Settings } from '../src/settings'
import { DEFAULT_INVITER, DEMO_PHONE, MULAN } from './account'
import { firmTables } from './accounts'
import { type Keys, publicKeyText } from './keys'
import { HOT_SERIES } from './shop/cars'
import { showcaseSettings } from './shop/showcases'

/** Settings with which the app works with this sample shop. */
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
  publicKey: publicKeyText(keys.request),
  packageKey: publicKeyText(keys.package),
})

/** The script `settings.js`: the given settings file, then the values of the running shop. Firm tables are merged. */
export const settingsScript = (file: string, origin: string, keys: Keys) => `${file}
{
  const tables = ${JSON.stringify(firmTables)}
  const installed = window.settings.tables ?? {}
  for (const name of Object.keys(tables)) tables[name].push(...(installed[name] ?? []))
  Object.assign(window.settings, ${JSON.stringify(developmentSettings(origin, keys))}, { tables: { ...installed, ...tables } })
}
`
