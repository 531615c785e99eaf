export interface Size {
  w: number
  h: number
}

/** The plane that pictures of 1600 x 900 are shown on: it covers the view's height, or in a wide view its width. */
export function planeSize({ w, h }: Size): Size {
  if (w / h <= 16 / 9) return { w: 1600, h: 900 }
  const width = (w * 900) / h
  return { w: width, h: (width * 9) / 16 }
}

export interface FlatPose {
  /** Offset to the right and downwards, in plane units. */
  x: number
  z: number
  scale: number
}

const PAN_STEP = 15
const ZOOM_STEP = 0.05

export function zoomed(pose: FlatPose, nearer: boolean): FlatPose {
  const may = nearer ? pose.scale <= 1.99 : pose.scale > 1
  if (!may) return pose
  return { ...pose, scale: +(pose.scale + (nearer ? ZOOM_STEP : -ZOOM_STEP)).toFixed(2) }
}

/** Moves the picture by one step in the direction of the drag, on each axis, up to its edges. */
export function panned(pose: FlatPose, finger: { dx: number; dy: number }, plane: Size): FlatPose {
  const { scale } = pose
  const side = (plane.w * (scale - 1)) / 2
  const low = (plane.h * (scale - 1)) / 2
  const high = -(plane.h * (scale - 1) + Math.max(0, plane.h - 900)) / 2
  let { x, z } = pose
  if (finger.dx > 0) x = x < side ? x + PAN_STEP : side
  if (finger.dx < 0) x = x > -side ? x - PAN_STEP : -side
  if (finger.dy > 0 && z < low) z += PAN_STEP
  if (finger.dy < 0 && z > high) z -= PAN_STEP
  return { scale, x, z }
}
