/*
 * Ends the sessions on the server while an editor is open and checks what signing in again leads
 * to. The same account returns to its look, and another account gets a fresh home page. The open
 * editor learns of the ended session through its next request, which is why each test taps
 * something after `endSessions`.
 */
import type { Page } from '@playwright/test'
import { expect, isOpen, LOADING_MS, test } from './app'
import { expectColor } from './colors'

const button = (page: Pick<Page, 'getByRole'>, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).first()

/** Signs in on the page that opened above the editor. The server's message is visible there. */
async function signInAgain(page: Page, phone: string) {
  await isOpen(page, 'pages/session/login')
  await expect(page.getByText('请先登录')).toBeVisible()
  await page.getByText('我同意沐岚车改HD的').tap()
  await page.getByPlaceholder('手机号').fill(phone)
  await page.getByPlaceholder('验证码').fill('123456')
  await button(page, '登录').tap()
}

test('after a session has ended and staff sign in again, the interior look is still there', async ({
  page,
  shop,
  signIn,
  openApp,
}) => {
  await signIn(page)
  await openApp(page)
  for (const name of ['内饰 VR 定制', '岸澜', /TE 2026款/]) await button(page, name).tap()
  const editor = page.frameLocator('iframe.web-view')
  const scheme = button(editor, '配色 2')
  await scheme.tap({ timeout: LOADING_MS })
  await expectColor(page, 'wine')

  await shop.endSessions()
  await button(editor, '展开').tap()
  await button(editor, '清单').tap()
  await isOpen(page, 'pages/session/login')
  await page.goBack()
  await expect(page.getByText('再按一次退出应用')).toBeVisible()
  // The event goes straight to the button, because the sign-in page lies above the editor and
  // would catch a real tap. This repeats the refused request while staff are signing in.
  await button(editor, '清单').dispatchEvent('click')
  await signInAgain(page, '13800000001')
  await isOpen(page, 'pages/v2/webView')
  // No sign-in page may remain, not even one from the repeated request.
  await expect(page.locator('[data-route="pages/session/login"]')).toHaveCount(0)
  await expect(scheme).toHaveAttribute('aria-pressed', 'true')
  await expectColor(page, 'wine')
  await button(editor, '清单').tap()
  await isOpen(page, 'pages/v2/share')
})

test('signing in with another account opens the home instead of the previous look', async ({
  page,
  shop,
  signIn,
  openApp,
}) => {
  await signIn(page)
  await openApp(page)
  for (const name of ['座舱精品', '座套定制', '选择方案', '酒红 · 曜石黑']) await button(page, name).tap()
  await expectColor(page, 'wine')
  await shop.endSessions()
  await button(page, '更多功能').tap()
  await button(page, '分享定制效果').tap()
  // The editor stays open below the sign-in page.
  await isOpen(page, 'pages/session/login')
  await expect(page.locator('.covered[data-route="pages/v2/seatDetail"]')).toHaveCount(1)
  await signInAgain(page, '13800000002')
  await isOpen(page, 'pages/v2/index')
  // One page in total means that the first account's editor is gone too, not just covered by the
  // home page.
  await expect(page.locator('[data-route]')).toHaveCount(1)
})
