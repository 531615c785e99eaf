/*
 * Checks the panorama address of mats from both ends: `vrLaunch` builds the layers, `vrAddress`
 * writes them, and `readVrLaunch` and `topLayers` have to get the same look back. Further cases
 * cover addresses without a look and the messages for missing panoramas. The cases vary one shared
 * `look`.
 */
import { expect, test } from 'vitest'
import { settings } from '@/settings'
import { readVrLaunch, topLayers, vrAddress } from './launch'
import type { MatLook } from '../look'
import { vrLaunch, type VrLook, missingVrMessage } from './vrLook'

const base = `${settings.host}uploads/images/`
const car = { id: 7, buckle_vr_image_path: 'x' }
const look: VrLook = {
  car,
  originalColor: { id: 9 },
  mode: '360',
  plan: { id: 70, title: '尊享 & 双层' },
  scheme: { id: 701 },
  hasTop: true,
}
const picture = (name: string) => `${base}product/7/${name}.png`
/**
 * Only the first two parts become layers. The picture of "pk" lies outside the car's product
 * folder and "gb" has none, so `partFolder` returns undefined for both.
 */
const parts = [
  { named: 'dc', layer: picture('jd-a-b-c-zj-dc-%E5%A4%A7%20%E9%9D%A2-hei') },
  { named: 'mc', layer: picture('jd-a-b-c-zj-mc-hei') },
  { named: 'pk', layer: '/static/images/nullBg.png' },
  { named: 'gb' },
]
const ditu = [{ key: 'ditu', value: `${base}product/7/interior/9/0/`, planName: '尊享 & 双层' }]
const plan = { key: 'plan', value: `${base}product/7/70/701/0/` }
const planSeat = { key: 'planSeat', value: `${base}product/7/70/701/1/` }
const buckle = { key: 'buckle', value: `${base}footVrBuckle/4/7/` }
const dituSeat = { key: 'dituSeat', value: `${base}product/7/interior/9/1/` }

// Without a top, a scheme loses its clips as well as "planSeat". Single parts keep the clips even
// then, which is why "buckle" is expected in the last case.
test.each<[string, Partial<VrLook>, object[], string[]]>([
  ['shaped mats with a top layer', {}, [plan, planSeat, buckle], ['planSeat', 'buckle']],
  ['shaped mats without a top layer', { hasTop: false }, [plan], ['plan']],
  ['flat mats', { mode: 'pm' }, [plan, buckle], ['plan', 'buckle']],
  ['a car without clips', { car: { id: 7 } }, [plan, planSeat], ['planSeat']],
  [
    'single parts, without those that have no picture',
    { parts, hasTop: false },
    [
      { key: 'dc', value: `${base}product/footVrDiyImgs/jd-a-b-c-zj-dc-%E5%A4%A7%20%E9%9D%A2-hei-vr/` },
      { key: 'mc', value: `${base}product/footVrDiyImgs/jd-a-b-c-zj-mc-hei-vr/` },
      buckle,
    ],
    ['mc', 'buckle'],
  ],
])('%s: the page reads the layers that the editor wrote', (_, change, between, tops) => {
  const launch = vrLaunch({ ...look, ...change }, 4)
  // The "&" in the plan's title and the "%" in the part's file name must survive this step, so the
  // list has to be encoded as a whole.
  const address = new URL(vrAddress(launch), 'http://shop.test/').href
  const read = readVrLaunch(address)
  expect(JSON.stringify(read.layers)).toBe(JSON.stringify([...ditu, ...between, dituSeat]))
  expect(read.hasTop).toBe(launch.hasTop)
  expect(topLayers(read.layers)).toEqual(tops)
})

// "%7B%7D" decodes to an object, which isn't a list, and a lone "%" makes `decodeURIComponent`
// throw.
test.each(['', '?imgs=', '?is_mc=1&imgs=%7B%7D', '?imgs=%'])('the address "%s" contains no look', (query) => {
  expect(readVrLaunch(`http://shop.test/static/footVr${query}`).layers).toEqual([])
})

test.each([
  [undefined, 1, '该车型暂无vr数据'],
  ['pano', 0, '该方案暂无vr数据'],
  ['pano', '0', '该方案暂无vr数据'],
  ['pano', '', '该方案暂无vr数据'],
  ['pano', undefined, undefined],
  ['pano', 3, undefined],
])(
  'the panorama of a car with the photo %s and a scheme with `cube_zip` %s: error message %s',
  (vr_image_path, cube_zip, reason) => {
    const originalColor = { view: [{ image_path: '', vr_image_path }] }
    const scheme = { productColor: [{ cube_zip, productColorImage: [] }] }
    const look = { originalColor, scheme } as unknown as MatLook
    expect(missingVrMessage(look)).toBe(reason)
    // An empty list of parts is still a list, so `cube_zip` no longer matters. The car's photo is
    // required all the same.
    expect(missingVrMessage({ ...look, parts: [] })).toBe(vr_image_path ? undefined : reason)
  },
)
