import { spawnSync } from 'node:child_process'

/** Draws in a process of its own: its threads and memory are gone when the tests start. */
export default function drawPictures() {
  const { status } = spawnSync(process.execPath, ['--import', 'tsx', 'tests/drawPictures.ts'], {
    stdio: 'inherit',
  })
  if (status !== 0) throw new Error('The pictures for the tests could not be drawn')
}
