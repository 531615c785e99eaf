import { renderCover, type CoverPhoto } from './coverPhotos'
import { type ModelDescription, modelBytes } from './models'
import { type SceneFile, sceneBytes } from './scenes'

/**
 * Describes a file to create: a model, a part of a scene, or the picture of a tile. It is plain data, for worker
 * threads and cache keys.
 */
export type ModelJob = ModelDescription | SceneFile | { kind: 'cover'; photo: CoverPhoto }

/**
 * Creates a file. With `isSmall`, it has fewer triangles and pixels. `car` is the model file of the car on a tile's
 * picture.
 */
export function createModelFile(job: ModelJob, isSmall: boolean, car?: Uint8Array): Promise<Buffer> {
  if (job.kind === 'cover') return renderCover(job.photo, isSmall, car)
  return 'scene' in job ? sceneBytes(job, isSmall) : modelBytes(job, isSmall)
}
