import type { Component } from 'vue'
import type { RegisteredPage } from '@/kit'
import Launch from './index/init.vue'

/** Every page of the app, the first one first. */
const routes = [
  'pages/index/init',
  'pages/v2/index',
  'pages/brand/index',
  'pages/brand/user',
  'pages/sg/deep',
  'pages/sg/deep_model',
  'pages/v2/indexDeduza',
  'pages/lchn/index',
  'pages/shlg/index',
  'pages/shlg/user',
  'pages/shlg/appearance_list',
  'pages/chyu/index',
  'pages/chyu/user',
  'pages/chyu/appearance_list',
  'pages/lsui/index',
  'pages/lsui/user',
  'pages/lsui/appearance_list',
  'pages/v2/webView',
  'pages/v2/webViewSwc',
  'pages/v2/fileDemo',
  'pages/v2/swcBrand',
  'pages/v2/swcBrandBenz',
  'pages/v2/swcShuoling',
  'pages/v2/inOutRefit',
  'pages/v2/inOutRefit2',
  'pages/v2/appearance_inToOut',
  'pages/v2/appearance_list',
  'pages/v2/appearance_share_inToOut',
  'pages/v2/swcBrandShow',
  'pages/v2/share',
  'pages/v2/planShare',
  'pages/chyu/planShare',
  'pages/v2/appearance_share',
  'pages/v2/appearance_share_2',
  'pages/v2/caseDetails',
  'pages/v2/schemeDetails',
  'pages/v2/seatDetail',
  'pages/v2/seatDetail_2',
  'pages/v2/steeringWheel',
  'pages/v2/steeringWheel_2',
  'pages/v2/optimization',
  'pages/v2/foot',
  'pages/v2/footMat',
  'pages/v2/footMat_old',
  'pages/v2/foot_2',
  'pages/v2/foot_xu',
  'pages/v2/foot_cut',
  'pages/v2/footSort',
  'pages/v2/menuSort',
  'pages/v2/vrInterior',
  'pages/v2/vrSeatCar',
  'pages/v2/vrInteriorSwc',
  'pages/v2/vrInterior_test',
  'pages/v2/booksIframe',
  'pages/v2/orderList',
  'pages/v2/plansDownload',
  'pages/v2/videoCourse',
  'pages/user/index',
  'pages/user/index_2',
  'pages/user/userUpdate',
  'pages/v2/ConfirmLogin',
  'pages/vr/vr_plans',
  'pages/session/login',
  'pages/session/login_one',
  'pages/session/mapFrame',
  'pages/v2/appearance',
  'pages/v2/accordion',
  'pages/v2/paint_car',
  'pages/v2/paint_allcar',
  'pages/v2/accordion_tank',
  'pages/v2/accordionVR',
  'pages/common/interface',
]

const scrolls = new Set(['pages/v2/share', 'pages/common/interface'])

/** Loaded when they open, but for the launch page, which everybody waits for. */
const files = import.meta.glob<{ default: Component }>(['./**/*.vue', '!./index/init.vue'])

async function load(path: string): Promise<Component> {
  if (path === routes[0]) return Launch
  const file = files[`${path.replace('pages/', './')}.vue`] ?? files['./comingSoon.vue']!
  return (await file()).default
}

export const pages: RegisteredPage[] = routes.map((path) => ({
  path,
  load: () => load(path),
  scrolls: scrolls.has(path),
  isQuit: path === 'pages/index/init',
}))
