/** One picture of a stack: the first of a list lies lowest. */
export interface StillLayer {
  /** Address, or the path of a saved file. */
  src: string
  hidden?: boolean
  /** "cover" fills the stage; "height" takes the stage's height, however wide the picture then is. */
  fit?: 'cover' | 'height'
}

/** One entry of an editor's rail or of its box of further functions. */
export interface FrameEntry {
  label: string
  icon: object
  shown: boolean
  tap: () => void
}
