/** The list of all API endpoints, for app pages, web pages and the sample shop. */
import type { ApiData } from './apiTypes'

/**
 * All fields are optional, so `{}` is a complete entry: a POST to a path equal to its key, whose
 * null data stays null. With `isList`, toApiResult turns null data into an empty list.
 */
export interface Endpoint {
  /**
   * Path below the API base, see `apiAddress`. By default it is the name of the endpoint. ":id" stands for the
   * parameter `id`.
   */
  path?: string
  /**
   * POST if left out. That default is repeated in buildRequest, in the loop that fills `byPath`
   * and in the signature of findEndpoint, so the three have to change together.
   */
  method?: 'GET' | 'POST'
  /** The response data is a list. */
  isList?: true
}

/** Endpoints whose response data is a list, at least for some requests. */
type ListEndpoint = {
  /**
   * Extract keeps the array members of the declared type. If none remain, the name turns into
   * never and drops out of the union. `upload` with its single record is left out, while a type
   * such as `VrPlan[] | { total: number }` would count as a list. Endpoints that features add to
   * ApiData are covered too.
   */
  [Name in keyof ApiData]: [Extract<ApiData[Name], unknown[]>] extends [never] ? never : Name
}[keyof ApiData]

/**
 * `satisfies` checks the entries but keeps their exact keys, from which EndpointName is derived.
 * Its second half makes it a compile error if an endpoint declared with list data in ApiData is
 * absent here or lacks `isList: true`. The reverse isn't checked: `isList` on an endpoint without
 * a declared list type compiles.
 */
export const endpoints = {
  // Launch, update and sign-in
  getTimestamp: {},
  checkSession: {},
  checkUpdate: {},
  checkUpdate2: {},
  getAppTpl: {},
  login: {},
  register: {},
  sendSms: {},
  checkSms: {},
  qrcodeIsOn: {},
  requestQrcode: {},
  checkQrcode: {},
  getAuthUserPhone: {},

  // Account and store center
  userInfo: {},
  userInfoUpdate: {},
  userInfoQrcode: {},
  userVerify: {},
  userResetVerify: {},
  agentInfo: {},
  orderPlist: { path: 'order/plist' },
  orderCancel: { path: 'order/cancel' },
  removeAccount: {},
  logout: {},
  feedback: {},
  getColumnAuth: {},
  getArea: {},

  // Home and catalogues
  getAppTpl2: {},
  getBanner: {},
  getAlbumList: { isList: true },
  getCases: {},
  getTags: {},
  checkLocation: {},
  getVrBrand: {},
  getVrDiyImgs: {},
  getCars: { path: 'appearance/getCars' },
  getAppearanceBrand: { path: 'appearance/cars' },
  getCarList: { path: 'busy/getCarList' },
  getLchnCars: { path: 'lchn/cars' },
  getBrand: {},
  getSeatBrand: {},
  getBrandDetail: { path: 'getBrandDetail/:id', method: 'GET' },
  getCar: { path: 'getCar/:id' },
  getVrCar: { path: 'getVrCar/:id' },
  getSeatCar: { path: 'getSeatCar/:id' },
  getHotCar: { path: 'getCar/:id' },
  getYear: {},
  getInterior: { path: 'getInterior/:id', method: 'GET' },
  getProduct: {},
  getProductDetail: { path: 'busy/getProductDetail' },
  getView: { path: 'getView/:id', method: 'GET' },
  getStyle: { path: 'getStyle/:id', method: 'GET' },
  getSwProduct: { path: 'getProduct' },
  getSwInterior: { path: 'getInterior/:id' },
  getVrs: { path: 'getVrs/:id' },
  getVr: {},

  // Business vans
  getMpvCars: {},
  getMpvProductCars: {},
  getMpvPlans: { isList: true },
  getMpvColors: { isList: true },
  getMpvClass: {},
  getMpvClassTree: { isList: true },
  getMpvCarData: {},
  getMpvAttrColorGroup: {},

  // Interior VR
  getVrPlan: { isList: true },
  getVrPlanTest: {},
  getVrColors: { isList: true },
  getVrPartsAndOthers: {},
  getVrAttrs: {},
  getVrViews: {},
  getHue: {},
  getPlanHue: { isList: true },
  getPlanHue2: { isList: true },

  // The account's own plans and colors
  getUserResource: {},
  createUserPlan: {},
  editUserPlan: {},
  getUserPlans: { isList: true },
  getUserPlanColors: { isList: true },
  createUserPlanColor: {},
  editUserPlanColor: {},
  delectUserPlan: {},
  deleteUserPlan: {},
  deleteUserPlanColor: {},
  setTopUserPlan: {},

  // Aviation seats
  getAviationCars: { path: 'aviation/getCars' },
  getAviationCommodities: { path: 'aviation/getCommodities' },
  getAviationInterior: { path: 'aviation/getInterior' },
  getAviationInteriors: { path: 'aviation/getInteriors' },
  getAviationPlans: { path: 'aviation/getPlans', isList: true },
  getAviationColors: { path: 'aviation/getColors', isList: true },
  getAviationAttrs: { path: 'aviation/getAttrs' },

  // Exterior
  getMenuTypes: { path: 'appearance/menuTypes' },
  getParts: { path: 'appearance/parts' },
  getBrands: { path: 'appearance/brands' },
  getProducts: { path: 'appearance/products' },
  getProductsV2: { path: 'appearance/products/v2' },
  productParts: { path: 'appearance/productParts' },
  findRelation: { path: 'appearance/findRelation' },
  getScenes: { path: 'appearance/scenes' },
  colorMix: { path: 'appearance/colorMix' },
  modelKeywords: { path: 'appearance/modelKeywords' },
  realPhotos: { path: 'appearance/realPhotos' },
  getFormula: { path: 'appearance/color/formula' },
  getAppearancePlan: {},
  getAppearanceColors: {},

  // Deep modification
  getPlansByCarId: { path: 'busy/getPlansByCarId' },
  getPlanDetail: { path: 'busy/getPlanDetail' },
  getPlanColorDetail: { path: 'busy/getPlanColorDetail' },
  getPartsByPlanId: { path: 'busy/getPartsByPlanId' },
  getProductsByPlanIdAndPartId: { path: 'busy/getProductsByPlanIdAndPartId' },
  getLabelsByPlanIdAndPartId: { path: 'busy/getLabelsByPlanIdAndPartId' },
  getProductColors: { path: 'busy/getProductColors' },
  getProductAccessoryAttr: { path: 'busy/getProductAccessoryAttr' },

  // Floor and trunk mats
  getFootData: { isList: true },
  getFootPlans: { isList: true },
  getFootPlansTest: {},
  getFootColors: { isList: true },
  getFootAttrs: {},
  getFootMaterial: {},
  getFootImage: {},
  getFootPlanParts: { isList: true },
  getFootVrImgs: {},
  showBlock: {},
  showHighSide: {},
  getTrunk: { isList: true },
  getTrunkPlans: { isList: true },
  getTrunkColors: { isList: true },
  getTrunkAttrs: {},

  // Mat designer
  getMatData: { path: 'mat/getData', isList: true },
  getMatParts: { path: 'mat/getParts' },
  getMatAttrs: { path: 'mat/getAttrs' },
  getInitData: { path: 'custom/getInitData' },
  getNextAttrs: { path: 'custom/getNextAttrs' },
  saveNextAttrs: { path: 'custom/saveNextAttrs' },
  getCustomAttrs: { path: 'custom/getAttrs' },
  getCustomParts: { path: 'custom/getParts' },
  getCustomPlans: { path: 'custom/getPlans' },
  getCustomPlan: { path: 'custom/getPlan' },
  createPlan: { path: 'custom/createPlan' },
  editCustomPlan: { path: 'custom/editPlan' },
  deleteCustomPlan: { path: 'custom/deletePlan' },
  getCustomColor: { path: 'custom/getColor' },
  createColor: { path: 'custom/createColor' },
  autoCreateColor: { path: 'custom/autoCreateColor' },
  editCustomColor: { path: 'custom/editColor' },
  deleteCustomColor: { path: 'custom/deleteColor' },
  getPlanSeriesList: { path: 'custom/getPlanSeriesList' },
  getPlanSeries: { path: 'custom/getPlanSeries' },
  createPlanSeries: { path: 'custom/createPlanSeries' },
  editPlanSeries: { path: 'custom/editPlanSeries' },
  getCustomAttr: { path: 'custom/getAttr' },
  editCustomAttr: { path: 'custom/editAttr' },

  // Seats, steering wheels and whole interiors
  getSeatData: { isList: true },
  getSeatMaterial: {},
  getSeatPlans: { isList: true },
  getSeatColors: { isList: true },
  getSeatAttrs: {},
  getSteeringWheel: { isList: true },
  getSteeringWheelPlans: {},
  getSteeringWheelPlans2: { isList: true },
  getSteeringWheelColors: { isList: true },
  getSteeringWheelAttrs: {},
  getShopData: { isList: true },
  getShopPlans: { isList: true },
  getShopColors: { isList: true },
  getShopAttrs: {},
  getShopMaterial: {},
  getshopImage: {},
  getPlanList: { path: 'inventory/get' },

  // Prices
  priceType: { path: 'price/type' },
  pricePart: { path: 'price/part' },
  pricePlan: { path: 'price/plan' },
  priceOptimum: { path: 'price/optimum' },
  priceAppearance: { path: 'price/appearance' },
  setPricePlan: { path: 'price/set' },
  getPlansPrice: { isList: true },
  setPlanPrice: {},
  getMtlsPrice: { isList: true },
  setMtlPrice: {},
  getPrice: { path: 'getPrice/:id' },
  getPriceSet: { path: 'getPrice' },
  setPrice: {},

  // Shares, cases and plan downloads
  createShare: {},
  editShare: {},
  shareQrcode: {},
  getShare: {},
  getShareList: {},
  deleteShare: {},
  downloadPlans: { isList: true },
  getTypePlans: { isList: true },
  getCase: { path: 'getCase/:id' },
  casesCategory: { method: 'GET' },

  // Pictures and archives. Pictures are uploaded as a multipart form, archives as the whole body.
  base64ToImage: {},
  upload: {},
  receiveColorZip: {},
  receiveShareZip: {},

  // Orders
  makeOrder: {},
  unipay: {},
  orderCheck: { path: 'orderCheck/:id' },
  orderDetail: {},
  orderReceive: { path: 'orderReceive/:id' },
  deleteOrder: {},
  payOffline: {},
  getPayQrcode: {},
  getClientList: {},
  getClientOrder: {},

  // Older product data
  getPattern: { path: 'getPattern/:id' },
  getBest: {},
  getBestCombine: { path: 'getBest/:id' },
  getCombine: {},
  getColor: { path: 'getColor/:id' },
  getBody: { path: 'getBody/:id' },
  getStereotype: {},
  getWizard: {},
  getAccessory: {},
  getSeries: {},
  getMaterial: {},
  getProMaterial: { path: 'getMaterials/:id' },
  getTexture: { path: 'getTexture/:id' },
  getOptimizationTypes: {},
  getOptimizationType: { path: 'getOptimizationType/:id' },
  getOptimizations: { path: 'getOptimizations/:id' },
  getOptimizationDetails: { path: 'getOptimization/:id' },
  getOptimizationPrice: {},
  getOptimizationStyles: {},
  getOptimizationPlans: { path: 'getOptimizationPlans/:id' },
  getOptimizationBestDetail: {},
  getOptimizationAttrs: {},
  getOptimizationImage: {},
} satisfies Record<string, Endpoint> & Record<ListEndpoint, Endpoint & { isList: true }>

/**
 * Follows from the keys above, so a new endpoint needs an entry there before `ask`, toApiResult or
 * buildRequest accept its name.
 */
export type EndpointName = keyof typeof endpoints

/** Returns path, method and record of a request. If the path contains the parameter `id`, the record doesn't. */
export function buildRequest(name: EndpointName, params: Record<string, unknown> = {}) {
  // The annotation as Endpoint lets `path` and `method` be read from entries that don't have them.
  // For example, `userInfo: {}` gives the path "userInfo" and POST.
  const { path = name, method = 'POST' }: Endpoint = endpoints[name]
  // Here `record` is the caller's own object, not a copy, and a parameter named `id` stays in it
  // as an ordinary field.
  if (!path.includes(':id')) return { path, method, record: params }
  // The rest pattern makes a new record, so the caller's object keeps its `id`. For example,
  // getCase with { id: 12, page: 2 } gives the path "getCase/12" and the record { page: 2 }.
  const { id, ...record } = params
  // Encoding keeps an id within one path segment: "a/b" becomes "a%2Fb". It also escapes "$",
  // which has a special meaning in the replacement text of `replace`. An id that is null or left
  // out becomes an empty text, so the path ends with "/".
  return { path: path.replace(':id', encodeURIComponent(String(id ?? ''))), method, record }
}

/**
 * Reverse index for findEndpoint, filled once when the module loads. Keys join method and path
 * template, such as "POST mat/getData". The method is needed because getInterior and getSwInterior
 * share the path "getInterior/:id" and differ only in GET and POST.
 */
const byPath = new Map<string, EndpointName>()
// The cast is needed because Object.entries types the keys as plain strings. The default of `path`
// can use `name`, because that is destructured before it: `casesCategory` is filed under "GET
// casesCategory".
for (const [name, { path = name, method = 'POST' }] of Object.entries(endpoints) as [
  EndpointName,
  Endpoint,
][]) {
  // If two endpoints have the same path, the first one is used.
  const key = `${method} ${path}`
  // This makes the order of `endpoints` matter. getCar and getHotCar both have the key "POST
  // getCar/:id", and requests resolve to getCar because it is listed first. The same holds for
  // getProduct and getSwProduct.
  if (!byPath.has(key)) byPath.set(key, name)
}

/**
 * Finds the endpoint of a request path, such as "/app/getCase/12" or "/appearance/brands". `segments` contains the id
 * from the path. Returns undefined if there is no such endpoint.
 */
export function findEndpoint(
  pathname: string,
  method = 'POST',
): { name: EndpointName; segments: string[] } | undefined {
  // Undoes the prefix that apiAddress adds. "/app/getCase/12" becomes "getCase/12", and
  // "/appearance/brands" loses only its slash, because "app" must be followed by "/". The prefix
  // is removed only after a leading slash, and a query must be cut off beforehand, or nothing
  // matches.
  const path = pathname.replace(/^\/+(app\/+)?/, '')
  // Tries the whole path before treating its end as an id, so "getPrice" finds getPriceSet, while
  // "getPrice/5" goes on to getPrice. The method must be in upper case, as in the keys.
  const name = byPath.get(`${method} ${path}`)
  if (name) return { name, segments: [] }
  // Splits at the last slash: "getCase/12" gives "getCase" and "12". Without a slash, or with
  // nothing after it, there is no match, and the empty list leaves both parts undefined.
  const [, parent, id] = /^(.+)\/([^/]+)$/.exec(path) ?? []
  // An undefined `parent` gives the key "POST undefined/:id", which no entry has, so the function
  // ends without a result.
  const withId = byPath.get(`${method} ${parent}/:id`)
  // Reverses the encoding of buildRequest, so "a%2Fb" is "a/b" again. The id stays a text, even if
  // it consists of digits.
  if (withId && id) return { name: withId, segments: [decodeURIComponent(id)] }
}
