import type { Page } from '@playwright/test'

/** Simulates a tablet without WebGL. */
export const withoutWebGl = (page: Page) =>
  page.addInitScript(() => {
    const { getContext } = HTMLCanvasElement.prototype
    HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, kind: '2d') {
      return kind === '2d' ? getContext.call(this, kind) : null
    } as typeof getContext
  })

/** Drops the WebGL context, as tablets do while the app is in the background. Returns a function that restores it. */
export async function dropContext(page: Page): Promise<() => Promise<void>> {
  const loss = await page.evaluateHandle(async () => {
    const canvas = document.querySelector('canvas')!
    const loss = canvas.getContext('webgl2')!.getExtension('WEBGL_lose_context')!
    const lost = new Promise((resolve) =>
      canvas.addEventListener('webglcontextlost', () => setTimeout(resolve)),
    )
    loss.loseContext()
    await lost
    return loss
  })
  return () => loss.evaluate((loss) => loss.restoreContext())
}

export const loseContext = async (page: Page) => (await dropContext(page))()
