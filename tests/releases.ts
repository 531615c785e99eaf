/*
 * Serves a copy of `dist` and changes that copy in place on each `deploy`, so the origin stays the
 * same while the script files known to an open page no longer exist under their old names.
 */
import { cpSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { serveApp } from '../scripts/serveApp'

/** Serves a copy of the built app. `deploy` replaces it by a new release, in which all scripts have other names. */
export async function serveReleases(folder: string, settings: () => Promise<string>) {
  cpSync('dist', folder, { recursive: true, filter: (path) => !path.endsWith('.map') })
  const { origin } = await serveApp({ port: 0, folder, settings })
  const assets = `${folder}/assets`

  function deploy(earlierId: string, name: string) {
    for (const file of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
      if (!/\.(js|css|html)$/.test(file)) continue
      // With the name `r2`, `assets/main.js` becomes `assets/r2-main.js` and `"./main.js"` becomes
      // `"./r2-main.js"`, as the renaming below requires.
      const text = readFileSync(`${folder}/${file}`, 'utf8')
        .replace(/assets\/(?=\w)/g, `assets/${name}-`)
        .replace(/(?<=["'`]\.\/)(?=[\w-]+\.(?:js|css)["'`])/g, `${name}-`)
        .replace(/(?<=<meta name="version" content=")[^"]*/, name)
        .replaceAll(earlierId, name)
      writeFileSync(`${folder}/${file}`, text)
    }
    for (const file of readdirSync(assets)) renameSync(`${assets}/${file}`, `${assets}/${name}-${file}`)
  }
  return { origin, deploy }
}
