type Id = number | string | undefined

const images = 'uploads/images/'

/** Where the CDN keeps pictures that belong together: folders below its base, each ending with "/". */
export const folders = {
  /** What is drawn for a car. */
  product: (id: Id) => `${images}product/${id}/`,
  /** A car's own inside, from one viewpoint. */
  interior: (productId: Id, interiorId: Id, view: Id) =>
    `${images}product/${productId}/interior/${interiorId}/${view}/`,
  scheme: (productId: Id, planId: Id, schemeId: Id) => `${images}product/${productId}/${planId}/${schemeId}/`,
  savedLook: (accountId: Id, shareId: Id) => `${images}share/${accountId}/${shareId}/`,
  /** The unrolled picture of a view that nobody has cut. */
  unrolled: (image: Id) => `${images}slice/${image}/`,
  /** Mats' parts in a panorama, of all cars. */
  matParts: `${images}product/footVrDiyImgs/`,
  matClips: (firmId: Id, carId: Id) => `${images}footVrBuckle/${firmId}/${carId}/`,
  /** Micro modification: the bare car, a plan's colour, a product on a part, an accessory of it in one covering. */
  microCar: (id: Id) => `${images}busyCar/${id}/0/`,
  microColor: (id: Id) => `${images}busyPlanColor/${id}/`,
  microProduct: (planId: Id, colorId: Id) => `${images}busyPlanProduct/${planId}_${colorId}/0/`,
  microAccessory: (yearId: Id, productId: Id, covering: string) =>
    `${images}busyDiy/${yearId}/0/${productId}/${covering}/`,
}
