/*
 * Draws accessories for the interior: faces of the bare cabin, layers with products to lay over
 * them, and tiles of single products. The shop's lookups turn the ids in a path into a look, and a
 * missing car or look means that there is no picture. Layers use the customer's car, whereas tiles
 * show an SUV with the graphite colors.
 */
import type { Face } from '../../src/engine/panorama/faces'
import { detailJob, floorJob, insideJob, seatsJob, tileJob, wheelJob } from '../car/photoJobs'
import { defineDrawings, type Draw } from '../drawing'
import { carOf, COLOR_SETS } from '../shop/cars'
import { accessoryLook, microLook, microProduct, productLook } from '../shop/micro'
import type { Look, SubPartKey } from '../shop/parts'
import { findPlan } from '../shop/plans'

/**
 * The layer contains exactly the sub-parts that the look covers, so the look decides both what is
 * visible and how. The car's id arrives as text from the path or as a number from a plan.
 */
const layer = (carId: unknown, look: Look | undefined, face: string | undefined): Draw | undefined => {
  const car = carOf(Number(carId))
  if (!car || !look) return undefined
  const subParts = Object.keys(look) as SubPartKey[]
  return (renderer) => renderer.renderFaceLayer(car, look, subParts, 0, Number(face) as Face, 'screen')
}

const PHOTOS = { zd: seatsJob, mb: insideJob, jd: floorJob, bt: wheelJob }

/** The interior on which products are shown, and the products' tiles. */
export default defineDrawings([
  {
    pattern: /^uploads\/images\/busyCar\/(\d+)\/0\/cube_([0-5])\.jpg$/,
    draw([, id, face]) {
      const car = carOf(id!)
      return car && ((renderer) => renderer.renderFace(car, {}, 0, Number(face) as Face))
    },
  },
  {
    pattern: /^uploads\/images\/busyPlanProduct\/(\d+)_(\d+)\/0\/cube([0-5])\.png$/,
    draw: ([, plan, color, face]) => layer(findPlan(plan!)?.car.id, microLook(Number(color)), face),
  },
  {
    pattern: /^uploads\/images\/busyDiy\/(\d+)\/0\/(\d+)\/([\w-]+)\/cube([0-5])\.png$/,
    // The first number, called year here, also serves as the id of the car.
    draw: ([, year, product, name, face]) => layer(year, accessoryLook(year, product, name!), face),
  },
  {
    // The number is a product's id, optionally followed by the two digits of one of its colors.
    pattern: /^uploads\/images\/cover\/micro\/(\d{5})(\d\d)?\.jpg$/,
    draw([, id, color]) {
      const product = microProduct(id)
      // Colors count from 1 in the path and from 0 in the lookup: "03" gives 2, and a path without
      // a color gives 0, the first one.
      const look = product && productLook(product, Number(color ?? 1) - 1)
      if (!look) return undefined
      const originalColors = { originalColors: COLOR_SETS.graphite }
      return (renderer) => {
        const { named } = product.part
        // The jobs take different arguments, so each is called in its own branch. Any other part
        // falls back to the photo of the seats.
        const photo =
          named === 'mb'
            ? PHOTOS.mb(renderer, 'suv', 'openRear')
            : named === 'jd'
              ? PHOTOS.jd(renderer, 'suv', 'mats')
              : named === 'bt'
                ? PHOTOS.bt(renderer, 'suv')
                : PHOTOS.zd(renderer, 'suv', 'seats')
        // A path that names a color gets the closer detail, even for the first color.
        return renderer.render((color ? detailJob : tileJob)(renderer, photo), originalColors, look)
      }
    },
  },
])
