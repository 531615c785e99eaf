/*
 * Draws the feature tiles of the home page as SVG. The name in the requested path selects a title
 * and an icon. The icon is rendered to markup twice, as a large faint watermark and as a small
 * green symbol, and both go into a template with the title.
 */
import { Armchair, CarFront, Footprints, LayoutGrid, LifeBuoy, Package, Palette, Rotate3d } from '@lucide/vue'
import { type Component, h } from 'vue'
import { renderToString } from 'vue/server-renderer'
import type { Content } from '../send'

const tiles: Record<string, [title: string, icon: Component]> = {
  vr: ['内饰 VR 定制', Rotate3d],
  foot: ['脚垫定制', Footprints],
  interior: ['座舱精品', LayoutGrid],
  seat: ['座套定制', Armchair],
  wheel: ['方向盘套', LifeBuoy],
  package: ['整装方案', Package],
  exterior: ['外观改色', Palette],
  combined: ['内外一体', CarFront],
}

/** A feature tile of the home, lettering included. */
export async function drawMenuTile(path: string): Promise<Content | null> {
  const name = /^appimg\/menu_(\w+)\.svg$/.exec(path)?.[1] ?? ''
  // `hasOwn` is needed because the pattern also admits names such as `constructor`, which a plain
  // lookup would find on the prototype.
  const tile = Object.hasOwn(tiles, name) && tiles[name]
  if (!tile) return null
  const [title, icon] = tile
  // With `absoluteStrokeWidth`, strokes keep their width at every icon size: for size 132, a width
  // of 5 becomes 5 * 24 / 132 = 0.9 in the icon's own grid of 24 units.
  const draw = (x: number, y: number, size: number, more: object) =>
    renderToString(h(icon, { x, y, size, absoluteStrokeWidth: true, ...more }))
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="472" height="280" viewBox="0 0 236 140">
  <defs>
    <linearGradient id="ground" x2=".6" y2="1"><stop stop-color="#34383b"/><stop offset="1" stop-color="#17181a"/></linearGradient>
    <radialGradient id="glow" cx=".85" cy="1.05" r=".8"><stop stop-color="#a3c95a" stop-opacity=".28"/><stop offset="1" stop-color="#a3c95a" stop-opacity="0"/></radialGradient>
  </defs>
  <rect width="236" height="140" fill="url(#ground)"/>
  <rect width="236" height="140" fill="url(#glow)"/>
  ${await draw(128, 36, 132, { color: '#ffffff', opacity: 0.07, strokeWidth: 5 })}
  ${await draw(18, 20, 32, { color: '#a3c95a', strokeWidth: 2 })}
  <text x="18" y="116" fill="#fff" font-size="20" font-weight="600" font-family="'PingFang SC','Noto Sans CJK SC','Noto Sans SC','Microsoft YaHei',sans-serif">${title}</text>
</svg>`
  return { body: Buffer.from(svg), type: 'image/svg+xml' }
}
