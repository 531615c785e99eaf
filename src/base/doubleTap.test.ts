// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { ignoreDoubleTaps } from './doubleTap'

ignoreDoubleTaps()
document.body.innerHTML = `<button id="add"></button>
  <button id="tile" aria-pressed="false"><i></i></button><button id="tab" aria-selected="false"></button>`
let nowMs = 0
function tap(selector: string, afterMs: number, x = 50) {
  const event = new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1, clientX: x })
  Object.defineProperty(event, 'timeStamp', { value: (nowMs += afterMs) })
  document.querySelector(selector)!.dispatchEvent(event)
}

test.each([
  ['a tile that the first tap has marked', 1, () => tap('#tile i', 150)],
  ['what has come to its place since, however often', 1, () => (tap('#add', 150), tap('#add', 150))],
  ['a tab that the first tap has opened', 2, () => (tap('#tab', 1000), tap('#tab', 150))],
  ['a tile after a while', 2, () => tap('#tile', 400)],
  ['another thing elsewhere', 2, () => tap('#add', 150, 200)],
])('a second tap on %s', (_, count, again) => {
  nowMs += 1000
  const met = vi.fn()
  document.body.onclick = met
  tap('#tile', 0)
  again()
  expect(met).toHaveBeenCalledTimes(count)
})

test('what counts up is tapped as often as staff like', () => {
  nowMs += 1000
  const met = vi.fn()
  document.body.onclick = met
  for (let i = 0; i < 3; i++) tap('#add', 100)
  expect(met).toHaveBeenCalledTimes(3)
})

test('what names its next step takes one of two taps', () => {
  document.body.innerHTML = '<button>hide</button>'
  const button = document.querySelector('button')!
  button.onclick = () => (button.textContent = button.textContent === 'hide' ? 'show' : 'hide')
  tap('button', 1000)
  tap('button', 150)
  expect(button.textContent).toBe('show')
  tap('button', 400)
  expect(button.textContent).toBe('hide')
})

test('a label ticks its box, once for two taps', () => {
  document.body.innerHTML = '<label><input type="checkbox" /><span>agreed</span></label>'
  const box = document.querySelector('input')!
  tap('span', 1000)
  expect(box.checked).toBe(true)
  tap('span', 150)
  expect(box.checked).toBe(true)
  tap('input', 1000)
  tap('input', 150)
  expect(box.checked).toBe(false)
})
