import { spawnSync } from 'node:child_process'
import { buildIfStale } from '../scripts/buildIfStale'

/** Builds the app if a source is newer than the build, and draws the pictures that many tests need. */
export default async function prepareTests() {
  await buildIfStale()
  // A process of its own frees its threads and memory before the tests start.
  const { status } = spawnSync(process.execPath, ['--import', 'tsx', 'tests/drawPictures.ts'], {
    stdio: 'inherit',
  })
  if (status !== 0) throw new Error('The pictures for the tests could not be drawn')
}
