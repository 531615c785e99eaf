/*
 * Serves the pages behind shared links to modified cars. A script moves the part after the last
 * "/" of the hash into the path, and the browser then requests one of the two pages below. One
 * reads the built-in cases, the other a stored share.
 */
import { definePages, type PageRequest } from '../endpoint'
import { cases } from '../endpoints/cases'
import { shares } from '../endpoints/share'
import { html, phonePage } from '../html'
import { picturePage } from './customer'

interface SharedCase {
  shopInfo: { name: string; phone: string }
  demoInfo: { img: string; title: string }
}

const notFoundPage = {
  status: 404,
  body: phonePage('案例不存在', html`<p class="middle quiet">案例不存在</p>`),
}

/** Web pages on which customers see modified cars. Their links name the page behind "#", which browsers don't send, so a script redirects. */
export default definePages({
  'GET demoShare/': () => ({
    body: `<!doctype html><meta charset="utf-8"><script>
      location.replace('/demoShare/' + location.hash.split('/').pop())
    </script>`,
  }),

  'GET demoShare/caseDetail'({ query }) {
    // Text that isn't a number becomes NaN, which matches no case and leads to the 404 page.
    const found = cases[Number(query.get('case_id'))]
    if (!found) return notFoundPage
    const { title, cover_url, images_url } = found
    // The cover comes first and is filtered out of the other pictures, so that it doesn't appear
    // twice.
    return {
      body: phonePage(
        title,
        html`<img class="look" src="/${cover_url}" alt="" />
          <header><h1>${title}</h1></header>
          ${images_url
            .filter((path) => path !== cover_url)
            .map((path) => html`<img class="look" src="/${path}" alt="" />`)}`,
      ),
    }
  },

  'GET demoShare/index'(request: PageRequest) {
    const share = shares(request).get(String(request.query.get('share_id')))
    // An unknown share is read as an empty object. Both fields are then undefined, and the check
    // below answers with 404.
    const { demoInfo, shopInfo } = JSON.parse(share?.content ?? '{}') as Partial<SharedCase>
    if (!demoInfo || !shopInfo) return notFoundPage
    // This can still answer with 404: picturePage accepts only pictures under /uploads/images/.
    return picturePage(
      demoInfo.title,
      demoInfo.img,
      html`<header><h1>${demoInfo.title}</h1></header>
        <footer>
          <span>${shopInfo.name}</span><a class="button" href="tel:${shopInfo.phone}">联系门店</a>
        </footer>`,
    )
  },
})
