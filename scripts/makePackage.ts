/**
 * Creates an update package from the built app and signs it. The settings contain the public key for it:
 *
 *     npx tsx scripts/makePackage.ts 2518 key.pem update.zip
 */
import { createHash, createPrivateKey, sign, type KeyObject } from 'node:crypto'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, relative, resolve, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import { strToU8, zipSync } from 'fflate'
import type { PackageList } from '../src/kit/packages'

/** Files that belong to the installation and not to a version of the app, and source maps. */
const EXCLUDED = /^(settings|sw)\.js$|\.map$/

export function makePackage(o: { folder: string; version: string; key: KeyObject }): Uint8Array {
  const names = readdirSync(o.folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => relative(o.folder, join(entry.parentPath, entry.name)).replaceAll(sep, '/'))
    .filter((name) => !EXCLUDED.test(name))
  const files = Object.fromEntries(names.map((name) => [name, readFileSync(join(o.folder, name))]))
  // The app reads the version of its files from its start page.
  files['index.html'] = Buffer.from(
    files['index.html']!.toString().replace(/(<meta name="version" content=")[^"]*/, `$1${o.version}`),
  )
  const digest = (file: Buffer) => createHash('sha256').update(file).digest('hex')
  const list: PackageList = {
    version: o.version,
    files: Object.fromEntries(names.map((name) => [name, digest(files[name]!)])),
  }
  const text = strToU8(JSON.stringify(list))
  return zipSync({
    'package.json': text,
    'package.sig': sign('sha256', text, { key: o.key, dsaEncoding: 'ieee-p1363' }),
    ...files,
  })
}

if (process.argv[1] && resolve(process.argv[1]) === fileURLToPath(import.meta.url)) {
  const [version, key, out] = process.argv.slice(2)
  if (!version || !/^\d+(\.\d+)*$/.test(version) || !key || !out) {
    console.error('usage: makePackage VERSION KEY.pem OUT.zip')
    process.exit(1)
  }
  writeFileSync(out, makePackage({ folder: 'dist', version, key: createPrivateKey(readFileSync(key)) }))
  console.log(`${out}: version ${version}`)
}
