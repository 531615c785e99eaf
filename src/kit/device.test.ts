// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'

const MAC = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 (KHTML, like Gecko)'

test.each([
  [
    'Mozilla/5.0 (iPad; CPU OS 16_7 like Mac OS X) AppleWebKit/605.1.15 Version/16.6 Safari/604.1',
    'iOS 16.7',
  ],
  [`${MAC} Version/15.6 Safari/605.1.15`, 'iOS 15.6'],
  [MAC, 'iOS'],
  ['Mozilla/5.0 (Linux; Android 13; T1) AppleWebKit/537.36 Version/4.0 Chrome/120.0', 'Android 13'],
])('the user agent %j is recognized as %s', async (userAgent, system) => {
  // More than one touch point makes the two Macintosh agents count as iPads, so they get an iOS
  // name.
  vi.stubGlobal('navigator', { userAgent, maxTouchPoints: 5 })
  // The module reads the agent into constants while it loads; a cached copy would keep the first
  // row's agent.
  vi.resetModules()
  const { getSystemInfoSync } = await import('./device')
  expect(getSystemInfoSync().system).toBe(system)
})
