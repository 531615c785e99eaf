import type { Directive } from 'vue'

const listeners = new WeakMap<HTMLElement, (event: PointerEvent) => void>()

/**
 * Directive that calls a function when staff touch anything outside the element. The function receives the touched
 * element:
 *
 *     <div v-if="isOpen" v-touch-outside="close">
 */
export const vTouchOutside: Directive<HTMLElement, (touched: Element) => unknown> = {
  mounted(element, { value }) {
    const listener = ({ target }: PointerEvent) => {
      if (target instanceof Element && !element.contains(target)) value(target)
    }
    listeners.set(element, listener)
    addEventListener('pointerdown', listener, true)
  },
  unmounted: (element) => removeEventListener('pointerdown', listeners.get(element)!, true),
}
