/*
 * Checks that `useOpenCar` handles one car at a time: the first tap wins, and later ones are
 * ignored until it has launched, failed or been aborted. Downloads stay pending in `downloads`
 * until a test calls their resolver with a path, or with `false` for a failure. The map is shared
 * by the tests, so leftovers must be cleared where its keys are compared.
 */
import { expect, test, vi } from 'vitest'

const downloads = vi.hoisted(() => new Map<string, (path: string | false) => void>())
vi.mock('@/kit', () => ({ showLoading: () => () => {}, showToast: vi.fn() }))
vi.mock('@/plugins', () => ({ ask: vi.fn() }))
vi.mock('@/o-tools/common', () => ({
  getLocalUrl: (url: string) =>
    new Promise((resolve) => downloads.set(url.slice(url.lastIndexOf('/') + 1), resolve)),
}))

import { useOpenCar } from './openCar'

const car = (id: number) => ({ id, model_path: `${id}.glb`, json_file_path: `${id}.json` })

test('a car opens with its own two files, whatever else is tapped meanwhile', async () => {
  const openCar = useOpenCar()
  const launch = vi.fn()
  const opened = openCar(car(1), launch)
  // Returns at once without a request; the keys checked below contain no file of car 2.
  await openCar(car(2), launch)
  downloads.get('1.glb')!('/saved/1.glb')
  // Retried until the arrival of the model has led to the request for the second file.
  await vi.waitFor(() => downloads.get('1.json')!('/saved/1.json'))
  await opened
  expect([...downloads.keys()]).toEqual(['1.glb', '1.json'])
  expect(launch.mock.calls).toEqual([[{ model_path: '/saved/1.glb', json_path: '/saved/1.json' }]])
})

test('after a failed download nothing opens, and the next tap starts over', async () => {
  const openCar = useOpenCar()
  const launch = vi.fn()
  downloads.clear()
  for (let tap = 0; tap < 2; tap++) {
    const opened = openCar(car(3), launch)
    // If the first failure left the car marked as under way, the second tap would request nothing
    // and this call would throw.
    downloads.get('3.glb')!(false)
    await opened
    expect([...downloads.keys()]).toEqual(['3.glb'])
    downloads.clear()
  }
  expect(launch).not.toHaveBeenCalled()
})

test('a car whose page was left during the download opens nothing, and another can be opened at once', async () => {
  const openCar = useOpenCar()
  const launch = vi.fn()
  const visit = new AbortController()
  const opened = openCar(car(4), launch, { signal: visit.signal })
  visit.abort()
  // Ends although the model is still pending, because the abort wins the race against the
  // download.
  await opened
  downloads.get('4.glb')!('/saved/4.glb')
  // Passes no signal: with the aborted one, `openCar` would return before downloading.
  const next = openCar(car(5), launch)
  downloads.get('5.glb')!('/saved/5.glb')
  await vi.waitFor(() => downloads.get('5.json')!('/saved/5.json'))
  await next
  expect(launch.mock.calls).toEqual([[{ model_path: '/saved/5.glb', json_path: '/saved/5.json' }]])
})
