/*
 * Serves one constant SVG, the sample shop's front. Shapes are painted in the order of the markup,
 * so later ones cover earlier ones: the window posts must follow the car to stand in front of it,
 * and the sign's text is written twice, first blurred as a glow and then sharp.
 */
import { defineDrawings } from '../drawing'

/**
 * Outline of the car, 250 units wide. Scaled by 1.42 and moved to x 190, it spans 190 to 545 and
 * fits into the window from 100 to 640. The arcs end 0.1 below their start, because SVG skips an
 * arc whose ends coincide.
 */
const car =
  'M0 58c4-16 22-20 46-23C66 14 92 4 128 4c36 0 58 12 78 29 22 3 40 8 44 25v14H0z M44 72a20 20 0 1 1 0 .1z M206 72a20 20 0 1 1 0 .1z'

/** The front of the sample shop at dusk, with a car in the window. */
const front = `<svg xmlns="http://www.w3.org/2000/svg" width="960" height="640" viewBox="0 0 960 640">
  <linearGradient id="sky" x2="0" y2="1"><stop stop-color="#131c2c"/><stop offset="1" stop-color="#3c3a4c"/></linearGradient>
  <linearGradient id="room" x2="0" y2="1"><stop stop-color="#ffe7bd"/><stop offset="1" stop-color="#b98a52"/></linearGradient>
  <linearGradient id="street" x2="0" y2="1"><stop stop-color="#4b4034"/><stop offset="1" stop-color="#15161a"/></linearGradient>
  <filter id="glow" x="-20%" y="-60%" width="140%" height="220%"><feGaussianBlur stdDeviation="13"/></filter>
  <rect width="960" height="640" fill="url(#sky)"/>
  <path d="M0 120H120V40H250V150H700V70H860V130H960V520H0z" fill="#10151f"/>
  <rect y="500" width="960" height="140" fill="url(#street)"/>
  <rect x="70" y="150" width="820" height="360" fill="#24282c"/>
  <rect x="100" y="262" width="540" height="238" fill="url(#room)"/>
  <rect x="670" y="262" width="190" height="238" fill="url(#room)" opacity=".8"/>
  <path d="M100 330h540M670 330h190" stroke="#fff3da" stroke-width="3" opacity=".5"/>
  <g transform="translate(190 372) scale(1.42)"><path d="${car}" fill="#6d1f2a"/>
    <path d="M70 34c14-14 32-20 56-20v20zM134 14c26 0 42 8 56 20h-56z" fill="#1d2126"/>
    <circle cx="44" cy="74" r="17" fill="#15171a"/><circle cx="206" cy="74" r="17" fill="#15171a"/>
    <circle cx="44" cy="74" r="9" fill="#a9b0b8"/><circle cx="206" cy="74" r="9" fill="#a9b0b8"/></g>
  <path d="M280 262v238M460 262v238M765 262v238" stroke="#24282c" stroke-width="7"/>
  <rect x="100" y="172" width="760" height="70" rx="6" fill="#15181b"/>
  <g fill="#d6f29b" font-family="'PingFang SC','Noto Sans CJK SC','Noto Sans SC','Microsoft YaHei',sans-serif" font-size="46" font-weight="600" letter-spacing="14" text-anchor="middle">
    <text x="487" y="224" filter="url(#glow)" opacity=".8">星途汽车改装</text><text x="487" y="224">星途汽车改装</text></g>
  <path d="M110 512h520l60 128H60zM676 512h180l50 128H700z" fill="#ffd591" opacity=".14"/>
</svg>`

export default defineDrawings([
  {
    pattern: /^uploads\/images\/shop\/front\.svg$/,
    // Needs neither renderer nor cache, since the markup is fixed when the module loads.
    draw: () => async () => ({ body: Buffer.from(front), type: 'image/svg+xml' }),
  },
])
