/** Types of products for the exterior, as the server numbers them. */
export const PartTypeId = {
  WrapFilm: 9,
  Sticker: 10,
  WheelHub: 11,
  BodyKit: 12,
  RearWing: 17,
  BrakeCaliper: 18,
  Livery: 19,
  Mirror: 21,
  FrontLip: 22,
  AirKnife: 23,
  Garland: 24,
} as const

/** The types of accessories, which replace parts of the car. The other types change the look of its body. */
export type AccessoryTypeId = (typeof PartTypeId)[Exclude<
  keyof typeof PartTypeId,
  'WrapFilm' | 'Livery' | 'Sticker' | 'Garland'
>]
