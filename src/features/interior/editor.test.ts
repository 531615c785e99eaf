import { beforeEach, expect, test, vi } from 'vitest'
import { settle, testDesk } from './testDesk'

beforeEach(() => void vi.useFakeTimers())

test('the car appears in its first plan and scheme', async () => {
  const { editor, drawn, covers, toasts } = testDesk()
  await editor.start()
  expect(drawn).toEqual([
    {
      step: 'start',
      with: expect.objectContaining({ img_path: expect.stringContaining('/101/10101/1010101/0/cube_') }),
    },
  ])
  expect(toasts).toEqual([])
  expect(covers).toEqual([])
  await settle()
})
