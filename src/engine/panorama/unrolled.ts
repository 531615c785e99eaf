import { CanvasTexture, LinearFilter, Mesh, MeshBasicMaterial, SphereGeometry } from 'three'
import { latest } from '@/base/latest'
import { loadPicture } from '../core/pictures'
import { Stage } from '../core/stage'
import type { EngineUi } from '../core/ui'
import { View } from '../core/view'

/** An equirectangular panorama: one picture, or numbered slices with a low-resolution picture of the whole. */
export type UnrolledPicture = { whole: string } | { lowRes: string; slice: (number: number) => string }

const WIDTH = 4096
const COLUMNS = 16
const ROWS = 8
const SIDE = WIDTH / COLUMNS
const FOV = 90
/** Slices are uploaded together after this time, because each upload transfers the whole picture. */
const UPLOAD_MS = 200

/** Shows panoramas that haven't been cut into tiles yet. They rotate slowly until they are touched. */
export function createUnrolledView(container: HTMLElement, ui: EngineUi) {
  const stage = new Stage({ container, inputElement: container, ui, antialias: false })
  const view = new View(stage, {
    fov: FOV,
    near: 1,
    inputOn: 'canvas',
    damping: 0.05,
    rotateSpeed: 0.5,
    pan: false,
    isInside: true,
    clearColor: '#0d0d0d',
    isLit: false,
    sortObjects: false,
  })
  const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: WIDTH / 2 })
  const drawing = canvas.getContext('2d')!
  const texture = new CanvasTexture(canvas)
  texture.generateMipmaps = false
  texture.minFilter = LinearFilter
  // Mirror the sphere, because it is seen from inside, and rotate it so that the center of the picture is in front.
  const sphere = new SphereGeometry(1000, 64, 32).scale(-1, 1, 1).rotateY(-Math.PI / 2)
  const material = new MeshBasicMaterial({ map: texture })
  view.scene.add(new Mesh(sphere, material))
  view.camera.position.set(0, 0.42, 0.9)
  const { controls, loop } = view
  controls.autoRotate = true
  controls.autoRotateSpeed = -0.6
  const stopTurning = () => (controls.autoRotate = false)
  container.addEventListener('pointerdown', stopTurning)
  stage.show(view)
  loop.start()

  const choice = latest()
  let upload: ReturnType<typeof setTimeout> | undefined
  function refresh() {
    clearTimeout(upload)
    upload = undefined
    texture.needsUpdate = true
    view.isBlank = false
    loop.drawNow()
  }
  async function draw(address: string, signal: AbortSignal, x = 0, y = 0, width = WIDTH, height = WIDTH / 2) {
    const picture = await loadPicture(address, { signal })
    drawing.drawImage(picture, x, y, width, height)
    picture.close()
  }

  return {
    async show(picture: UnrolledPicture): Promise<'shown' | 'missing' | 'superseded'> {
      const { signal, isCurrent } = choice.next()
      try {
        await draw('whole' in picture ? picture.whole : picture.lowRes, signal)
      } catch {
        return isCurrent() ? 'missing' : 'superseded'
      }
      refresh()
      if ('slice' in picture)
        for (let i = 0; i < COLUMNS * ROWS; i++)
          void draw(
            picture.slice(i + 1),
            signal,
            (i % COLUMNS) * SIDE,
            Math.floor(i / COLUMNS) * SIDE,
            SIDE,
            SIDE,
          )
            .then(() => (upload ??= setTimeout(refresh, UPLOAD_MS)))
            // Where a slice is missing, the low-resolution picture stays visible.
            .catch(() => {})
      return 'shown'
    },
    dispose() {
      choice.cancel()
      clearTimeout(upload)
      container.removeEventListener('pointerdown', stopTurning)
      for (const own of [sphere, material, texture, view, stage]) own.dispose()
    },
  }
}
export type UnrolledView = ReturnType<typeof createUnrolledView>
