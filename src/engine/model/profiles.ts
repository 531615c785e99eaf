import type { PanoramaOptions } from '../panorama/types'

/** How the cars of one family of pages behave. */
export interface CarProfile {
  clearColor: string
  /** Draw the nearest opaque things first. */
  sortObjects: boolean
  /** The camera stays out of the car. */
  collides: boolean
  /** Turning by itself goes on some time after a touch. */
  resumesRotation: boolean
  /** A part of the split body is painted like the whole body: with films. */
  paintsSplitParts: boolean
  /** What follows the body's paint keeps the shadows of its own shape. */
  followersKeepAoMap: boolean
  /** Whose shadows a part of the split body wears when a material file dresses it. */
  splitAoMap: 'body' | 'own or body' | 'own'
  /** What the parts of the split body take over from the body besides its paint. */
  splitEntry: 'shade and film' | 'shade' | 'paint'
  liveryHasAoMap: boolean
  /** Lit decals are large and stand upright; unlit ones are small and land at a random turn. */
  decals: 'lit' | 'unlit'
  /** Scenes say how high and how low one may look. */
  scenesLimitTilt: boolean
  /** Where one sits first in the panorama of the car's inside. */
  seat: PanoramaOptions['startPose']
}

const exterior: CarProfile = {
  clearColor: '#000000',
  sortObjects: true,
  collides: false,
  resumesRotation: true,
  paintsSplitParts: true,
  followersKeepAoMap: true,
  splitAoMap: 'body',
  splitEntry: 'shade and film',
  liveryHasAoMap: true,
  decals: 'lit',
  scenesLimitTilt: true,
  seat: 'front',
}

const combined: CarProfile = {
  ...exterior,
  sortObjects: false,
  collides: true,
  paintsSplitParts: false,
  splitEntry: 'shade',
}

const lsui: CarProfile = {
  ...combined,
  clearColor: '#ffffff',
  resumesRotation: false,
  splitAoMap: 'own or body',
  decals: 'unlit',
  scenesLimitTilt: false,
}

const shlg: CarProfile = {
  ...lsui,
  followersKeepAoMap: false,
  splitAoMap: 'own',
  splitEntry: 'paint',
  liveryHasAoMap: false,
  seat: {
    fov: 90,
    position: { x: 1.0045297059623657, y: -0.5819065699206598, z: -0.9083927374700804 },
  },
}

export const carProfiles = {
  exterior,
  combined,
  lsui,
  shlg,
  swc: { ...shlg, clearColor: '#000000', resumesRotation: true, splitEntry: 'shade' },
} as const satisfies Record<string, CarProfile>

export type CarProfileName = keyof typeof carProfiles
