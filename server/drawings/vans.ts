import { defineDrawings } from '../drawing'
import { modelFile } from '../modelWorker'

/** The sky for pages that contain the rest of their scene. */
export default defineDrawings([
  {
    pattern: /^modelMtls\/bg\.jpg$/,
    draw: () => (renderer) => modelFile(renderer, { kind: 'sky', scene: 'studio' }, 'image/jpeg'),
  },
])
