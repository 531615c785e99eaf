/*
 * Runs taps on cars through `useCarDownload`, with server, file storage and overlays replaced by
 * fakes. Each requested file waits in `downloads` until a test settles it by hand, so a test
 * decides when a file arrives, fails or comes too late. Messages, open overlays and removed files
 * are recorded in `device`. Both stores and the `catalogue` scope are shared, so the order of
 * tests matters: the one about full storage stops the scope.
 */
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'

/**
 * `vi.mock` factories run before the imports, so what they use has to come from `vi.hoisted`.
 */
const downloads = vi.hoisted(() => new Map<string, (path: string | false) => void>())
const device = vi.hoisted(() => ({
  isFull: false,
  removed: [] as string[],
  messages: [] as string[],
  /** Loading overlays on screen. */
  openLoadings: 0,
}))
vi.mock('@/kit', () => ({
  pageOverlays: () => ({}),
  showLoading() {
    device.openLoadings++
    return () => void device.openLoadings--
  },
  showToast: ({ title }: { title: string }) => void device.messages.push(title),
  removeSavedFile: (path: string) => device.removed.push(path),
}))
const ask = vi.hoisted(() => vi.fn())
vi.mock('@/app', () => ({ ask }))
vi.mock('@/app/files', () => ({
  // Keyed by the file name alone, so tests needn't know the address in front of it.
  fetchLocal: async (url: string) => {
    const path = await new Promise((resolve) => downloads.set(url.slice(url.lastIndexOf('/') + 1), resolve))
    // `isFull` is read after the test has settled the download. A full storage hands over the path
    // as `unsaved`; otherwise a `false` path makes the download fail.
    return device.isFull ? { ok: false, reason: 'full', unsaved: path } : { ok: !!path, reason: 'lost', path }
  },
  showFileError: ({ reason }: { reason: string }) => void device.messages.push(reason),
}))

import { useCarDownload } from './carDownload'

const catalogue = effectScope()
const car = (id: number) => ({ id, model_path: `${id}.glb`, json_file_path: `${id}.json` })

test('only the car tapped last opens, and failed downloads of an earlier one show no message', async () => {
  const { openCar } = catalogue.run(useCarDownload)!
  const openEditor = vi.fn()
  const first = openCar(car(1), openEditor)
  const second = openCar(car(2), openEditor)
  // Car 2 is already opening, so this tap returns at once. If it waited for the files, the test
  // would hang here.
  await openCar(car(2), openEditor)
  downloads.get('1.glb')!(false)
  await first
  // The tap on car 2 closed the overlay of car 1; the one left belongs to the model of car 2.
  expect(device.openLoadings).toBe(1)
  downloads.get('2.glb')!('/saved/2.glb')
  // The material file is requested only after the model has arrived. Until then `get` returns
  // undefined, the call throws, and `waitFor` tries again.
  await vi.waitFor(() => downloads.get('2.json')!('/saved/2.json'))
  await second
  expect([...downloads.keys()]).toEqual(['1.glb', '2.glb', '2.json'])
  expect(openEditor.mock.calls).toEqual([[{ model_path: '/saved/2.glb', json_path: '/saved/2.json' }]])
  expect(device).toMatchObject({ messages: [], openLoadings: 0 })
})

test('after a failed download no editor opens, and the next tap downloads again', async () => {
  const { openCar } = catalogue.run(useCarDownload)!
  const openEditor = vi.fn()
  downloads.clear()
  for (let tap = 0; tap < 2; tap++) {
    const opened = openCar(car(3), openEditor)
    // Without a lookup the model is requested during the tap itself, so its resolver is there
    // already.
    downloads.get('3.glb')!(false)
    await opened
    expect([...downloads.keys()]).toEqual(['3.glb'])
    downloads.clear()
  }
  expect(openEditor).not.toHaveBeenCalled()
})

test('leaving the page during a download cancels it, and another car can be opened immediately', async () => {
  const { openCar, cancel } = catalogue.run(useCarDownload)!
  const openEditor = vi.fn()
  const opened = openCar(car(4), openEditor)
  cancel()
  await opened
  // Arrives after `opened` has ended, and must not open the editor for car 4.
  downloads.get('4.glb')!('/saved/4.glb')
  const next = openCar(car(5), openEditor)
  downloads.get('5.glb')!('/saved/5.glb')
  await vi.waitFor(() => downloads.get('5.json')!('/saved/5.json'))
  await next
  expect(openEditor.mock.calls).toEqual([[{ model_path: '/saved/5.glb', json_path: '/saved/5.json' }]])
})

test('if the storage is full, a car opens from temporary files, which are removed when the catalogue closes', async () => {
  const { openCar } = catalogue.run(useCarDownload)!
  const openEditor = vi.fn()
  Object.assign(device, { isFull: true, messages: [] })
  const opened = openCar(car(6), openEditor)
  downloads.get('6.glb')!('blob:model')
  await vi.waitFor(() => downloads.get('6.json')!('blob:materials'))
  await opened
  // No download is settled for this second tap, so it can only finish by reusing the temporary
  // files.
  await openCar(car(6), openEditor)
  const files = { model_path: 'blob:model', json_path: 'blob:materials' }
  expect(openEditor.mock.calls).toEqual([[files], [files]])
  // One message for each of the two files, and none for the second tap.
  expect(device.messages).toEqual(['full', 'full'])
  expect(device.removed).toEqual([])
  catalogue.stop()
  expect(device.removed).toEqual(['blob:model', 'blob:materials'])
})

test('requesting the file paths of a car shows a loading overlay, and an error message if there are none', async () => {
  // Needs a scope of its own, because `run` on the stopped `catalogue` would return undefined.
  const { openCar } = effectScope().run(useCarDownload)!
  device.messages = []
  // An answer without data counts as a car without paths, which leads to the data error instead of
  // a download.
  ask.mockResolvedValue({ ok: true, data: null })
  const opened = openCar({ id: 7 }, vi.fn(), { lookup: true })
  expect(device.openLoadings).toBe(1)
  await opened
  expect(device.openLoadings).toBe(0)
  expect(device.messages).toEqual(['数据异常，请稍后再试'])
})
