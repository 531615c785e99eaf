/** Model units per metre, and the height of the ground in model units. */
export const SCALE = 42
export const GROUND = -30
