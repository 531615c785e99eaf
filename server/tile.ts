/** A tile of the home, with its drawn picture. */
export interface HomeTile {
  title: string
  /** What it is about, below its title. */
  line: string
  /** The photograph behind both: an address below the CDN base. */
  photo: string
  /** The page that it opens; a tile without one opens the tiles that stand under it. */
  link?: string
  /** Smaller numbers stand first. */
  place: number
  /** The tile that opens it. */
  under?: string
  /** It stands only on the homes of accounts that name it in `home`. */
  isRare?: true
}

/** Tiles of the home by name: every `server/tiles/*.ts` exports such a table as its default. */
export const defineTiles = (tiles: Record<string, HomeTile>) => tiles
