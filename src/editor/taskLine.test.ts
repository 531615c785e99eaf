import { expect, test, vi } from 'vitest'
import { useTaps } from './taps'
import { taskLine } from './taskLine'
import type { EditorUi } from './ui'

const open = () => taskLine({ toast: vi.fn(), busy: () => () => {} } as unknown as EditorUi)
const gate = () => {
  let pass = () => {}
  return { passed: new Promise<void>((resolve) => (pass = resolve)), pass: () => pass() }
}

test('who waits for a choice waits for the one that overtook it, and hears whether that came', async () => {
  const line = open()
  const [first, second] = [gate(), gate()]
  void line.run(() => first.passed)
  const settled = line.settled()
  void line.run((task) => second.passed.then(() => task.stop('没有数据')))
  first.pass()
  second.pass()
  expect(await settled).toBe(false)
  // The look of before is on screen, and may be shared.
  expect(await line.settled()).toBe(true)
})

test('a tapped entry is on its way until its work has ended', async () => {
  const line = open()
  const taps = useTaps<'colour'>()
  const { passed, pass } = gate()
  taps.tap('colour', 2, () => line.run(() => passed))
  taps.finish()
  expect(taps.underWay('colour')).toBe(2)
  pass()
  await line.settled()
  await vi.waitFor(() => expect(taps.underWay('colour')).toBe(-1))
})
