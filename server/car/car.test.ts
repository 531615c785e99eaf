/*
 * Checks the drawing of pictures from request path to pixels, mostly by getting one view in two
 * ways and comparing the results. A path goes through `drawPicture`, sharp decodes the returned
 * bytes, and single pixels are set against other pictures, against `colorAt` or against a direct
 * render. Comparisons allow small color differences, and many also a small share of differing
 * pixels. The tests share one `options` object, whose temporary cache directory exists only
 * between `beforeAll` and `afterAll`. Other tests look only at paths, types and sizes.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { FACES, faceDirection } from '../../src/engine/panorama/faces'
import { albums } from '../endpoints/home'
import { attributes, interiorId, partsOf, viewsOf } from '../shop/attributes'
import { BRANDS, carOf, CARS } from '../shop/cars'
import { type Look, type SubPartKey, SUB_PARTS } from '../shop/parts'
import { interiorPaths, exteriorPaths } from '../shop/pregeneratedPaths'
import { findScheme, planHues, planTree, schemesOf } from '../shop/plans'
import { colorAt, drawPicture, findPicture, carRendererFor } from '.'
import { directionToFace } from './directionToFace'

/** An eighth of the usual size: faces of 128 pixels, tiles of a face of 256 pixels. */
const options = { cacheDir: '', scale: 1 / 8 }
// The first test also builds the car's scene, which takes long on a slow machine.
vi.setConfig({ testTimeout: 300_000 })
// `options` gets its directory only here, after the module has loaded. Code that copies `options`
// must therefore run inside a test, or the copy keeps the initial `cacheDir`.
beforeAll(async () => {
  options.cacheDir = await mkdtemp(join(tmpdir(), 'car-'))
})
afterAll(() => rm(options.cacheDir, { recursive: true, force: true, maxRetries: 9 }))

const product = 'uploads/images/product/101/'
const scheme = `${product}10101/1010101/`
const look = findScheme(1010101)!.look

/**
 * Decoded picture with interleaved channels: three bytes a pixel for a JPEG in color, four for a
 * PNG with alpha. `at` returns one number per channel.
 */
interface Pixels {
  data: Buffer
  width: number
  height: number
  at(x: number, y: number): number[]
}
async function pixels(path: string): Promise<Pixels> {
  const picture = await drawPicture(path, options)
  expect(picture, path).not.toBeNull()
  const { data, info } = await sharp(picture!.body).raw().toBuffer({ resolveWithObject: true })
  // Rows lie one after another without padding. In an RGB picture 64 pixels wide, (2, 1) starts at
  // byte (64 + 2) * 3 = 198. Coordinates aren't checked against the width.
  const at = (x: number, y: number) => {
    const from = (y * info.width + x) * info.channels
    return [...data.subarray(from, from + info.channels)]
  }
  return { data, width: info.width, height: info.height, at }
}
/**
 * Compares red, green and blue only, never alpha. One channel that is off by 25 or more is enough;
 * 24 still counts as equal, which leaves room for JPEG losses.
 */
const isDifferent = (a: number[], b: number[]) => [0, 1, 2].some((c) => Math.abs(a[c]! - b[c]!) > 24)
/**
 * An empty list gives 0 / 0 = NaN, which fails `toBeLessThan` and `toBeGreaterThan` alike, so a
 * test that compared nothing can't pass.
 */
const trueFraction = (list: boolean[]) => list.filter(Boolean).length / list.length

test('faces, tiles and the panorama picture show the same in every direction', async () => {
  const faces = await Promise.all(FACES.map((face) => pixels(`${scheme}0/vague_${face}.jpg`)))
  const unrolled = await pixels(`${scheme}view_0.jpg`)
  const sides = faces.map(({ width }) => width)
  expect([...sides, unrolled.width, unrolled.height]).toEqual([64, 64, 64, 64, 64, 64, 512, 256])
  // Turns a face coordinate from -1 to 1 into a pixel index. The cap is needed at the far edge: 1
  // gives 64, one more than the last pixel.
  const place = (part: number) => Math.min(63, Math.floor((part + 1) * 32))

  for (const face of FACES) {
    // Collects one verdict per sample, so that a face fails by its share of wrong pixels and not
    // by a single one.
    const wrong: Record<string, boolean[]> = { unrolled: [], asked: [], seam: [] }
    for (let i = 2; i < 64; i += 5)
      for (let j = 2; j < 64; j += 5) {
        const seen = faces[face]!.at(i, j)
        // Aims at the centre of the pixel, not its corner: i = 2 gives 5 / 64 - 1, about -0.92.
        const direction = faceDirection(face, (2 * i + 1) / 64 - 1, (2 * j + 1) / 64 - 1)
        const [x, y, z] = direction
        // Position in the unrolled picture as fractions of its width and height. Straight ahead
        // (-z) is the middle, 0.5, and +x is 0.75; `fall` runs from 0 straight up to 1 straight
        // down.
        const turn = Math.atan2(x, -z) / (2 * Math.PI) + 0.5
        const fall = 0.5 - Math.atan2(y, Math.hypot(x, z)) / Math.PI
        wrong.unrolled!.push(isDifferent(seen, unrolled.at(Math.floor(turn * 512), Math.floor(fall * 256))))
        wrong.asked!.push(isDifferent(seen, (await colorAt(101, look, 0, direction, options)).rgb))
      }
    // One pixel beyond the edge of a face lies the first pixel of the next face.
    for (let i = 0; i < 64; i++) {
      const along = (2 * i + 1) / 64 - 1
      for (const [a, b] of [
        [-1, along],
        [1, along],
        [along, -1],
        [along, 1],
      ] as const) {
        // A pixel is 2 / 64 wide in these coordinates, so 1.016 lies about half a pixel beyond the
        // edge, at the centre of the neighbour's first pixel.
        const [next, c, d] = directionToFace(...faceDirection(face, a * 1.016, b * 1.016))
        expect(next).not.toBe(face)
        wrong.seam!.push(
          isDifferent(faces[face]!.at(place(a), place(b)), faces[next]!.at(place(c), place(d))),
        )
      }
    }
    // Some pixels may differ, because edges fall on other pixels at each size.
    for (const [name, list] of Object.entries(wrong))
      expect(trueFraction(list), `${name}, face ${face}`).toBeLessThan(0.15)
  }

  // The four tiles that meet in the middle of an 8 by 8 grid: 3_3, 3_4, 4_3 and 4_4, row before
  // column.
  const tiles = await Promise.all(
    [0, 1, 2, 3].map((i) => pixels(`${scheme}0/cube_0_${3 + (i >> 1)}_${3 + (i & 1)}.jpg`)),
  )
  const wrong = []
  for (let x = 24; x < 40; x++)
    for (let y = 24; y < 40; y++) {
      // One pixel of the face covers 4 by 4 pixels of the tiles, whose mean is compared. For x =
      // 33, y = 25 the index is 0 * 2 + 1, tile 3_4, and the block starts at its pixel (4, 4).
      const tile = tiles[(y >> 5) * 2 + (x >> 5)]!
      const mean = [0, 0, 0]
      for (let i = 0; i < 16; i++)
        tile.at((x % 8) * 4 + (i & 3), (y % 8) * 4 + (i >> 2)).forEach((value, c) => (mean[c]! += value / 16))
      wrong.push(isDifferent(faces[0]!.at(x, y), mean))
    }
  expect(trueFraction(wrong), 'tiles').toBeLessThan(0.15)
})

/** Path of one part's layer, as the editor builds it. */
function layerPath(car: number, key: SubPartKey, { material, color, pattern }: Look[SubPartKey] & object) {
  const { brand_named, car_named, year_named, named } = carOf(car)!.record
  const { part, subPart } = SUB_PARTS.find((subPart) => subPart.key === key)!
  const names = [part.named, brand_named, car_named, year_named, named, 'xingmu', 'zj', subPart.named]
  // Absent values are dropped, because an empty one would leave an extra hyphen in the path.
  const covering = [pattern, material, color].filter(Boolean)
  return `uploads/images/product/${car}/vr/pngImgs/vr-${[...names, ...covering].join('-')}/`
}

test("a part's layer covers exactly that part", async () => {
  const layer = await pixels(`${layerPath(101, 'ybt_xb', look.ybt_xb!)}cube0.png`)
  let covered = 0
  for (let x = 1; x < 128; x += 3)
    for (let y = 1; y < 128; y += 3) {
      const [, , , alpha] = layer.at(x, y)
      // Only the part is read, so an empty look will do. The sign of y is turned because rows run
      // downwards while y points up.
      const { part } = await colorAt(101, {}, 0, [(2 * x + 1) / 128 - 1, 1 - (2 * y + 1) / 128, -1], options)
      // Points beside a change of alpha are skipped, since there the layer and the single ray may
      // fall on different sides of an outline. For the bottom row the neighbour below is
      // undefined, which also counts as an edge.
      const isEdge = [-1, 1].some((d) => layer.at(x + d, y)[3] !== alpha || layer.at(x, y + d)[3] !== alpha)
      if (isEdge) continue
      expect(alpha, `${x} ${y}`).toBe(part === 'ybt_xb' ? 255 : 0)
      if (alpha) covered++
    }
  // Without this, a layer that is transparent everywhere would pass if the part weren't in view.
  expect(covered).toBeGreaterThan(20)
})

test('layers over the original interior give the same picture as the whole scheme', async () => {
  const face = 5
  const base = await pixels(`${product}interior/${interiorId(101, 0)}/0/cube_${face}.jpg`)
  // Floats keep the fractions between layers, so rounding errors don't add up.
  const sum = Float32Array.from(base.data)
  for (const [key, cover] of Object.entries(look) as [SubPartKey, Look[SubPartKey] & object][]) {
    const { data } = await pixels(`${layerPath(101, key, cover)}cube${face}.png`)
    // Ordinary alpha blending; the base has three channels a pixel, the layer four. A value of 100
    // under 200 with alpha 51 becomes 100 + 100 * 51 / 255 = 120.
    for (let i = 0; i < sum.length / 3; i++)
      for (let c = 0; c < 3; c++)
        sum[i * 3 + c]! += ((data[i * 4 + c]! - sum[i * 3 + c]!) * data[i * 4 + 3]!) / 255
  }
  const whole = await carRendererFor(options).renderFace(carOf(101)!, look, 0, face)
  const { data } = await sharp(whole.body).raw().toBuffer({ resolveWithObject: true })
  const far = Array.from(data, (value, i) => Math.abs(value - sum[i]!) > 24)
  expect(trueFraction(far)).toBeLessThan(0.001)
})

test('color zones over the original interior give the same picture as the whole scheme, also when the second row is hidden', async () => {
  const [car, face] = [carOf(111)!, 2] as const
  const scheme = schemesOf(11101)[2]!
  // Zones with a higher level are laid down first, so lower levels end up on top. The order
  // matters wherever layers overlap.
  const zones = planHues(11101).sort((a, b) => b.level - a.level)
  const base = await pixels(`uploads/images/product/111/interior/${interiorId(111, 0)}/0/cube_${face}.jpg`)
  const sum = Float32Array.from(base.data)
  const renderer = carRendererFor(options)
  const job = renderer.faceJob(car, 0, face)
  // Compares a fresh render with `sum` as it stands at the moment of the call, so the result
  // depends on which zones have been added. Only the scenery of the job changes; viewpoint and
  // size stay the same.
  const differs = async (scenery: 'cabin' | 'openCabin') => {
    const { body } = await renderer.render({ ...job, scenery }, car, findScheme(scheme.id)!.look)
    const whole = await sharp(body).raw().toBuffer()
    return trueFraction(Array.from(whole, (value, i) => Math.abs(value - sum[i]!) > 24))
  }
  for (const { hue_type_id } of zones) {
    // The layer of the second row lies above all others.
    if (hue_type_id === 9) expect(await differs('openCabin')).toBeLessThan(0.01)
    const { hue_id } = scheme.hue.find((entry) => entry.hue_type_id === hue_type_id)!
    const { data } = await pixels(`uploads/images/product/111/11101/hue/${hue_id}/0/cube${face}.png`)
    for (let i = 0; i < sum.length / 3; i++)
      for (let c = 0; c < 3; c++)
        sum[i * 3 + c]! += ((data[i * 4 + c]! - sum[i * 3 + c]!) * data[i * 4 + 3]!) / 255
  }
  expect(await differs('cabin')).toBeLessThan(0.01)
})

test.each([
  ['saloon', 101, 1],
  ['SUV', 121, 1],
  ['van', 111, 2],
])('a view to the back of the %s shows the last row between the doors', async (_, id, view) => {
  // `turn` is in radians from straight back (+z), positive towards +x, and the ray points slightly
  // down. So 1 and -1 look about 57 degrees to either side.
  const partAt = async (turn: number) =>
    (await colorAt(id, {}, view, [Math.sin(turn), -0.25, Math.cos(turn)], options)).part
  expect(await partAt(0.5)).toMatch(/^zd_/)
  for (const turn of [-1, 1]) expect(await partAt(turn)).toMatch(/^mb_/)
})

test('cars with the same body have different cabins if their makers differ', async () => {
  // Both saloons have the same colors, so only their shapes can differ.
  const [first, second] = await Promise.all(
    [192, 132].map((id) => pixels(`uploads/images/cover/car/${id}_wide.jpg`)),
  )
  const places = Array.from({ length: first!.width * first!.height }, (_, i) => i * 3)
  const differ = trueFraction(
    places.map((at) =>
      isDifferent([...first!.data.subarray(at, at + 3)], [...second!.data.subarray(at, at + 3)]),
    ),
  )
  // The lower limit demands a visible difference in shape; the upper one makes sure that the two
  // pictures still largely agree.
  expect(differ).toBeGreaterThan(0.02)
  expect(differ).toBeLessThan(0.5)
})

test('two requests for one view in different colors trace it only once', async () => {
  // Otherwise views that may be needed next would be traced as well.
  const empty = { ...options, cacheDir: join(options.cacheDir, 'empty'), isOnDemandOnly: true }
  const [one, two] = await Promise.all(
    ['1010101', '1010102'].map((id) => drawPicture(`${product}10101/${id}/1/vague_3.jpg`, empty)),
  )
  expect(carRendererFor(empty).gBuffers.traced).toBe(1)
  // Equal bytes would mean that sharing the trace had also shared the colors.
  expect(one!.body.equals(two!.body)).toBe(false)
})

test('every picture that is named in a record or pregenerated can be drawn', () => {
  const named = new Set([...albums.map((album) => album.cover_url), ...interiorPaths(), ...exteriorPaths()])
  // Finds paths at any depth by searching the JSON text; `replace` serves only to visit the
  // matches, and its result is dropped. A path must fill the whole string and end in a
  // three-character extension.
  const collect = (value: unknown) =>
    JSON.stringify(value).replace(/"((?:uploads|appimg)[^"]+\.\w{3})"/g, (_, path: string) => {
      named.add(path)
      return ''
    })
  collect(BRANDS)
  for (const { record } of CARS) {
    for (const plan of planTree(record.id).flatMap((group) =>
      group.child.flatMap((series) => series.plans),
    )) {
      collect([plan, schemesOf(plan.id), planHues(plan.id)])
      const zones = planHues(plan.id, true)
      for (const zone of zones)
        for (const hue of zone.data.flatMap((entry) => ('data' in entry ? entry.data : [])))
          named.add(
            `uploads/images/product/${record.id}/${plan.id}/hue/${hue.hue_id}/0/cube1.${zones.length > 1 ? 'png' : 'jpg'}`,
          )
    }
    viewsOf(record.id).forEach((_, view) =>
      named.add(`uploads/images/product/${record.id}/interior/${interiorId(record.id, view)}/0/cube_2.jpg`),
    )
    for (const { id, children } of partsOf(record))
      for (const child of children)
        collect(attributes({ product_id: record.id, type_id: id, need_attr_type: 4, current_id: child.id }))
  }
  // Guards the next check, which would pass trivially if hardly any paths had been collected.
  expect(named.size).toBeGreaterThan(1000)
  // Only looks the paths up and draws nothing, which keeps so many of them affordable. Filtering
  // makes a failure list the paths that weren't found.
  expect([...named].filter((path) => !findPicture(path))).toEqual([])
})

test.each([
  `${product}interior/../../../keys.json`,
  `${product}10101/404/0/vague_0.jpg`,
  `${layerPath(101, 'ybt_xb', { material: 'mlnappa', color: 'queshi' })}cube0.png`,
  `${product}10101/1010101/0/cube_6_0_0.jpg`,
  `${product}10101/1010101/0/cube_0_8_0.jpg`,
  `${product}10101/1010101/9/vague_0.jpg`,
  'uploads/images/product/191/19101/1910106/0/vague_0.jpg',
  'uploads/images/cover/scene/1010101_seat_99999x99999.jpg',
  'uploads/images/cover/scene/1010101_constructor_800x500.jpg',
  'appimg/__proto__.jpg',
  `uploads/${'a'.repeat(500)}.jpg`,
])('there is no picture for %s', async (path) => {
  // Each path must give null, not an exception. Some miss by one step, such as face 6 where the
  // last is 5, or tile row 8 where the last is 7. `constructor` and `__proto__` are found on
  // ordinary objects by inheritance, so lookups by name must consider own keys only.
  expect(await drawPicture(path, options)).toBeNull()
})

test.each([
  ['uploads/images/busyPlanColor/1010101/0/vague_0.jpg', 'image/jpeg', 64, 64],
  [`${product}interior/1011/0/cube0.jpg`, 'image/jpeg', 128, 128],
  [`${product}interior/1011/1/cube5.png`, 'image/png', 128, 128],
  [`${product}10105/1010501/1/cube5.png`, 'image/png', 128, 128],
  [`${scheme}vr_0.png`, 'image/png', 512, 256],
  ['uploads/images/slice/1010101_0/vr_128.jpg', 'image/jpeg', 256, 256],
  [`${product}10103/hue/101030101/0/cube0.jpg`, 'image/jpeg', 128, 128],
  ['uploads/images/cover/swatch/mlnappa_jiuhong.jpg', 'image/jpeg', 240, 240],
  ['uploads/images/cover/brand/beiyu.png', 'image/png', 200, 200],
])('%s is drawn with the right type and size', async (path, type, width, height) => {
  const picture = await drawPicture(path, options)
  expect(picture?.type).toBe(type)
  // Reads the size from the encoded bytes, whereas `type` is only what `drawPicture` reports.
  expect(await sharp(picture!.body).metadata()).toMatchObject({ width, height })
})

test("a van's mask is fully transparent", async () => {
  const { data } = await pixels('uploads/images/product/111/mask/0/cube5.png')
  // Comparing all the data also fixes the size: four bytes are a single RGBA pixel.
  expect([...data]).toEqual([0, 0, 0, 0])
})

test('a tutorial is a WebM video', async () => {
  const film = await drawPicture('video_course/course_zd.mp4', options)
  expect(film?.type).toBe('video/webm')
  // The type follows the content, not the path's mp4 extension. These four bytes open the EBML
  // header with which a WebM file starts.
  expect(film!.body.readUInt32BE()).toBe(0x1a45dfa3)
})
