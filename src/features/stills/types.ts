/** One picture of a stack: the first of a list lies lowest. */
export interface StillLayer {
  /** Address, or the path of a saved file. */
  src: string
  hidden?: boolean
  /** "contain" keeps the whole picture in view, "cover" fills the stage. */
  fit?: 'contain' | 'cover'
  /** Moves the picture sideways, as a CSS length. */
  shift?: string
}

/** One entry of an editor's rail or of its box of further functions. */
export interface FrameEntry {
  label: string
  icon: object
  shown: boolean
  tap: () => void
}
