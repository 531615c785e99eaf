import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Content } from './send'

interface Painter {
  drawPicture(path: string, options: { cacheDir: string }): Promise<Content | null>
  prepare(options: { cacheDir: string }): Promise<unknown>
}

// The painter brings worker threads and an image library along: load it with the first picture.
const file = new URL('./car/index.ts', import.meta.url)
let painter: Promise<Painter> | undefined
const loadPainter = () => (existsSync(file) ? (painter ??= import(file.href) as Promise<Painter>) : undefined)

const options = (dataFolder: string) => ({ cacheDir: join(dataFolder, 'pictures') })

export const drawnPicture = async (path: string, dataFolder: string) =>
  (await (await import('./pictures/posters')).drawPoster(path)) ??
  (await (await loadPainter())?.drawPicture(path, options(dataFolder))) ??
  null

/** Draws what the first visitor will see, before somebody waits for it. */
export const preparePictures = async (dataFolder: string) =>
  (await loadPainter())?.prepare(options(dataFolder))
