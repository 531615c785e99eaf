/** Units of the models in a metre; the ground lies this far below their middle. */
export const SCALE = 42
export const GROUND = -30
