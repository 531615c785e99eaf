/**
 * Every endpoint of the API server, once. The app client, the web client and the sample shop are built from
 * this list; what an endpoint answers stands in `Answers` under the same name.
 */

import type { Body } from './answers'

type Id = number | string

/** What one call sends, made from the arguments of the endpoint function. */
export interface Sent {
  /** Takes the place of ":id" in the path. */
  id?: Id
  body?: object
  /** Appended to the address. */
  query?: object
}

type ArgumentRule = (...args: never[]) => Sent

export interface Endpoint {
  /** The endpoint's name unless given. Addresses are made from it by `apiAddress`. */
  path?: string
  /** App pages post unless told otherwise here; web pages always post. */
  method?: 'GET'
  /** How app pages call it; absent when their table doesn't hold it. */
  app?: ArgumentRule
  /** The same for web pages. */
  web?: ArgumentRule
  /** Where the two sides ask different addresses under one name. */
  webPath?: string
  /** Client options of the app side. They stay in force for later calls. */
  options?: { loading?: boolean; message?: boolean }
}

/** The caller's record goes out whole. */
const record = (body?: object): Sent => ({ body })
/** Nothing goes out, whatever the caller passes. */
const nothing = (..._ignored: unknown[]): Sent => ({})
const byId = (id: Id): Sent => ({ id })
const byIdWithRecord = (id: Id, body?: object): Sent => ({ id, body })
/** Arguments become the named members of the body, in order. */
const members =
  <const Names extends readonly string[]>(...names: Names) =>
  (...values: { [I in keyof Names]: unknown }): Sent => ({
    body: Object.fromEntries(names.map((name, i) => [name, values[i]])),
  })

const quiet = { loading: false, message: false }

export const endpoints = {
  // Launch, update and sign-in
  getTimestamp: { app: nothing },
  checkSession: { app: members('sessionKey'), options: quiet },
  checkUpdate: { app: record, options: quiet },
  checkUpdate2: { app: record, options: quiet },
  getAppTpl: { app: record },
  login: { app: record },
  register: { app: record },
  sendSms: { app: record },
  checkSms: { app: record },
  qrcodeIsOn: { app: nothing },
  requestQrcode: { app: record },
  checkQrcode: { app: record },
  getAuthUserPhone: { app: nothing },

  // Account and store centre
  userInfo: { app: record, web: record },
  userInfoUpdate: { app: record },
  userInfoQrcode: { app: record },
  userVerify: { app: record },
  userResetVerify: { app: record },
  agentInfo: { app: record },
  orderPlist: { path: 'order/plist', app: record },
  orderCancel: { path: 'order/cancel', app: record },
  removeAccount: { app: record },
  logout: { app: nothing },
  feedback: { app: record },
  getColumnAuth: { app: nothing },
  getArea: { app: nothing },

  // Home and catalogues
  getAppTpl2: { app: record },
  getBanner: { app: members('type'), options: { loading: false } },
  getAlbumList: { app: members('type', 'page') },
  getCases: { app: record },
  getTags: { app: record },
  checkLocation: { app: nothing },
  getVrBrand: { app: record, web: record },
  getVrDiyImgs: { app: record },
  getCars: { path: 'appearance/getCars', app: nothing },
  getAppearanceBrand: { path: 'appearance/cars', app: nothing },
  getCarList: { path: 'busy/getCarList', app: nothing },
  getLchnCars: { path: 'lchn/cars', app: (..._ignored: unknown[]) => ({ body: {} }) },
  getBrand: { app: members('data') },
  getSeatBrand: { app: record },
  getBrandDetail: { path: 'getBrandDetail/:id', method: 'GET', app: byId },
  getCar: { path: 'getCar/:id', app: byIdWithRecord },
  getVrCar: { path: 'getVrCar/:id', app: byIdWithRecord },
  getSeatCar: { path: 'getSeatCar/:id', app: byIdWithRecord },
  getHotCar: {
    path: 'getCar/:id',
    app: (id: Id, type: unknown, hot: unknown) => ({ id, body: { type, hot } }),
  },
  getYear: { app: members('car_id') },
  getInterior: { path: 'getInterior/:id', method: 'GET', app: byId },
  getProduct: {
    app: (brand_id: unknown, type: unknown, car_id: unknown, year_id: unknown) => ({
      body: { brand_id, car_id, year_id, type },
    }),
  },
  getProductDetail: {
    path: 'getProductDetail/:id',
    method: 'GET',
    app: byId,
    webPath: 'busy/getProductDetail',
    web: record,
  },
  getView: { path: 'getView/:id', method: 'GET', app: byId },
  getStyle: { path: 'getStyle/:id', method: 'GET', app: byId },
  getSwProduct: { path: 'getProduct', app: record },
  getSwInterior: { path: 'getInterior/:id', app: byId },
  getVrs: { path: 'getVrs/:id', app: byId },
  getVr: { app: record },

  // Business vans
  getMpvCars: { app: nothing, web: nothing },
  getMpvProductCars: { app: nothing },
  getMpvPlans: { app: record, web: record },
  getMpvColors: { app: record, web: record },
  getMpvClass: { app: record },
  getMpvClassTree: { web: record },
  getMpvCarData: { web: record },
  getMpvAttrColorGroup: { web: record },

  // Interior VR
  getVrPlan: { app: record, web: record },
  getVrPlanTest: { app: record, web: record },
  getVrColors: { app: record, web: record },
  getVrPartsAndOthers: { app: record, web: record },
  getVrAttrs: { app: record, web: record },
  getVrViews: { web: record },
  getHue: { web: record },
  getPlanHue: { app: record, web: record },
  getPlanHue2: { web: record },

  // The account's own plans and colours
  getUserResource: { web: record },
  createUserPlan: { web: record },
  editUserPlan: { web: record },
  getUserPlans: { web: record },
  getUserPlanColors: { web: record },
  createUserPlanColor: { web: record },
  editUserPlanColor: { web: record },
  delectUserPlan: { web: record },
  deleteUserPlan: { web: record },
  deleteUserPlanColor: { web: record },
  setTopUserPlan: { web: record },

  // Aviation seats
  getAviationCars: { path: 'aviation/getCars', app: nothing, web: nothing },
  getAviationCommodities: { path: 'aviation/getCommodities', app: record, web: record },
  getAviationInterior: { path: 'aviation/getInterior', app: record, web: record },
  getAviationInteriors: { path: 'aviation/getInteriors', app: record, web: record },
  getAviationPlans: { path: 'aviation/getPlans', app: record, web: record },
  getAviationColors: { path: 'aviation/getColors', app: record, web: record },
  getAviationAttrs: { path: 'aviation/getAttrs', app: record, web: record },

  // Exterior
  getMenuTypes: { path: 'appearance/menuTypes', app: nothing, web: record },
  getParts: { path: 'appearance/parts', app: nothing, web: nothing },
  getBrands: { path: 'appearance/brands', app: nothing, web: record },
  getProducts: { path: 'appearance/products', app: nothing, web: record },
  getProductsV2: { path: 'appearance/products/v2', web: record },
  productParts: { path: 'appearance/productParts', web: record },
  findRelation: { path: 'appearance/findRelation', app: record, web: record },
  getScenes: { path: 'appearance/scenes', web: nothing },
  colorMix: { path: 'appearance/colorMix', web: record },
  modelKeywords: { path: 'appearance/modelKeywords', web: record },
  realPhotos: { path: 'appearance/realPhotos', web: record },
  getFormula: { path: 'appearance/color/formula', web: record },
  getAppearancePlan: { web: record },
  getAppearanceColors: { web: record },

  // Deep modification
  getPlansByCarId: { path: 'busy/getPlansByCarId', web: record },
  getPlanDetail: { path: 'busy/getPlanDetail', web: record },
  getPlanColorDetail: { path: 'busy/getPlanColorDetail', web: record },
  getPartsByPlanId: { path: 'busy/getPartsByPlanId', web: record },
  getProductsByPlanIdAndPartId: { path: 'busy/getProductsByPlanIdAndPartId', web: record },
  getLabelsByPlanIdAndPartId: { path: 'busy/getLabelsByPlanIdAndPartId', web: record },
  getProductColors: { path: 'busy/getProductColors', web: record },
  getProductAccessoryAttr: { path: 'busy/getProductAccessoryAttr', web: record },

  // Floor and trunk mats
  getFootData: { app: nothing },
  getFootPlans: { app: record },
  getFootPlansTest: { app: record },
  getFootColors: { app: record },
  getFootAttrs: { app: record },
  getFootMaterial: { app: record },
  getFootImage: { app: record },
  getFootPlanParts: { app: record },
  getFootVrImgs: { app: record },
  showBlock: { app: record },
  showHighSide: { app: record },
  getTrunk: { app: nothing },
  getTrunkPlans: { app: record },
  getTrunkColors: { app: record },
  getTrunkAttrs: { app: record },

  // Mat designer
  getMatData: { path: 'mat/getData', app: nothing },
  getMatParts: { path: 'mat/getParts', app: nothing },
  getMatAttrs: { path: 'mat/getAttrs', app: record },
  getInitData: { path: 'custom/getInitData', app: record },
  getNextAttrs: { path: 'custom/getNextAttrs', app: nothing },
  saveNextAttrs: { path: 'custom/saveNextAttrs', app: record },
  getCustomAttrs: { path: 'custom/getAttrs', app: record },
  getCustomParts: { path: 'custom/getParts', app: nothing },
  getCustomPlans: { path: 'custom/getPlans', app: record },
  getCustomPlan: { path: 'custom/getPlan', app: record },
  createPlan: { path: 'custom/createPlan', app: record },
  editCustomPlan: { path: 'custom/editPlan', app: record },
  deleteCustomPlan: { path: 'custom/deletePlan', app: record },
  getCustomColor: { path: 'custom/getColor', app: record },
  createColor: { path: 'custom/createColor', app: record },
  autoCreateColor: { path: 'custom/autoCreateColor', app: record },
  editCustomColor: { path: 'custom/editColor', app: record },
  deleteCustomColor: { path: 'custom/deleteColor', app: record },
  getPlanSeriesList: { path: 'custom/getPlanSeriesList', app: record },
  getPlanSeries: { path: 'custom/getPlanSeries', app: record },
  createPlanSeries: { path: 'custom/createPlanSeries', app: record },
  editPlanSeries: { path: 'custom/editPlanSeries', app: record },
  getCustomAttr: { path: 'custom/getAttr', app: record },
  editCustomAttr: { path: 'custom/editAttr', app: record },

  // Seats, steering wheels and whole interiors
  getSeatData: { app: nothing },
  getSeatMaterial: { app: record },
  getSeatPlans: { app: record },
  getSeatColors: { app: record },
  getSeatAttrs: { app: record },
  getSteeringWheel: { app: nothing },
  getSteeringWheelPlans: { app: record },
  getSteeringWheelPlans2: { app: record },
  getSteeringWheelColors: { app: record },
  getSteeringWheelAttrs: { app: record },
  getShopData: { app: nothing },
  getShopPlans: { app: record },
  getShopColors: { app: record },
  getShopAttrs: { app: record },
  getShopMaterial: { app: record },
  getshopImage: { app: record },
  getPlanList: { path: 'inventory/get', app: record, web: record },

  // Prices
  priceType: { path: 'price/type', app: record, web: record },
  pricePart: { path: 'price/part', app: record, web: record },
  pricePlan: { path: 'price/plan', app: record, web: record },
  priceOptimum: { path: 'price/optimum', app: record, web: record },
  priceAppearance: { path: 'price/appearance', web: record },
  setPricePlan: { path: 'price/set', app: record, web: record },
  getPlansPrice: { app: record, web: record },
  setPlanPrice: { app: record, web: record },
  getMtlsPrice: { app: record, web: record },
  setMtlPrice: { app: record, web: record },
  getPrice: { path: 'getPrice/:id', app: byIdWithRecord },
  getPriceSet: { path: 'getPrice', app: members('style_id', 'material_id') },
  setPrice: { app: members('account', 'price_id') },

  // Shares, cases and plan downloads
  createShare: { app: record, web: record },
  editShare: { app: record, web: record },
  shareQrcode: { app: record, web: record },
  getShare: { app: record },
  getShareList: { app: record },
  deleteShare: { app: record },
  downloadPlans: { app: record },
  getTypePlans: { app: record },
  getCase: { path: 'getCase/:id', app: byId },
  casesCategory: { method: 'GET', app: nothing },

  // Pictures and archives. The app uploads pictures as a multipart form; archives are the whole body.
  base64ToImage: { app: record, web: record },
  upload: { web: record },
  receiveColorZip: {},
  receiveShareZip: {},

  // Orders
  makeOrder: { app: record },
  unipay: { app: record },
  orderCheck: { path: 'orderCheck/:id', app: byId, options: { loading: false } },
  orderDetail: { app: record },
  orderReceive: { path: 'orderReceive/:id', app: byId },
  deleteOrder: { app: record },
  payOffline: { app: record },
  getPayQrcode: { app: members('order_no', 'way') },
  getClientList: { app: (body?: object, query?: object) => ({ body, query }) },
  getClientOrder: { app: members('phone') },

  // Older product data
  getPattern: { path: 'getPattern/:id', app: byIdWithRecord },
  getBest: { app: record },
  getBestCombine: { path: 'getBest/:id', app: byIdWithRecord },
  getCombine: { app: record },
  getColor: { path: 'getColor/:id', app: byIdWithRecord },
  getBody: { path: 'getBody/:id', app: byIdWithRecord },
  getStereotype: { app: record },
  getWizard: { app: record },
  getAccessory: { app: members('type') },
  getSeries: { app: members('type') },
  getMaterial: { app: members('type') },
  getProMaterial: { path: 'getMaterials/:id', app: byIdWithRecord },
  getTexture: { path: 'getTexture/:id', app: byIdWithRecord },
  getOptimizationTypes: { app: nothing },
  getOptimizationType: { path: 'getOptimizationType/:id', app: byId },
  getOptimizations: { path: 'getOptimizations/:id', app: byId },
  getOptimizationDetails: { path: 'getOptimization/:id', app: byId },
  getOptimizationPrice: { app: record },
  getOptimizationStyles: { app: members('car_type_id') },
  getOptimizationPlans: { path: 'getOptimizationPlans/:id', app: byId },
  getOptimizationBestDetail: { app: record },
  getOptimizationAttrs: { app: record },
  getOptimizationImage: { app: record },
} satisfies Record<string, Endpoint>

type Endpoints = typeof endpoints
export type EndpointName = keyof Endpoints
export type AppEndpointName = {
  [N in EndpointName]: Endpoints[N] extends { app: ArgumentRule } ? N : never
}[EndpointName]
export type WebEndpointName = {
  [N in EndpointName]: Endpoints[N] extends { web: ArgumentRule } ? N : never
}[EndpointName]
export type AppArguments<N extends AppEndpointName> = Endpoints[N] extends {
  app: (...args: infer Args) => Sent
}
  ? Args extends [object?]
    ? [body?: Body<N, object>]
    : Args
  : never

/** The list with every field readable, for code that runs through it. */
export const endpointList = Object.entries(endpoints) as [EndpointName, Endpoint][]

/** "getCase/:id" with its id, safe as one segment of an address. */
export const pathWithId = (path: string, id: Id = '') => path.replace(':id', encodeURIComponent(id))

const byPath = new Map<string, EndpointName>()
for (const [name, { path = name, method = 'POST', webPath }] of endpointList) {
  // Where two names share a path, the first one of the list stands for it.
  for (const key of [`${method} ${path}`, webPath && `POST ${webPath}`])
    if (key && !byPath.has(key)) byPath.set(key, name)
}

/**
 * For whoever answers requests: the endpoint behind an address below the API base, such as "/app/getCase/12"
 * or "/appearance/brands", with the segments that follow its own path.
 */
export function findEndpoint(
  pathname: string,
  method = 'POST',
): { name: EndpointName; segments: string[] } | undefined {
  const path = pathname.replace(/^\/+(app\/+)?/, '')
  const name = byPath.get(`${method} ${path}`)
  if (name) return { name, segments: [] }
  const [, parent, id] = /^(.+)\/([^/]+)$/.exec(path) ?? []
  const withId = byPath.get(`${method} ${parent}/:id`)
  if (withId && id) return { name: withId, segments: [decodeURIComponent(id)] }
}
