import { layerNameParts, layerName } from '@/features/editor2d/layerName'
import type { HueColor, HueGroupItem } from '@/features/interior/types'
import { cdnAddress } from '@/net/address'
import { folders } from '@/net/folders'
import type { LineName, PackageCar, PackagePictures, PackagePlan } from './types'

/**
 * Addresses of a look's images, the lowest layer first. Plans, color zones and single parts have different files, but
 * the same order of layers. With a three-piece plan, the car's original doors and dashboard lie above `inside`.
 */
export interface PackageLayers {
  inside: string[]
  floor: string[]
  /** Top layer of the floor mats. Staff can hide it. */
  surface: string[]
  backSeats: string[]
  /** Staff can hide the front seats. */
  seats: string[]
  trunk: string[]
}

const address = (path: string | null | undefined) => (path ? [cdnAddress(path)] : [])

/** Builds the layers from one or several sets of pictures. */
function pictureLayers(sets: (PackagePictures | undefined)[]): PackageLayers {
  const all = (key: keyof PackagePictures[number]) => sets.flatMap((set) => address(set?.[0]?.[key]))
  return {
    inside: all('image_path'),
    floor: [],
    surface: all('image_surface_path'),
    backSeats: [],
    seats: all('image_seat_path'),
    trunk: sets.flatMap((set) => address(set?.[1]?.image_path)),
  }
}
export const zoneLayers = (colors: (HueColor | undefined)[]) =>
  pictureLayers(colors.map((color) => color?.productHueImage))

/** Addresses of a part's images. Seats have one for the front row and one for the back row. */
export function partFiles(car: PackageCar, plan: PackagePlan, item: HueGroupItem): string[] {
  const slugs = ['yx', item.type_named, 'mvp', car.named, plan.named]
  const file = (view: string | undefined) =>
    cdnAddress(
      folders.product(car.id) +
        layerName(slugs, layerNameParts({ ...item, attr_name2: view }), { encode: true, suffix: '.png' }),
    )
  return item.type_named === 'zd' ? [file('qp'), file('hp')] : [file(item.attr_name2)]
}

/** Parts of a floor mat that belong to its bottom layer. */
const BOTTOM_PARTS = ['dc', 'gb', 'dcpk', 'cixiu', 'ztiao', 'yichengb']

export function packagePartLayers(parts: { item: HueGroupItem; files: string[] }[]): PackageLayers {
  const of = (line: LineName) => parts.filter(({ item }) => item.type_named === line)
  const files = (line: LineName, row = 0) => of(line).flatMap(({ files }) => files[row] ?? [])
  const mats = (isBottom: boolean) =>
    of('jd')
      .filter(({ item }) => BOTTOM_PARTS.includes(item.attr_name3) === isBottom)
      .flatMap(({ files }) => files)
  return {
    inside: [...files('mb'), ...files('ybt'), ...files('bt')],
    floor: mats(true),
    surface: mats(false),
    backSeats: files('zd', 1),
    seats: files('zd'),
    trunk: files('wxd'),
  }
}
