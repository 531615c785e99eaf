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
  // The public key that update packages are checked with.
  packageKey: '',

  // Pages that customers open from scan codes.
  shareHost: 'https://share.example.com',
  // The web app on which customers see cases.
  demoHost: 'https://demo.example.com',
  // The page on which a shop picks its place on a map.
  placePicker: '',
  map: { page: '', key: '', referer: '' },
  service: { url: '', corpid: '' },

  // Whom a shop calls, and who stands behind the agreement documents.
  contact: { name: '沐岚客服', phone: '400-000-0000', email: 'service@mulan.example' },
  maker: { company: '沐岚汽车科技有限公司', phone: '400-000-0000', email: 'service@mulan.example' },

  // Whom shops of the firms' own editions call.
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

  // The agent who invited every shop that names none; an 11-digit phone number.
  defaultInviter: '',
  // The hot series that the interior catalogue shows as pages of nine.
  curatedSeriesId: 0,
  // The demonstration account sees the showcase cars only.
  demoPhone: '',
  // Whether firms that sign in may set the prices of their shops.
  factorySignIn: false,
  // A device that is never forced to update.
  updateExemptDevice: '',

  // Interiors that showcases open without their outside: product_id, brand_named, brand_title, product_named,
  // car_named, car_title, year_named.
  showroomCars: [],
  // The one of them that van showcases open so, too.
  showroomVan: 0,
  // The interiors that business-van pages open, written like one of them: { id of the car from outside: interior }.
  vanInteriors: {},
  // The interior that the demonstration home opens, written like one of them.
  demoCar: undefined,
  // Cars that only showcase accounts see in the exterior catalogues; one of them opens a tour.
  showcaseProducts: [],
  showcaseTour: 0,
  // The brand that a strip of cards is devoted to, and its letter in the catalogue.
  stripBrand: { id: 0, letter: '' },
  // Short lists of cars that shops present: singleVan, showcase, others, show, brand, vans.
  showcases: {},

  // Flat mats: the product that they are made for, and the products of single firms: { firm: [product, ...] }.
  flatMats: { product: 20, firms: {} },

  // Pictures that zones of an interior keep: { hue_type_id, plan_type, image_path }, ...
  zoneCovers: [],

  // Materials that the rules for some firms name, where their ids differ from the delivered ones: houseFloor,
  // houseFallback, brand, lightMod, general, lightModTop.
  materialRules: {},

  // Firms (`factory.id`) that see an edition of their own or have a feature switched.
  tables: {
    editionLchn: [],
    editionShlg: [],
    editionGeneric: [],
    // Which editor of cars from outside and inside they open.
    editionLsui: [],
    editionChyu: [],
    editionSanh: [],
    // Of editionShlg: those who dress cars without films, liveries, rear wings and calipers.
    exteriorShlg: [],
    // Cars from outside: who sees a price list, has no liveries, or no colours but those on offer.
    exteriorTest: [],
    exteriorQuvrin: [],
    exteriorNoPicker: [],
    // What showcases offer them.
    showcase: [],
    singleVan: [],
    // Colours without their names.
    colorTitlesHidden: [],
    // Floor mats whose binding can be dressed, and staff who look around in what they cut.
    matBinding: [],
    matPanorama: [],
    // Rules for the materials on offer.
    houseFloorHidden: [],
    brandMaterials: [],
    lightModMaterials: [],
    generalMaterials: [],
  },
}
