/*
 * Builds panoramas from a table of named presets, each derived from the `interior` settings. The
 * caller names a preset and passes the stage options. The preset's `antialias` goes to the stage,
 * the whole preset goes to the panorama, and the panorama is entered before it is returned.
 */
import { Stage, type StageOptions } from '../core/stage'
import { FRONT } from './firstFrame'
import { Panorama } from './panorama'
import type { PanoramaOptions } from './types'

/**
 * Leaves out `antialias`, because these options are later spread over the preset's value and would
 * replace it.
 */
type EngineOptions = Omit<StageOptions, 'antialias'> & { fov?: number }
type Start = PanoramaOptions & Pick<StageOptions, 'antialias'>

export const interior: Start = {
  antialias: false,
  fov: FRONT.fov,
  near: 30,
  inputOn: 'touch',
  damping: 0.05,
  rotateSpeed: 0.5,
  pan: false,
  wheelZoom: true,
  noCache: true,
  idleStopMs: 30_000,
  startPose: 'front',
}

/** Settings of the panoramas that have a canvas of their own. These are their only differences. */
const STARTS = {
  interior,
  seat: { ...interior, antialias: true, fov: 85, idleStopMs: null, startPose: 'seat' },
  floor: { ...interior, antialias: true, inputOn: 'canvas', noCache: false, idleStopMs: null },
  van: {
    ...interior,
    antialias: true,
    fov: 45,
    near: 1,
    inputOn: 'canvas',
    damping: 0.07,
    rotateSpeed: 0.2,
    pan: true,
    wheelZoom: false,
    noCache: false,
    idleStopMs: null,
  },
} as const satisfies Record<string, Start>

export interface OwnPanorama {
  panorama: Panorama
  dispose(): void
}

/** Creates a panorama with its own stage. `dispose()` frees everything, including the WebGL context. */
export function createPanorama(start: keyof typeof STARTS, { fov, ...place }: EngineOptions): OwnPanorama {
  const settings: Start = STARTS[start]
  const stage = new Stage({ antialias: settings.antialias, ...place })
  // `fov` has to follow the spread to win over the preset: "van" without a `fov` gets 45, with
  // `fov: 60` it gets 60.
  const panorama = new Panorama(stage, { ...settings, fov: fov ?? settings.fov })
  panorama.enter()
  return {
    panorama,
    dispose() {
      panorama.dispose()
      stage.dispose()
    },
  }
}
