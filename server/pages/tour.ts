import { definePages } from '../endpoint'

/** Showroom tour. One car of the catalogue opens it. */
export default definePages({
  'GET Box/index.html': () => ({
    body: `<!doctype html>
<html lang="zh-Hans">
  <meta charset="utf-8">
  <meta name="viewport" content="width=device-width, initial-scale=1">
  <title>展厅漫游</title>
  <style>
    body { margin: 0; height: 100vh; overflow: hidden; background: #0d0d0d; color: #fff; font-family: sans-serif }
    img { position: absolute; inset: 0; width: 100%; height: 100%; object-fit: cover; animation: drift 20s ease-in-out infinite alternate }
    h1 { position: absolute; bottom: 6vh; left: 5vw; margin: 0; font-size: 4vw; font-weight: 500; text-shadow: 0 1px 12px #000 }
    @keyframes drift { to { transform: scale(1.12) } }
  </style>
  <img src="/appimg/indexBanner.jpg" alt="">
  <h1>沐岚展厅漫游</h1>
</html>`,
  }),
})
