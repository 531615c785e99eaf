// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import type { KitBridge } from '@/kit/types'

beforeEach(() => {
  // `storage.ts` reads the bridge, the address and the device information once, when it is
  // imported. Without a reset, later tests would get the module with the values of the first one.
  vi.resetModules()
  delete window.kitBridge
  localStorage.clear()
})

/**
 * Sets address and bridge before the import, because the module evaluates them while loading.
 */
function openAt(address: string, bridge?: Partial<KitBridge>) {
  window.happyDOM!.setURL(address)
  window.kitBridge = bridge as KitBridge | undefined
  return import('./storage')
}

declare global {
  interface Window {
    happyDOM?: { setURL(url: string): void }
  }
}

test('in the app, session, device information and saved files are read through the bridge', async () => {
  const stored: Record<string, string> = { sessionKey: 'abc', deviceInfo: '{"osName":"ios"}' }
  const web = await openAt('http://localhost:8080/static/x.html', {
    getStorage: (key) => stored[key] ?? null,
    readSavedFile: async (path) =>
      path === '/saved/car.json' && new Blob(['{}'], { type: 'application/json' }),
  })
  // The address contains "localhost:", but an existing bridge takes precedence.
  expect(web.isPhone).toBe(true)
  expect(web.deviceInfo?.osName).toBe('ios')
  expect(web.storedSessionKey()).toBe('abc')
  expect(await web.getLocalBase64('/saved/car.json')).toBe(`data:application/json;base64,${btoa('{}')}`)
  // The bridge resolves to false for this path, which is treated like a file that can't be read.
  expect(await web.getLocalBase64('/settings.js')).toBeUndefined()
})

test('on a development machine the browser storage is used, and there are no saved files', async () => {
  localStorage.setItem('sessionKey', 'dev')
  const web = await openAt('http://localhost:8080/static/x.html?a=1')
  expect([web.isPhone, web.storedSessionKey(), web.deviceInfo]).toEqual([false, 'dev', undefined])
  expect(web.getHost()).toBe('http://localhost:8080/')
  const callback = vi.fn()
  // Not awaited on purpose: without a bridge the function reaches no `await`, so the callback has
  // already run when the call returns.
  void web.getLocalBase64('/saved/car.json', callback)
  expect(callback).toHaveBeenCalledWith(undefined)
})
