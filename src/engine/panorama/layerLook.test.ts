import { expect, test } from 'vitest'
import type { FaceCube } from './faceCube'
import { FACES, type Faces } from './faces'
import { LayerLook } from './layerLook'
import type { FaceLoader } from './faceLoader'

test('addresses() lists the accessories of a layer directly after that layer', async () => {
  const faceLoader = {
    async loadCube({ sources, planes }: FaceCube, faces: Faces) {
      for (const face of FACES) {
        sources[face] = faces
        planes[face]!.visible = true
      }
    },
  } as unknown as FaceLoader
  const { signal } = new AbortController()
  const look = new LayerLook(faceLoader)
  const layer = (key: string) => ({ key, prefix: `${key}/cube`, type: 'png' as const })
  await look.load([layer('seats'), layer('doors')], signal, () => {})
  await look.addSubLayers(look.layer('seats')!, [layer('piping')], signal)
  expect(look.addresses(2, '6k')).toEqual(['seats/cube2.png', 'piping/cube2.png', 'doors/cube2.png'])
})
