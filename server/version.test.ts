/*
 * Runs `versionOf` on a small tree of real files, rewriting one at a time to see whether the hash
 * follows. The steps build on each other, so each is compared with the version just before it.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { afterAll, expect, test } from 'vitest'
import { versionOf } from './version'

const root = mkdtempSync(join(tmpdir(), 'version-'))
afterAll(() => rmSync(root, { recursive: true }))
const write = (name: string, text: string) => writeFileSync(join(root, `${name}.ts`), text)

test('the version changes with each imported module, but not with modules that only give types', () => {
  for (const folder of ['model', 'car']) mkdirSync(join(root, folder))
  // Covers both import forms: the type import must be skipped, and the one spread over several
  // lines must still be found.
  write('model/scenes', "import type { Car } from './car'\nimport {\n  sea,\n} from './evening'")
  // A re-export counts as an import too, and leads out of the starting folder: scenes, evening,
  // then light.
  write('model/evening', "export { SUN } from '../car/light'\nexport const sea = 1")
  write('model/car', 'export type Car = 1')
  write('car/light', 'export const SUN = 1')
  const version = () => versionOf(pathToFileURL(join(root, 'model/')), 'scenes')
  const first = version()

  write('model/car', 'export type Car = 2')
  expect(version()).toBe(first)
  write('car/light', 'export const SUN = 2')
  const second = version()
  expect(second).not.toBe(first)
  // The export line stays the same, so only the changed number can alter the hash.
  write('model/evening', "export { SUN } from '../car/light'\nexport const sea = 2")
  expect(version()).not.toBe(second)
})
