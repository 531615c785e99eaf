// Everything that differs between installations. Edit this file beside the built app; no rebuild is needed and no
// update replaces it. `npm start` and `npm run dev` add the addresses and keys of the sample shop.
window.settings = {
  env: 'test',
  is_phone: false,

  // Pictures and files; ends with "/".
  host: 'https://cdn.example.com/',
  // The API server, without "/" at its end.
  url: 'https://api.example.com',
  // The constant and the public key (base64 of its DER encoding) that sign requests.
  key: '',
  publicKey: '',
  // The public key that checks the signature of update packages.
  packageKey: '',

  // Pages that customers open from scan codes.
  shareHost: 'https://share.example.com',
  // The web app on which customers see cases.
  demoHost: 'https://demo.example.com',
  // The page on which a shop picks its location on a map.
  placePicker: '',
  map: { page: '', key: '', referer: '' },
  service: { url: '', corpid: '' },

  // The contact for shops, and the company that is named in the agreement documents.
  contact: { name: '沐岚客服', phone: '400-000-0000', email: 'service@mulan.example' },
  maker: { company: '沐岚汽车科技有限公司', phone: '400-000-0000', email: 'service@mulan.example' },

  // The contacts for shops that use a firm's own edition.
  editionContacts: {
    brand: {
      manager: { name: '沐岚客服', phone: '400-000-0000' },
      support: { name: '技术支持', phone: '400-000-0000 (微信同号)' },
    },
    shlg: {
      manager: { name: '沐岚客服', phone: '400-000-0000' },
      support: { name: '技术支持', phone: '400-000-0000 (微信同号)' },
    },
  },

  // The inviting agent of shops that enter none: an 11-digit phone number.
  defaultInviter: '',
  // The hot series that the interior catalogue shows as pages of nine.
  curatedSeriesId: 0,
  // The demonstration account sees the showcase cars only.
  demoPhone: '',
  // Whether firms that sign in may set the prices of their shops.
  factorySignIn: false,
  // A device that is never forced to update. It has no effect in browsers, which have no device id.
  updateExemptDevice: '',

  // Interiors that showcases open directly, without the exterior editor: product_id, brand_named,
  // brand_title, product_named, car_named, car_title, year_named.
  showroomCars: [],
  // The `product_id` of the only one that van showcases open directly.
  showroomVan: 0,
  // The interiors that business-van pages open, by the id of the exterior car. Same fields as in `showroomCars`.
  vanInteriors: {},
  // The interior that the demonstration home page opens. Same fields as in `showroomCars`.
  demoCar: undefined,
  // Cars that only showcase firms see in the exterior catalogues, and the one that opens a virtual tour.
  showcaseProducts: [],
  showcaseTour: 0,
  // The brand that has a card strip of its own, and its letter in the catalogue.
  stripBrand: { id: 0, letter: '' },
  // Lists of showcase cars: singleVan, showcase, others, show, brand, vans. The fields of a car: cover_path (below the
  // CDN base), brand_title, car_title, product_id.
  showcases: {},

  // Flat mats: the product to which they belong, and the products that replace it for some firms:
  // { firmId: [product, ...] }.
  flatMats: { product: 20, firms: {} },

  // Fixed pictures for zones of an interior: { hue_type_id, plan_type, image_path }, ...
  zoneCovers: [],

  // Ids of the materials in the rules for some firms, if they differ from the default ids: houseFloor,
  // houseFallback, brand, lightMod, general, lightModTop.
  materialRules: {},

  // Ids of firms (`factory.id`) that have an edition of their own, or a feature switched on or off.
  tables: {
    editionLchn: [],
    editionShlg: [],
    editionGeneric: [],
    // Firms with a combined editor (exterior and interior) of their own.
    editionLsui: [],
    editionChyu: [],
    editionSanh: [],
    // Firms of editionShlg whose exterior editor has no films, liveries, rear wings, calipers, suspension, scenes and
    // customer service.
    exteriorShlg: [],
    // Exterior editor: firms with a price list, without liveries, without free colors.
    exteriorTest: [],
    exteriorQuvrin: [],
    exteriorNoPicker: [],
    // Firms that see other cars in showcases.
    showcase: [],
    singleVan: [],
    // Firms that see colors without names.
    colorTitlesHidden: [],
    // Floor mats: firms that can change the binding, and firms that can open the panorama view.
    matBinding: [],
    matPanorama: [],
    // Firms with special rules for the offered materials.
    houseFloorHidden: [],
    brandMaterials: [],
    lightModMaterials: [],
    generalMaterials: [],
  },
}
