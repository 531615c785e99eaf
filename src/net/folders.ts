type Id = number | string | undefined

const images = 'uploads/images/'

/** Folders of pictures on the CDN, below its base address. Each path ends with "/". */
export const folders = {
  /** All pictures of a car. */
  product: (id: Id) => `${images}product/${id}/`,
  /** The original interior of a car, from one viewpoint. */
  interior: (productId: Id, interiorId: Id, view: Id) =>
    `${images}product/${productId}/interior/${interiorId}/${view}/`,
  scheme: (productId: Id, planId: Id, schemeId: Id) => `${images}product/${productId}/${planId}/${schemeId}/`,
  savedLook: (accountId: Id, shareId: Id) => `${images}share/${accountId}/${shareId}/`,
  /** The unrolled panorama of a view that isn't cut into cube faces yet. */
  unrolled: (image: Id) => `${images}slice/${image}/`,
  /** Parts of mats in a panorama, for all cars. */
  matParts: `${images}product/footVrDiyImgs/`,
  matClips: (firmId: Id, carId: Id) => `${images}footVrBuckle/${firmId}/${carId}/`,
  /**
   * Micro modification: the original car, a color of a plan, a product on a part, an accessory in one material and
   * color.
   */
  microCar: (id: Id) => `${images}busyCar/${id}/0/`,
  microColor: (id: Id) => `${images}busyPlanColor/${id}/`,
  microProduct: (planId: Id, colorId: Id) => `${images}busyPlanProduct/${planId}_${colorId}/0/`,
  microAccessory: (yearId: Id, productId: Id, variant: string) =>
    `${images}busyDiy/${yearId}/0/${productId}/${variant}/`,
}
