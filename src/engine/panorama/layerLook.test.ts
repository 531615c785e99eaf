/*
 * Checks the order of a layered look's picture addresses and which accessories survive an abort,
 * using a fake loader that needs neither renderer nor network.
 */
import { expect, test } from 'vitest'
import type { FaceCube } from './faceCube'
import { FACES, type Faces } from './faces'
import { LayerLook } from './layerLook'
import type { FaceLoader } from './faceLoader'

/**
 * Fills in `sources` before its promise is returned, because `addresses()` reads them for each
 * cube.
 */
const faceLoader = {
  async loadCube({ sources, planes }: FaceCube, faces: Faces) {
    for (const face of FACES) {
      sources[face] = faces
      planes[face]!.visible = true
    }
  },
} as unknown as FaceLoader
const layer = (key: string) => ({ key, prefix: `${key}/cube`, type: 'png' as const })

async function seatsAndDoors() {
  const look = new LayerLook(faceLoader)
  await look.load([layer('seats'), layer('doors')], new AbortController().signal, () => {})
  return look
}

test('addresses() lists the accessories of a layer directly after that layer', async () => {
  const look = await seatsAndDoors()
  await look.addSubLayers(look.layer('seats')!, [layer('piping')], new AbortController().signal)
  // Without `hd` prefixes, '6k' falls back to `prefix`: 'seats/cube' + 2 + '.png'.
  expect(look.addresses(2, '6k')).toEqual(['seats/cube2.png', 'piping/cube2.png', 'doors/cube2.png'])
})

test('accessories are removed again if their loading is aborted, and earlier ones stay', async () => {
  const look = await seatsAndDoors()
  await look.addSubLayers(look.layer('seats')!, [layer('piping')], new AbortController().signal)
  const loading = new AbortController()
  // Not awaited: the cube is attached during the call itself, so the next line already finds it.
  void look.addSubLayers(look.layer('seats')!, [layer('headrest')], loading.signal)
  expect(look.subLayer('seats', 'headrest')).toBeDefined()
  // Abort listeners run synchronously, and this one spares the cubes that were there before its
  // call, here `piping`.
  loading.abort()
  expect(look.addresses(2, '6k')).toEqual(['seats/cube2.png', 'piping/cube2.png', 'doors/cube2.png'])
})
