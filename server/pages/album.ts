import { albums } from '../endpoints/home'
import { definePages } from '../endpoint'
import { accountOf } from '../sessions'

const sheets = ['cover', 'seat', 'floor', 'wheel', 'door', 'end']

/** The e-album that the home shows: a book of double pages, turned by a tap or a swipe. */
export default definePages({
  'GET album/samples/double-page/index.html'({ query, collection }) {
    const album = albums.find(({ id }) => String(id) === query.get('id'))
    if (!album || !accountOf(collection, query.get('sessionKey')))
      return { status: 403, body: '<!doctype html><meta charset="utf-8"><p>画册不存在或登录已失效</p>' }
    const pictures = sheets.map((sheet) => `/appimg/album_${album.id}_${sheet}.jpg`)
    return {
      body: `<!doctype html>
<html lang="zh-Hans">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${album.title}</title>
<style>
  body { margin: 0; height: 100vh; background: #0d0d0d; color: #e4e4e4; font: 16px system-ui, sans-serif }
  main { display: flex; height: 100%; overflow: auto hidden; scroll-snap-type: x mandatory; scrollbar-width: none }
  figure { flex: none; box-sizing: border-box; width: 100%; height: 100%; margin: 0; padding: 5vh 6vw 9vh; scroll-snap-align: center }
  img { width: 100%; height: 100%; object-fit: contain }
  footer { position: fixed; inset: auto 0 2vh; text-align: center; color: #999; pointer-events: none }
</style>
<main>${pictures.map((address) => `<figure><img src="${address}" alt="" loading="lazy"></figure>`).join('')}</main>
<footer>${album.title}</footer>
</html>`,
    }
  },
})
