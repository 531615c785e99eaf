import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'

const downloads = vi.hoisted(() => new Map<string, (path: string | false) => void>())
const device = vi.hoisted(() => ({
  isFull: false,
  removed: [] as string[],
  told: [] as string[],
  /** Loading overlays on screen. */
  waits: 0,
}))
vi.mock('@/kit', () => ({
  pageOverlays: () => ({}),
  showLoading() {
    device.waits++
    return () => void device.waits--
  },
  showToast: ({ title }: { title: string }) => void device.told.push(title),
  removeSavedFile: (path: string) => device.removed.push(path),
}))
const ask = vi.hoisted(() => vi.fn())
vi.mock('@/app', () => ({ ask }))
vi.mock('@/app/files', () => ({
  fetchLocal: async (url: string) => {
    const path = await new Promise((resolve) => downloads.set(url.slice(url.lastIndexOf('/') + 1), resolve))
    return device.isFull ? { ok: false, reason: 'full', unsaved: path } : { ok: !!path, reason: 'lost', path }
  },
  showFileError: ({ reason }: { reason: string }) => void device.told.push(reason),
}))

import { useCarDownload } from './carDownload'

const catalogue = effectScope()
const car = (id: number) => ({ id, model_path: `${id}.glb`, json_file_path: `${id}.json` })

test('the car tapped last opens, once, and an earlier one tells no failure', async () => {
  const { openCar } = catalogue.run(useCarDownload)!
  const launch = vi.fn()
  const first = openCar(car(1), launch)
  const second = openCar(car(2), launch)
  await openCar(car(2), launch)
  downloads.get('1.glb')!(false)
  await first
  expect(device.waits).toBe(1)
  downloads.get('2.glb')!('/saved/2.glb')
  await vi.waitFor(() => downloads.get('2.json')!('/saved/2.json'))
  await second
  expect([...downloads.keys()]).toEqual(['1.glb', '2.glb', '2.json'])
  expect(launch.mock.calls).toEqual([[{ model_path: '/saved/2.glb', json_path: '/saved/2.json' }]])
  expect(device).toMatchObject({ told: [], waits: 0 })
})

test('after a failed download nothing opens, and the next tap starts over', async () => {
  const { openCar } = catalogue.run(useCarDownload)!
  const launch = vi.fn()
  downloads.clear()
  for (let tap = 0; tap < 2; tap++) {
    const opened = openCar(car(3), launch)
    downloads.get('3.glb')!(false)
    await opened
    expect([...downloads.keys()]).toEqual(['3.glb'])
    downloads.clear()
  }
  expect(launch).not.toHaveBeenCalled()
})

test('a car whose page was left during the download opens nothing, and another can be opened at once', async () => {
  const { openCar, end } = catalogue.run(useCarDownload)!
  const launch = vi.fn()
  const opened = openCar(car(4), launch)
  end()
  await opened
  downloads.get('4.glb')!('/saved/4.glb')
  const next = openCar(car(5), launch)
  downloads.get('5.glb')!('/saved/5.glb')
  await vi.waitFor(() => downloads.get('5.json')!('/saved/5.json'))
  await next
  expect(launch.mock.calls).toEqual([[{ model_path: '/saved/5.glb', json_path: '/saved/5.json' }]])
})

test('a car that a full tablet can’t keep opens as often as staff like, until the catalogue closes', async () => {
  const { openCar } = catalogue.run(useCarDownload)!
  const launch = vi.fn()
  Object.assign(device, { isFull: true, told: [] })
  const opened = openCar(car(6), launch)
  downloads.get('6.glb')!('blob:model')
  await vi.waitFor(() => downloads.get('6.json')!('blob:materials'))
  await opened
  await openCar(car(6), launch)
  const files = { model_path: 'blob:model', json_path: 'blob:materials' }
  expect(launch.mock.calls).toEqual([[files], [files]])
  expect(device.told).toEqual(['full', 'full'])
  expect(device.removed).toEqual([])
  catalogue.stop()
  expect(device.removed).toEqual(['blob:model', 'blob:materials'])
})

test('staff see that a car is looked up; one without data is told like one without files', async () => {
  const { openCar } = effectScope().run(useCarDownload)!
  device.told = []
  ask.mockResolvedValue({ ok: true, data: null })
  const opened = openCar({ id: 7 }, vi.fn(), { lookup: true })
  expect(device.waits).toBe(1)
  await opened
  expect(device.waits).toBe(0)
  expect(device.told).toEqual(['数据异常，请稍后再试'])
})
