// Installs what is missing: npm packages and, with --browser, Chromium for the browser tests. Only uses modules of Node.js,
// because the packages may not be installed yet.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

process.chdir(fileURLToPath(new URL('..', import.meta.url)))

const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`This needs Node.js 20.19 or newer; this is ${process.version}.`)
  process.exit(1)
}

/** Compares package-lock.json with the list that npm stores of the installed packages. */
function hasPackages() {
  const installed = 'node_modules/.package-lock.json'
  if (!existsSync(installed)) return false
  const [required, present] = ['package-lock.json', installed].map(
    (file) => JSON.parse(readFileSync(file, 'utf8')).packages,
  )
  return Object.entries(required).every(
    ([path, { version, optional }]) => !path || optional || present[path]?.version === version,
  )
}

if (!hasPackages()) {
  console.log('Installing packages ...')
  const { status } = spawnSync('npm', ['ci', '--include=dev'], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  if (status !== 0) process.exit(status ?? 1)
}

if (process.argv.includes('--browser')) {
  const { findChromium } = await import('./chromium.mjs')
  const mayInstall = !process.env.CHROMIUM && process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')
  if (!findChromium() && mayInstall) {
    console.log('Installing Chromium ...')
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    for (const command of ['update -qq', 'install -y -qq chromium fonts-noto-cjk'])
      spawnSync('apt-get', command.split(' '), { stdio: ['ignore', 'ignore', 'inherit'], env })
  }
  if (!findChromium()) {
    console.error(
      'The browser tests need Chromium. Install it (on Debian: "apt-get install chromium fonts-noto-cjk") ' +
        'or name a Chromium or Chrome program in the variable CHROMIUM.',
    )
    process.exit(1)
  }
}
