import { createModelFile, type ModelJob } from '../model/createModelFile'

export interface WorkerJob {
  job: ModelJob
  /** Fewer triangles and pixels, for tests. */
  isSmall: boolean
  /** Model file of the car on a picture. */
  car?: Uint8Array
}

export async function runJob({ job, isSmall, car }: WorkerJob): Promise<[Uint8Array]> {
  return [await createModelFile(job, isSmall, car)]
}
