import type { Directive } from 'vue'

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
