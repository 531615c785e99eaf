import type { Directive } from 'vue'

/** The second tap of two must not close what the first one opened. */
const DOUBLE_TAP_MS = 400

const handlers = new WeakMap<HTMLElement, () => unknown>()

/**
 * Taps on a mask itself, beside what lies on it, once it has been there for a moment:
 *
 *     <div v-if="isOpen" v-tap-beside="close" class="mask">
 */
export const vTapBeside: Directive<HTMLElement, () => unknown> = {
  mounted(mask, { value }) {
    const openedAt = performance.now()
    handlers.set(mask, value)
    mask.addEventListener('click', ({ target }) => {
      if (target === mask && performance.now() - openedAt > DOUBLE_TAP_MS) handlers.get(mask)?.()
    })
  },
  updated: (mask, { value }) => void handlers.set(mask, value),
}

const watching = new WeakMap<HTMLElement, (event: PointerEvent) => void>()

/**
 * Touches anywhere but on the element, which covers nothing else. The handler learns what was touched:
 *
 *     <div v-if="isOpen" v-touch-elsewhere="close">
 */
export const vTouchElsewhere: Directive<HTMLElement, (touched: Element) => unknown> = {
  mounted(element, { value }) {
    const tell = ({ target }: PointerEvent) => {
      if (target instanceof Element && !element.contains(target)) value(target)
    }
    watching.set(element, tell)
    addEventListener('pointerdown', tell, true)
  },
  unmounted: (element) => removeEventListener('pointerdown', watching.get(element)!, true),
}
