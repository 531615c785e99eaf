import { defineDrawings } from '../drawing'
import { modelFile } from '../workshop'

/** The sky of pages that bring the rest of their scene along. */
export default defineDrawings([
  {
    pattern: /^modelMtls\/bg\.jpg$/,
    draw: () => (studio) => modelFile(studio, { kind: 'sky', scene: 'studio' }, 'image/jpeg'),
  },
])
