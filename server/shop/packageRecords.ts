import type { HueColor, HueGroupItem, PlanHue } from '../../src/features/interior/types'
import { swatchPath } from './attributes'
import { COVER_VIEWS } from './covers'
import {
  findPackageScheme,
  PACKAGE_LINES,
  packageCarOf,
  type PackageKey,
  packageLayers,
  type PackageLayer,
  type PackageLook,
  packagePictures,
  packageZones,
  findPackageHue,
} from './packages'
import { colorOf, type PartMaterial, materialOf } from './parts'
import { planListMarkup } from './plans'

/** Records of whole interiors, for the endpoints that they share with other interiors. */

const { qp, hp } = COVER_VIEWS
const PARTS = PACKAGE_LINES.flatMap((line) => line.parts.map((part) => ({ line, part })))
const partsIn = (look: PackageLook) =>
  PARTS.flatMap(({ line, part }) => {
    const partMaterial: PartMaterial | undefined = look[`${line.named}_${part.named}` as PackageKey]
    return partMaterial
      ? { line, part, material: materialOf(partMaterial.material)!, color: colorOf(partMaterial.color)! }
      : []
  })

/** Attributes of all parts of a look. Seats are listed for both rows. */
const choices = (look: PackageLook): HueGroupItem[] =>
  partsIn(look).flatMap(({ line, part, material, color }) =>
    (line.named === 'zd' ? [qp, hp] : [qp]).map((view) => ({
      type_id: line.id,
      type_named: line.named,
      attr_id2: view.id,
      attr_name2: view.named,
      attr_id3: part.id,
      attr_name3: part.named,
      attr_title3: part.title,
      [`attr_id${part.level}`]: material.id,
      [`attr_name${part.level}`]: material.named,
      // The bottom layer has a texture in place of a material, so this title is the same for all.
      attr_title4: '环保革',
      [`attr_title${part.level}`]: material.title,
      attr_id5: color.id,
      attr_name5: color.named,
      attr_title5: color.title,
      cover_path5: swatchPath(material.named, color.named),
    })),
  )

/** Picture sets of a look: one for the interior, and one for the trunk mat if there is one. */
export function pictureSets(look: PackageLook, pathOf: (layer: PackageLayer) => string) {
  const has = new Set(packageLayers(look))
  return [
    {
      ...(has.has('inside') && { image_path: pathOf('inside') }),
      ...(has.has('surface') && { image_surface_path: pathOf('surface') }),
      ...(has.has('seats') && { image_seat_path: pathOf('seats') }),
    },
    ...(has.has('trunk') ? [{ image_path: pathOf('trunk') }] : []),
  ]
}

/** Color zones of a whole interior that contain changed parts. Empty for plans that aren't whole interiors. */
export const packageHues = (planId: number): PlanHue[] =>
  packageZones(planId)
    .filter(({ colors }) => Object.keys(colors[0]!.look).length > 0)
    .map(({ type, title, colors }) => {
      const data = colors.map((hue): HueColor => {
        const { plan } = findPackageHue(hue.id)!
        const hueGroup = choices(hue.look)
        return {
          hue_id: hue.id,
          plan_id: planId,
          hue_type_id: type,
          title: colorOf(hue.color)!.title,
          image_path: hueGroup[0]!.cover_path5!,
          cube_zip: 0,
          is_cube: 0,
          hueGroup,
          productHueImage: pictureSets(hue.look, (layer) => packagePictures.hue(plan, hue, layer)),
        }
      })
      return { hue_type_id: type, title, image_path: data[0]!.image_path, level: 0, is_color_series: 0, data }
    })

export function packageParts(productId: number) {
  const car = packageCarOf(productId)
  return (
    car && {
      types: PACKAGE_LINES.map(({ id, named, title }) => ({ id, named, title })),
      parts: PARTS.map(({ part: { id, named, title } }) => ({ id, named, title })),
      views: [{ view: qp }],
      product: { id: car.id },
    }
  )
}

/** Plan lists of a whole interior. Empty for unknown schemes, and for one sample plan without lists. */
export function packagePlanLists(schemeId: number): { title: string; content: string }[] {
  const scheme = findPackageScheme(schemeId)
  if (!scheme || scheme.plan.named === 'jifeng') return []
  const list = (title: string, warranty: number) => ({
    title,
    content: planListMarkup(
      '材质',
      partsIn(scheme.look).map(({ line, part, material }) => [
        `${line.title} ${part.title}`,
        material.title,
        '1 套',
      ]),
      `到店施工，质保 ${warranty} 年。`,
    ),
  })
  return scheme.plan.isThreePiece ? [list('标准清单', 2)] : [list('标准清单', 2), list('尊享清单', 5)]
}
