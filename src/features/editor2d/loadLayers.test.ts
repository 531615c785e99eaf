/*
 * Runs `loadExistingLayers` in a real task against faked pictures, to show that `isOpening`
 * decides whether a damaged file ends the task or just counts as absent.
 */
import { expect, test, vi } from 'vitest'

vi.mock('./pictures', () => import('../../../tests/fakeImages'))

import { createTaskRunner } from '@/editor/taskRunner'
import { cdn } from '../../../tests/fakeImages'
import { testUi } from '../../../tests/testUi'
import { loadExistingLayers } from './loadLayers'

test('a damaged picture stops a tap on its color with a message, and counts as missing when a part opens', async () => {
  const { ui, toasts } = testUi(async () => true)
  const load = async (isOpening: boolean) => {
    // Stays undefined if the task is stopped, because `task.stop` makes the loader return no list.
    let layers: boolean[] | undefined
    await createTaskRunner(ui).run(async (task) => {
      layers = await loadExistingLayers(task, ['missing.png', 'front.png', 'back.png'], { isOpening })
    })
    return layers
  }
  cdn.missing.add('missing')
  cdn.damaged.add('front')
  expect([await load(true), toasts]).toEqual([[false, false, true], []])
  expect([await load(false), toasts]).toEqual([undefined, ['图片加载失败']])
})
