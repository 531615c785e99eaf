import { layerChoice, layerName } from '@/features/editor2d/layerName'
import type { HueColor, HueGroupItem } from '@/features/interior/types'
import { cdnAddress } from '@/net/address'
import { folders } from '@/net/folders'
import type { LineName, PackageCar, PackagePictures, PackagePlan } from './types'

/**
 * A look as addresses of pictures, the lowest first. Plans, colour zones and single parts come in files of their own;
 * what lies on what is the same for all. A three-piece plan's car shows its own doors and dashboard above `inside`.
 */
export interface PackageLayers {
  inside: string[]
  floor: string[]
  /** Can be taken off the floor. */
  surface: string[]
  backSeats: string[]
  /** Can be taken out of the car. */
  seats: string[]
  trunk: string[]
}

const address = (path: string | null | undefined) => (path ? [cdnAddress(path)] : [])

/** The layers of one or several sets of pictures. */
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

/** The files that show one part; a seat's is there for each row. */
export function partFiles(car: PackageCar, plan: PackagePlan, item: HueGroupItem): string[] {
  const slugs = ['yx', item.type_named, 'mvp', car.named, plan.named]
  const file = (view: string | undefined) =>
    cdnAddress(
      folders.product(car.id) +
        layerName(slugs, layerChoice({ ...item, attr_name2: view }), { encode: true, suffix: '.png' }),
    )
  return item.type_named === 'zd' ? [file('qp'), file('hp')] : [file(item.attr_name2)]
}

/** Parts of a mat that lie on the car's own floor. */
const BOTTOMS = ['dc', 'gb', 'dcpk', 'cixiu', 'ztiao', 'yichengb']

export function packagePartLayers(parts: { item: HueGroupItem; files: string[] }[]): PackageLayers {
  const of = (line: LineName) => parts.filter(({ item }) => item.type_named === line)
  const files = (line: LineName, row = 0) => of(line).flatMap(({ files }) => files[row] ?? [])
  const mats = (isBottom: boolean) =>
    of('jd')
      .filter(({ item }) => BOTTOMS.includes(item.attr_name3) === isBottom)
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
