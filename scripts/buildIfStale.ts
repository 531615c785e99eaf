import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'

const sources = ['src', 'public', 'scripts/vite', 'index.html', 'vite.config.ts', 'package-lock.json']

const changedMs = (path: string): number => {
  const stat = statSync(path)
  if (!stat.isDirectory()) return stat.mtimeMs
  return Math.max(stat.mtimeMs, ...readdirSync(path).map((name) => changedMs(join(path, name))))
}

/** Builds the app if there is no build or a source file is newer. */
export async function buildIfStale() {
  const builtMs = statSync('dist/index.html', { throwIfNoEntry: false })?.mtimeMs ?? 0
  if (builtMs > Math.max(...sources.map(changedMs))) return
  console.log('Building the app ...')
  // Runs in a child process, so that its memory is freed afterwards.
  const vite = ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn']
  const [code] = await once(spawn(process.execPath, vite, { stdio: 'inherit' }), 'exit')
  if (code !== 0) throw new Error('The app could not be built')
}
