import type { Page } from '@playwright/test'

/** A tablet that can't draw in 3D. */
export const withoutGraphics = (page: Page) =>
  page.addInitScript(() => {
    const { getContext } = HTMLCanvasElement.prototype
    HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, kind: '2d') {
      return kind === '2d' ? getContext.call(this, kind) : null
    } as typeof getContext
  })

/** Tablets take the graphics card's memory away from an app in the background, and give it back later. */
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
