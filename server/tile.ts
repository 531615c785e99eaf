/** A tile of the home page. */
export interface HomeTile {
  title: string
  subtitle: string
  /** Path of the background photo below the CDN's base URL. */
  photo: string
  /** The page that the tile opens. A tile without a link opens its child tiles. */
  link?: string
  /** Tiles are sorted by this number. */
  position: number
  /** Name of the tile that opens this one. */
  parent?: string
  /** Only accounts that list the tile in `home` have it. */
  isRare?: true
}

/** Tiles of the home page by name. Every `server/tiles/*.ts` exports such a table as its default. */
export const defineTiles = (tiles: Record<string, HomeTile>) => tiles
