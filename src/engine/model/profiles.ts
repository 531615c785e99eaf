import type { PanoramaOptions } from '../panorama/types'

/** Engine settings that differ between groups of pages. */
export interface CarProfile {
  clearColor: string
  /** Value of `renderer.sortObjects`: draw the nearest opaque objects first. */
  sortObjects: boolean
  /** Keeps the camera outside the car. */
  collides: boolean
  /** Continues the automatic rotation some seconds after a touch. */
  resumesRotation: boolean
  /** Parts of the split body can have film effects, like the whole body. */
  paintsSplitParts: boolean
  /** Meshes that always have the body's paint keep their own ambient occlusion map. */
  followersKeepAoMap: boolean
  /** Which ambient occlusion map a part of the split body gets with a new material. */
  splitAoMap: 'body' | 'own or body' | 'own'
  /**
   * What the parts of the split body copy from the body at first: its paint, also its ambient occlusion map and film
   * effect.
   */
  splitEntry: 'aoMap and film' | 'aoMap' | 'paint'
  liveryHasAoMap: boolean
  /** Lit decals are large and upright. Unlit ones are small and have a random rotation. */
  decals: 'lit' | 'unlit'
  /** Scenes limit the vertical angle of the camera. */
  scenesLimitTilt: boolean
  /** First camera pose in the interior panorama. */
  interiorStartPose: PanoramaOptions['startPose']
}

const exterior: CarProfile = {
  clearColor: '#000000',
  sortObjects: true,
  collides: false,
  resumesRotation: true,
  paintsSplitParts: true,
  followersKeepAoMap: true,
  splitAoMap: 'body',
  splitEntry: 'aoMap and film',
  liveryHasAoMap: true,
  decals: 'lit',
  scenesLimitTilt: true,
  interiorStartPose: 'front',
}

const combined: CarProfile = {
  ...exterior,
  sortObjects: false,
  collides: true,
  paintsSplitParts: false,
  splitEntry: 'aoMap',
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
  interiorStartPose: {
    fov: 90,
    position: { x: 1.0045297059623657, y: -0.5819065699206598, z: -0.9083927374700804 },
  },
}

export const carProfiles = {
  exterior,
  combined,
  lsui,
  shlg,
  swc: { ...shlg, clearColor: '#000000', resumesRotation: true, splitEntry: 'aoMap' },
} as const satisfies Record<string, CarProfile>

export type CarProfileName = keyof typeof carProfiles
