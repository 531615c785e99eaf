import type { FrameLocator, Page } from '@playwright/test'
import sharp from 'sharp'
import { expect, test } from './app'

type Colour = [red: number, green: number, blue: number]

interface Door {
  /** The sample account whose home has the tile. */
  phone?: string
  tile: string
  /** From the catalogue that the tile opens to the car, as staff tap. */
  enter(page: Page): Promise<void>
  /** Staff can begin. */
  ready(editor: FrameLocator): Promise<unknown>
  /** A place between the panels, and whether what stands there has the colour of what was tapped. */
  at: { x: number; y: number }
  shows(colour: Colour): boolean
}

/** Every kind of editor, from the home's tile on: the steps between two pages are walked, not only the pages. */
const doors: Record<string, Door> = {
  'a car from outside': {
    tile: '外观改色',
    enter: (page) => page.getByRole('button', { name: /S7 2026款/ }).tap(),
    async ready(editor) {
      // The list of brands stands open at the first start.
      await editor.getByRole('option').first().tap()
      await editor.getByRole('button', { name: '赤陶红', exact: true }).tap()
    },
    at: { x: 700, y: 420 },
    shows: ([red, green, blue]) => red > green * 1.5 && red > blue * 1.5,
  },
}

async function colourAt(page: Page, { x, y }: Door['at']): Promise<Colour> {
  const clip = { x: x - 20, y: y - 20, width: 40, height: 40 }
  const { channels } = await sharp(await page.screenshot({ clip })).stats()
  return channels.slice(0, 3).map(({ mean }) => Math.round(mean)) as Colour
}

for (const [what, { phone, tile, enter, ready, at, shows }] of Object.entries(doors))
  test(`a tile of the home leads to ${what}`, async ({ page, signIn, openApp }) => {
    await signIn(page, phone)
    await openApp(page)
    await page.getByRole('button', { name: tile }).tap()
    await enter(page)
    const editor = page.frameLocator('iframe.web-view')
    await ready(editor)
    await expect(async () => {
      const colour = await colourAt(page, at)
      expect(shows(colour), `the colour ${colour.join(', ')}`).toBe(true)
    }).toPass({ timeout: 120_000 })
  })
