// Makes a fresh checkout ready: packages, and for browser tests a Chromium. Plain Node, nothing installed yet.
import { execFileSync, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'

// The lock file, `node_modules` and `npm ci` below are all found relative to the project root, so
// the script can be started from any folder.
process.chdir(new URL('..', import.meta.url).pathname)

const [major, minor] = process.versions.node.split('.').map(Number)
// 20.18 stops here, while 20.19 and 22.0 pass.
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`This needs Node.js 20.19 or newer; this is ${process.version}.`)
  process.exit(1)
}

const mark = 'node_modules/.ready'
const wanted = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex')
// The mark holds the hash of the lock file that was last installed. It lies inside `node_modules`,
// so deleting that folder also causes a new installation.
if (!existsSync(mark) || readFileSync(mark, 'utf8') !== wanted) {
  console.log('Installing packages ...')
  const npm = spawnSync('npm', ['ci'], { stdio: 'inherit', shell: process.platform === 'win32' })
  // The status is null if npm could not start or was ended by a signal. That also counts as a
  // failure, and no mark is written.
  if (npm.status !== 0) process.exit(npm.status ?? 1)
  mkdirSync('node_modules', { recursive: true })
  writeFileSync(mark, wanted)
}

if (process.argv.includes('--browser')) {
  const { findChromium } = await import('./chromium.mjs')
  if (!findChromium()) {
    const root = process.getuid?.() === 0
    if (root && existsSync('/usr/bin/apt-get')) {
      console.log('Installing Chromium ...')
      execFileSync('apt-get', ['update', '-qq'], { stdio: 'inherit' })
      execFileSync('apt-get', ['install', '-y', '-qq', 'chromium', 'fonts-noto-cjk'], {
        stdio: ['ignore', 'ignore', 'inherit'],
        env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
      })
    }
    // Searches again, whether or not an installation was possible above.
    if (!findChromium()) {
      console.error(
        'The browser tests need Chromium. Install it (on Debian: "apt-get install chromium fonts-noto-cjk") ' +
          'or name a Chromium or Chrome program in the variable CHROMIUM.',
      )
      process.exit(1)
    }
  }
}
