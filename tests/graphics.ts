import type { Page } from '@playwright/test'

/** Simulates a tablet without WebGL. */
export const withoutWebGl = (page: Page) =>
  page.addInitScript(() => {
    const { getContext } = HTMLCanvasElement.prototype
    HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, kind: '2d') {
      return kind === '2d' ? getContext.call(this, kind) : null
    } as typeof getContext
  })

/** Simulates the loss and restoring of the WebGL context, which happens to apps in the background. */
export const loseContext = (page: Page) =>
  page.evaluate(async () => {
    const canvas = document.querySelector('canvas')!
    const loss = canvas.getContext('webgl2')!.getExtension('WEBGL_lose_context')!
    const lost = new Promise((resolve) =>
      canvas.addEventListener('webglcontextlost', () => setTimeout(resolve)),
    )
    loss.loseContext()
    await lost
    loss.restoreContext()
  })
