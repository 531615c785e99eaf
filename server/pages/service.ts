import { definePages } from '../endpoint'
import { html, phonePage } from '../html'
import { scanCodePng } from '../pictures/scanCode'

/** Customer service: the QR code that the app shows, and the page that it opens. */
export default definePages({
  'GET appimg/wxkfQrcode.png': async ({ origin }) => ({
    type: 'image/png',
    body: await scanCodePng(`${origin}/share_web/service.html`),
  }),

  'GET share_web/service.html': () => ({
    body: phonePage(
      '沐岚车改客服',
      html`
        <section class="middle">
          <h1>沐岚车改客服</h1>
          <p class="quiet">每天 9:00 至 18:00</p>
        </section>
        <a class="button" href="tel:4000000000">拨打 400-000-0000</a>
      `,
    ),
  }),
})
