/*
 * Walks from the home of the app to each kind of editor by touch and checks that the expected
 * colour appears on screen. Each entry of the table becomes a test, which signs in, opens the app
 * and hands a `walker` to the entry's `walk`. Some editors run in a web page inside an iframe and
 * are operated with `edit`, others belong to the app itself and need just `tap`.
 */
import type { Page } from '@playwright/test'
import { expect, LOADING_MS, test } from './app'
import { type ColorName, expectColor } from './colors'

function walker(page: Page) {
  // Takes a function, so that the place is looked up again for each tap. Names are tapped in
  // order, and the first match is used if several buttons share a name.
  const taps =
    (place: () => Pick<Page, 'getByRole'>) =>
    async (...names: (string | RegExp)[]) => {
      for (const name of names)
        await place().getByRole('button', { name, exact: true }).first().tap({ timeout: LOADING_MS })
    }
  const editor = () => page.frameLocator('iframe.web-view').last()
  return {
    editor,
    tap: taps(() => page),
    /** Taps buttons in the web page of the editor. */
    edit: taps(editor),
    /** Selects a card with the first tap and opens its car with the second. */
    async openCard(title: string | RegExp) {
      const card = page.getByRole('button', { name: title })
      await card.tap()
      // Wait until the card is expanded, because the second tap opens the car only on a selected
      // card.
      await expect(card).toHaveAttribute('aria-expanded', 'true')
      await card.tap()
    },
    sees: (color: ColorName) => expectColor(page, color),
  }
}

interface EditorEntry {
  /** Phone number of the sample account whose home has the tile. */
  phone?: string
  walk(at: ReturnType<typeof walker>): Promise<void>
}

/**
 * For editors whose buttons are in the app itself: the last name is the choice that must bring the
 * colour.
 */
const ofStills = (color: ColorName, ...names: string[]): EditorEntry => ({
  async walk({ tap, sees }) {
    await tap(...names)
    await sees(color)
  },
})

/** For each kind of editor, the taps that lead there from the home. */
const editorEntries: Record<string, EditorEntry> = {
  'a car from outside': {
    async walk({ tap, editor, edit, sees }) {
      await tap('外观改色', /X6 2025款/)
      // The list of brands is open at the first start.
      await editor().getByRole('option').first().tap()
      await edit('赤陶红')
      await sees('terracotta')
    },
  },
  'a car from outside and inside': {
    async walk({ tap, openCard, edit, sees }) {
      await tap('内外一体')
      await openCard(/\bTE/)
      await edit('赤陶红')
      await sees('terracotta')
      await edit('内饰', '配色 2')
      await sees('wine')
    },
  },
  'the inside of a car': {
    async walk({ tap, edit, sees }) {
      await tap('内饰 VR 定制', '岸澜', /TE 2026款/)
      await edit('配色 2')
      await sees('wine')
    },
  },
  'a business van, its inside and back': {
    phone: '13800000151',
    // Terracotta is checked again at the end, to show that the colour chosen outside survives the
    // visit to the inside.
    async walk({ tap, openCard, edit, sees }) {
      await tap('商务车')
      await openCard('V7')
      await edit('颜色 6')
      await sees('terracotta')
      await edit('内饰', '配色 2')
      await sees('wine')
      await edit('回到外观')
      await sees('terracotta')
    },
  },
  'the aviation seat of the card': {
    phone: '13800000151',
    async walk({ tap, edit, sees }) {
      await tap('航空座椅', '星航电动腿托')
      await edit('座椅版型')
      await sees('brown')
    },
  },
  'seat covers': ofStills('wine', '座舱精品', '座套定制', '选择方案', '酒红 · 曜石黑'),
  'steering-wheel covers': ofStills('wine', '座舱精品', '方向盘套', '选择方案', '酒红'),
  'floor mats': ofStills('tan', '脚垫定制', '360脚垫', '选择方案', '燕麦米 · 驼色'),
  'a whole interior': ofStills('wine', '座舱精品', '整装方案', '选择方案', '酒红 · 曜石黑'),
}

for (const [what, { phone, walk }] of Object.entries(editorEntries))
  test(`a tile of the home leads to ${what}`, async ({ page, signIn, openApp }) => {
    await signIn(page, phone)
    await openApp(page)
    await walk(walker(page))
  })
