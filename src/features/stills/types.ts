import type { Component } from 'vue'

/** One picture of a stack: the first of a list lies lowest. */
export interface StillLayer {
  /** Address, or the path of a saved file. */
  src: string
  hidden?: boolean
  /** "cover" fills the stage; "height" takes the stage's height, however wide the picture then is. */
  fit?: 'cover' | 'height'
}

/** A menu of an editor's rail. Its contents stand in the panel beside the rail and in the column at the right. */
export interface FrameMenu {
  title: string
  icon: Component
  isShown?: () => boolean
  /** It opens nothing, but does this. */
  act?: () => void
  /** Loads what the menu shows. Answering false leaves staff where they were. */
  enter?: () => unknown
  /** What it shows never came: a further tap asks again in place of folding an empty panel away. */
  isEmpty?: () => boolean
}

/** One entry of the box of further functions. */
export interface FrameEntry {
  label: string
  icon: Component
  shown?: boolean
  tap: () => void
}
