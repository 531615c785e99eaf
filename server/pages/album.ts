/*
 * Answers with one HTML page of photos that scroll sideways. The handler checks the album id and
 * the session, then pairs each angle with a color scheme, and finally fills the markup with the
 * resulting pictures and titles. The angle list alone sets the number and order of the pages.
 */
import { definePages } from '../endpoint'
import { albums, schemePhoto } from '../endpoints/home'
import { html } from '../html'
import { accountOf } from '../sessions'
import { findScheme } from '../shop/plans'

const angles = ['seats', 'cockpit', 'wheel', 'rear', 'seat', 'floor']
/** Ids of the color schemes that each album shows by turns. */
const schemes: Record<number, number[]> = {
  1: [1010101, 1010102, 1010103],
  2: [1110101, 1110102, 1110103],
}

/** The e-album that the home page opens. Customers swipe through its pages; the edge of the next one is visible. */
export default definePages({
  'GET album/samples/double-page/index.html'({ query, collection }) {
    // Query values are text, so the id is compared as text. Without an id in the query, get
    // returns null, which equals no string.
    const album = albums.find(({ id }) => String(id) === query.get('id'))
    // An unknown album and a session without an account get the same answer, whose text names both
    // causes.
    if (!album || !accountOf(collection, query.get('sessionKey')))
      return { status: 403, body: '<!doctype html><meta charset="utf-8"><p>画册不存在或登录已失效</p>' }
    const pages = angles.map((angle, i) => {
      // The remainder repeats the three schemes over the six angles, so each appears twice. In
      // album 1, "seat" has index 4, and 4 % 3 = 1 picks 1010102. Each album id needs an entry of
      // three schemes here, because the "!" only silences the type check.
      const scheme = schemes[album.id]![i % 3]!
      // The leading slash makes the browser resolve the picture from the root, not from the folder
      // of this page.
      return {
        picture: `/${schemePhoto(scheme, angle, '1600x1000')}`,
        title: findScheme(scheme)?.title ?? '',
      }
    })
    return {
      body: html`<!doctype html>
        <html lang="zh-Hans">
          <meta charset="utf-8" />
          <meta name="viewport" content="width=device-width, initial-scale=1" />
          <title>${album.title}</title>
          <style>
            body {
              margin: 0;
              height: 100vh;
              background: #0d0d0d;
              color: #e4e4e4;
              font:
                16px system-ui,
                sans-serif;
            }
            main {
              display: flex;
              box-sizing: border-box;
              height: 100%;
              padding: 0 6vw;
              overflow: auto hidden;
              scroll-snap-type: x mandatory;
              scrollbar-width: none;
            }
            figure {
              display: grid;
              flex: none;
              grid-template-rows: 1fr auto;
              gap: 2vh;
              box-sizing: border-box;
              width: 100%;
              height: 100%;
              margin: 0;
              padding: 5vh 1.5vw 9vh;
              scroll-snap-align: center;
              text-align: center;
            }
            img {
              width: 100%;
              height: 100%;
              min-height: 0;
              object-fit: contain;
            }
            footer {
              position: fixed;
              inset: auto 0 2vh;
              text-align: center;
              color: #999;
              pointer-events: none;
            }
          </style>
          <main>
            ${pages.map(
              ({ picture, title }) =>
                html`<figure>
                  <img src="${picture}" alt="" loading="lazy" />
                  <figcaption>${title}</figcaption>
                </figure>`,
            )}
          </main>
          <footer>${album.title} · 共 ${pages.length} 页，左右滑动翻页</footer>
        </html>`.text,
    }
  },
})
