/*
 * Maps the paths of mat pictures to functions that draw them. Each entry parses a path, looks up
 * its product or scheme and returns a function that takes the renderer, or undefined if there is
 * no such picture. For layers made of mat parts, combineParts first turns the parts into covers
 * and a list of sub-parts, which layer and face then render from a 2D view or a side of the
 * panorama. Tiles use just the covers and show them within a whole photo. Rendering starts when
 * the returned function is called, so looking up a path needs only the records.
 */
import type { Face } from '../../src/engine/panorama/faces'
import { bootJob, detailJob, floorJob, matJob, tileJob } from '../car/photoJobs'
import type { CarRenderer } from '../car/carRenderer'
import { renderPanorama } from '../car/panorama'
import { NEUTRAL_INTERIOR, defineDrawings, type Draw } from '../drawing'
import { type OriginalColors, COLOR_SETS } from '../shop/cars'
import {
  partMaterialOf,
  findMatScheme,
  flatPlans,
  MAT_PARTS,
  MAT_PRODUCTS,
  MAT_VIEW,
  type MatPartChoice,
  matProductOf,
  type MatProduct,
  type MatScheme,
  matSchemes,
  matSeries,
  PLAIN,
} from '../shop/mats'
import { type PartMaterial, type Look, type SubPartKey } from '../shop/parts'

/**
 * The look gives sub-parts their covers, and subParts says which ones appear in the layer. They
 * can differ: the buckle is listed in subParts with an empty look.
 */
interface MatLayer {
  look: Look
  subParts: SubPartKey[]
}
const TOP: SubPartKey[] = ['jd_mc', 'jd_kk', 'jd_bb']
/**
 * Keyed by the pattern's name. The large inlay consists of the small one's sub-part and another.
 * Any other pattern has no sub-parts, so combineParts finds no layer for it.
 */
const INLAYS: Record<string, SubPartKey[]> = { jiaogen: ['jd_pk'], '大 面': ['jd_pk', 'jd_pkd'] }
/** Layouts of trunk mats: only the floor, or also the walls and seat backs. */
const TRUNKS: Record<string, SubPartKey[]> = {
  pingpu: ['wxd_wd'],
  quanbaowei: ['wxd_wd', 'wxd_cb', 'wxd_kb'],
}
/** The sub-parts that a part of a mat covers. The bottom also lies below all other parts. */
function subPartsOf(product: MatProduct, part: string, pattern: string): SubPartKey[] {
  // The layout of a trunk mat depends on the product's name, not on the pattern.
  if (part === 'wd') return TRUNKS[product.named] ?? []
  if (part === 'dc') return ['jd_dc', ...TOP]
  if (part === 'mc') return ['jd_mc', 'jd_kk']
  if (part === 'pk') return INLAYS[pattern] ?? []
  // An empty list marks an unknown part, which makes combineParts give up.
  return part === 'bb' || part === 'gb' ? [`jd_${part}`] : []
}
const all = (subParts: SubPartKey[], cover: PartMaterial): Look =>
  Object.fromEntries(subParts.map((subPart) => [subPart, cover]))

/** Combines parts of a mat; later parts cover earlier ones. Returns undefined if a part or its cover is unknown. */
function combineParts(
  product: MatProduct,
  parts: [part: string, cover: MatPartChoice][],
): MatLayer | undefined {
  // A set, because parts overlap: dc and mc both cover jd_mc and jd_kk, which must be listed once.
  const subParts = new Set<SubPartKey>()
  const look: Look = {}
  for (const [part, made] of parts) {
    const cover = partMaterialOf(part, made)
    const coveredSubParts = subPartsOf(product, part, made.pattern)
    // One unknown part discards the whole layer, so an incomplete mat is never drawn.
    if (!cover || !coveredSubParts.length) return undefined
    coveredSubParts.forEach((subPart) => subParts.add(subPart))
    // Overwrites the covers of earlier parts. With dc first and mc second, jd_mc and jd_kk end up
    // with the cover of mc, while jd_bb keeps that of dc until a bb part follows. In the reverse
    // order dc would hide them all.
    Object.assign(look, all(coveredSubParts, cover))
  }
  return { look, subParts: [...subParts] }
}

/**
 * The 2D layers and the photo of the floor share this job, so that they line up when they are
 * stacked.
 */
const jobOf = (renderer: CarRenderer, product: MatProduct) =>
  product.kind === 'wxd' ? bootJob(renderer, product.body) : floorJob(renderer, product.body, 'mats')

const layer =
  (product: MatProduct, { look, subParts }: MatLayer): Draw =>
  (renderer) =>
    renderer.renderLayer(jobOf(renderer, product), NEUTRAL_INTERIOR, look, subParts)

/**
 * Splits the parts in two: dc, gb and wd form the base, and anything else lies on top.
 */
const isTop = (part: string) => part !== 'dc' && part !== 'gb' && part !== 'wd'
/**
 * Sorts the parts by their place in MAT_PARTS, since combineParts lets later parts win and the
 * order of a scheme's keys shouldn't matter. For 'base' the comparison with 'top' is false, which
 * keeps the parts that aren't on top.
 */
function partsOf(parts: Record<string, MatPartChoice>, layers: 'all' | 'base' | 'top') {
  const order = MAT_PARTS.map(({ named }) => named)
  return Object.entries(parts)
    .filter(([part]) => layers === 'all' || isTop(part) === (layers === 'top'))
    .sort(([a], [b]) => order.indexOf(a) - order.indexOf(b))
}

/**
 * What a layer of a scheme's panorama shows. The lower layer has all parts of a flat mat, and only the base of other
 * mats. The upper layer has the parts that lie on top.
 */
function panoramaLayer({ plan, parts, isFlat }: MatScheme, top: boolean) {
  const shown = partsOf(parts, top ? 'top' : isFlat ? 'all' : 'base')
  // Without this check, an empty list would give a layer with no sub-parts instead of no picture.
  return shown.length ? combineParts(plan.product, shown) : undefined
}

/** Parses the name of a layer: car type, car and plan, then view, part, pattern, material, texture and color. */
function readMatName(product: MatProduct, name: string): MatLayer | undefined {
  // Known plan names are tried as prefixes, so hyphens inside the names of cars and plans do no
  // harm. The name "tyfa" is accepted for every product in addition to its own plans.
  const plans = [...matSeries(product).flatMap(({ plans }) => plans), ...flatPlans(product)].map(
    ({ named }) => named,
  )
  for (const plan of [...plans, 'tyfa']) {
    const start = `${product.carType}-${product.named}-${plan}-${MAT_VIEW.named}-`
    if (!name.startsWith(start)) continue
    // What follows the prefix must have exactly five pieces: "dc-mrys-mlnappa-lingwen-jiuhong"
    // gives the part dc, the pattern mrys and so on. A sixth piece lands in "more" and rejects the
    // name.
    const [part, pattern, material, texture, color, ...more] = name.slice(start.length).split('-')
    const known = MAT_PARTS.find(({ named }) => named === part)
    if (!known || !pattern || !material || !texture || !color || more.length) return undefined
    if (!known.textures.some(({ named }) => named === texture)) return undefined
    return combineParts(product, [[part!, { pattern, material, texture, color }]])
  }
  return undefined
}

/** One face of the panorama. It has no seats, which would hide the mats. */
const emptyFace = (renderer: CarRenderer, { body }: MatProduct, number: string) => ({
  ...renderer.faceJob({ body, ...NEUTRAL_INTERIOR }, 0, Number(number) as Face),
  scenery: 'emptyCabin' as const,
})
/**
 * The counterpart of layer for the panorama. The number comes from patterns that admit only 0 to
 * 5, which is what makes the cast to Face valid.
 */
const face =
  (product: MatProduct, { look, subParts }: MatLayer, number: string): Draw =>
  (renderer) =>
    renderer.renderLayer(emptyFace(renderer, product, number), NEUTRAL_INTERIOR, look, subParts)

/** Cars with floor mats; trunk layouts have no panorama. */
const MAT_CARS = MAT_PRODUCTS.filter(({ kind }) => kind !== 'wxd')

/** A tile that shows the nearest mats or the boot. */
const tile =
  (product: MatProduct, originalColors: OriginalColors, look: Look, view = tileJob): Draw =>
  (renderer) =>
    renderer.render(view(renderer, jobOf(renderer, product)), { originalColors }, look)

const SEATS: SubPartKey[] = ['zd_qz', 'zd_qx', 'zd_ez', 'zd_ex', 'zd_sz', 'zd_sx']

export default defineDrawings([
  {
    pattern: /^uploads\/images\/product\/(\d+)\/interior\/(\d)\/(floor\.jpg|seats\.png)$/,
    // The interior is a position in the product's list here, while the panorama's path below has
    // the interior's id.
    draw([, id, interior, file]) {
      const product = matProductOf(id)
      const interiorRecord = product?.interiors[Number(interior)]
      if (!product || !interiorRecord) return undefined
      const car = { originalColors: COLOR_SETS[interiorRecord.colorSet] }
      // The picture includes the original mats. Other mats cover them exactly.
      if (file === 'floor.jpg') return (renderer) => renderer.render(jobOf(renderer, product), car, {})
      if (product.kind === 'wxd') return undefined
      return (renderer) =>
        renderer.renderWithShadow(
          floorJob(renderer, product.body, 'seatedFloor'),
          jobOf(renderer, product),
          car,
          {},
          [...SEATS, 'frame', 'stay'],
        )
    },
  },
  {
    pattern: /^uploads\/images\/product\/(\d+)\/buckle\.png$/,
    draw([, id]) {
      const product = matProductOf(id)
      // The empty look gives jd_kk no cover of its own; listing it in subParts is enough to show
      // it.
      return product?.hasBuckle && product.kind !== 'wxd'
        ? layer(product, { look: {}, subParts: ['jd_kk'] })
        : undefined
    },
  },
  {
    pattern: /^uploads\/images\/product\/(\d+)\/(\d+)\/(\d+)\/(base|top)\.png$/,
    draw([, id, plan, number, layers]) {
      const scheme = findMatScheme(number)
      const product = scheme?.plan.product
      // The path repeats the ids of product and plan, and both must agree with the scheme, so a
      // scheme can't be reached through another product's folder.
      if (!product || scheme.isPlanned || product.id !== Number(id) || scheme.plan.id !== Number(plan))
        return undefined
      const parts = partsOf(scheme.parts, layers as 'base' | 'top')
      // A scheme with nothing on top has no top.png.
      const found = parts.length ? combineParts(product, parts) : undefined
      return found && layer(product, found)
    },
  },
  {
    pattern: /^uploads\/images\/product\/(\d+)\/jd-([^/]+)\.png$/,
    draw([, id, name]) {
      const product = matProductOf(id)
      const found = product && readMatName(product, name!)
      return found && layer(product, found)
    },
  },
  {
    // The panorama of the interior, and the seats in it as a layer.
    pattern: /^uploads\/images\/product\/(\d+)\/interior\/(\d+)\/([01])\/cube([0-5])\.(jpg|png)$/,
    draw([, id, interior, folder, number, format]) {
      const product = matProductOf(id)
      const interiorRecord = product?.interiors.find((entry) => entry.id === Number(interior))
      // Accepts folder 0 with jpg and folder 1 with png. For folder 1 with jpg the comparison is
      // false !== true, so there is no picture.
      if (!product || !interiorRecord || (folder === '0') !== (format === 'jpg')) return undefined
      const car = { originalColors: COLOR_SETS[interiorRecord.colorSet] }
      return (renderer) => {
        const empty = emptyFace(renderer, product, number!)
        // Folder 0 is the full picture of the cabin without seats. Folder 1 takes the same face
        // twice, with and without the seats' scenery, and lists the sub-parts that belong to the
        // layer.
        return folder === '0'
          ? renderer.render(empty, car, {})
          : renderer.renderWithShadow({ ...empty, scenery: 'cabin' }, empty, car, {}, [
              ...SEATS,
              'frame',
              'stay',
            ])
      }
    },
  },
  {
    pattern: /^uploads\/images\/product\/(\d+)\/(\d+)\/(\d+)\/([01])\/cube([0-5])\.png$/,
    draw([, id, plan, number, folder, side]) {
      const scheme = findMatScheme(number)
      const product = scheme?.plan.product
      if (!product || !scheme.hasPanorama || product.id !== Number(id) || scheme.plan.id !== Number(plan))
        return undefined
      const found = panoramaLayer(scheme, folder === '1')
      return found && face(product, found, side!)
    },
  },
  {
    pattern: /^uploads\/images\/product\/(\d+)\/(\d+)\/(\d+)\/vr(_top)?\.png$/,
    draw([, id, plan, number, top]) {
      const scheme = findMatScheme(number)
      const product = scheme?.plan.product
      if (!product || scheme.isPlanned || product.id !== Number(id) || scheme.plan.id !== Number(plan))
        return undefined
      // This is false for trunk products and undefined for an empty layer; the next line handles
      // both.
      const found = product.kind !== 'wxd' && panoramaLayer(scheme, !!top)
      if (!found) return undefined
      const { look, subParts } = found
      return (renderer) => {
        // A face of the cube spans a quarter turn, so four of them make the full turn: faces of
        // 512 pixels give a width of 2048.
        const width = 4 * renderer.facePx('screen')
        return renderPanorama(renderer, { body: product.body, ...NEUTRAL_INTERIOR }, look, 0, {
          width,
          subParts,
          scenery: 'emptyCabin',
        })
      }
    },
  },
  {
    // The folder is named after the layer's file: "jd-...-vr".
    pattern: /^uploads\/images\/product\/footVrDiyImgs\/jd-([^/]+)-vr\/cube([0-5])\.png$/,
    draw([, name, side]) {
      // This path has no product id, so each car tries to read the name, which starts with the
      // car's type and name. The first match wins.
      for (const product of MAT_CARS) {
        const found = readMatName(product, name!)
        if (found) return face(product, found, side!)
      }
      return undefined
    },
  },
  {
    pattern: /^uploads\/images\/footVrBuckle\/\d+\/(\d+)\/cube([0-5])\.png$/,
    draw([, id, side]) {
      const product = matProductOf(id)
      return product?.hasBuckle ? face(product, { look: {}, subParts: ['jd_kk'] }, side!) : undefined
    },
  },
  {
    pattern: /^uploads\/images\/cover\/mat\/(\d+)(?:_(\d))?\.jpg$/,
    draw([, text, interior = '0']) {
      const id = Number(text)
      // The number may be the id of a scheme or of a plan. A plan is shown with its first scheme.
      const scheme = findMatScheme(id) ?? matSchemes(id)[0]
      // A plan without schemes shows the floor with the original mats.
      const product = matProductOf(id) ?? matProductOf(Math.floor(id / 100)) ?? scheme?.plan.product
      const interiorRecord = product?.interiors[Number(interior)]
      const found = scheme && product && combineParts(product, partsOf(scheme.parts, 'all'))
      // The length of the number decides the photo: 70101 has five digits and gets the tile, while
      // 200602 and 7010101 are longer and get the detail.
      return (
        product &&
        interiorRecord &&
        tile(
          product,
          COLOR_SETS[interiorRecord.colorSet],
          found?.look ?? {},
          text!.length > 5 ? detailJob : tileJob,
        )
      )
    },
  },
  {
    pattern: /^appimg\/jd_(\w+)\.png$/,
    draw([, part]) {
      // The first car serves as the model for all parts. The fixed pattern is needed for pk,
      // because INLAYS has to know it.
      const [product] = MAT_CARS
      const found = combineParts(product!, [
        [part!, { pattern: 'jiaogen', material: 'mlnappa', texture: 'lizhiwen', color: 'luoricheng' }],
      ])
      return found && tile(product!, COLOR_SETS.graphite, found.look)
    },
  },
  {
    pattern: /^appimg\/mat_(\d+)\.png$/,
    draw([, id]) {
      const inlays = MAT_PARTS.find(({ named }) => named === 'pk')!.patterns
      const option = [...inlays, PLAIN.noHighSide].find((entry) => entry.id === Number(id))
      const [leather, carpet] = [
        { material: 'lizhiwen', color: 'yueyinghui' },
        { material: 'siquan', color: 'shenkonghei' },
      ]
      // The order matters: the carpet covers both inlay sub-parts, and the last entry then colors
      // those of the chosen inlay. The small one leaves jd_pkd in carpet, and a pattern without
      // inlay leaves both.
      const look: Look = {
        ...all(['jd_dc', 'jd_bb'], leather),
        ...all(['jd_mc', 'jd_pk', 'jd_pkd'], carpet),
        // A dark side would be hard to see on the floor.
        jd_gb: option === PLAIN.noHighSide ? carpet : leather,
        ...all(INLAYS[option?.named ?? ''] ?? [], { material: 'mlnappa', color: 'luoricheng' }),
      }
      return option && tile(MAT_CARS[0]!, COLOR_SETS.graphite, look, matJob)
    },
  },
])
