// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { ignoreDoubleTaps } from './doubleTap'

// The listener stays for all tests and remembers the last tap, so each test starts with a gap of
// 1000 ms.
ignoreDoubleTaps()
document.body.innerHTML = `<button id="add"></button>
  <button id="tile" aria-pressed="false"><i></i></button><button id="tab" aria-selected="false"></button>`
let nowMs = 0
/**
 * `afterMs` counts from the previous tap. `detail` is 1 because clicks without it are taken for
 * clicks by code and let through.
 */
function tap(selector: string, afterMs: number, x = 50) {
  const event = new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1, clientX: x })
  Object.defineProperty(event, 'timeStamp', { value: (nowMs += afterMs) })
  document.querySelector(selector)!.dispatchEvent(event)
}

test.each([
  ['the tile that the first tap has selected is ignored', 1, () => tap('#tile i', 150)],
  [
    'another element in the same place is ignored, also when repeated',
    1,
    () => (tap('#add', 150), tap('#add', 150)),
  ],
  ['the tab that the first tap has opened is ignored', 2, () => (tap('#tab', 1000), tap('#tab', 150))],
  ['the same tile after 400 ms is accepted', 2, () => tap('#tile', 400)],
  ['another element in another place is accepted', 2, () => tap('#add', 150, 200)],
])('a second tap on %s', (_, clickCount, tapAgain) => {
  nowMs += 1000
  const onClick = vi.fn()
  // The check runs in the capture phase on the window, so an ignored click never reaches the body.
  document.body.onclick = onClick
  tap('#tile', 0)
  tapAgain()
  expect(onClick).toHaveBeenCalledTimes(clickCount)
})

test('quick taps on a "+" button all count', () => {
  nowMs += 1000
  const onClick = vi.fn()
  document.body.onclick = onClick
  for (let i = 0; i < 3; i++) tap('#add', 100)
  expect(onClick).toHaveBeenCalledTimes(3)
})

test('a double tap on a button for orders places one order', () => {
  // The attribute alone marks a request button, even with the value "false".
  document.body.innerHTML = '<button aria-busy="false">order</button>'
  const placeOrder = vi.fn()
  document.querySelector('button')!.onclick = placeOrder
  tap('button', 1000)
  tap('button', 250)
  expect(placeOrder).toHaveBeenCalledTimes(1)
})

test('a double tap on a button whose label changes counts once', () => {
  document.body.innerHTML = '<button>hide</button>'
  const button = document.querySelector('button')!
  // The label is noted before this handler changes it, so the second tap finds "show" instead of
  // "hide" and isn't taken for a repeated tap.
  button.onclick = () => (button.textContent = button.textContent === 'hide' ? 'show' : 'hide')
  tap('button', 1000)
  tap('button', 150)
  expect(button.textContent).toBe('show')
  tap('button', 400)
  expect(button.textContent).toBe('hide')
})

test('a double tap on a checkbox or its label ticks it once', () => {
  document.body.innerHTML = '<label><input type="checkbox" /><span>agreed</span></label>'
  const box = document.querySelector('input')!
  // The browser answers a tap on the label with a click on the input. That click has to pass, or
  // the box would stay empty.
  tap('span', 1000)
  expect(box.checked).toBe(true)
  tap('span', 150)
  expect(box.checked).toBe(true)
  tap('input', 1000)
  tap('input', 150)
  expect(box.checked).toBe(false)
})
