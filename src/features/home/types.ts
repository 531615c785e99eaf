/** One feature tile of a home. */
export interface AppMenuItem {
  title: string
  image_path: string
  /** Route of an app page, with or without a query. */
  link: string
  /** Shown as a strip of its own in place of opening `link`. */
  child?: AppMenuItem[]
}

export interface AppBanner {
  image_url: string
  /** For windows taller than 16:9. */
  image2_url?: string
}

export interface AppTpl {
  /** Product classes that the account holds. */
  column?: { type_id: number; category: number }[]
  template: { menu: AppMenuItem[] }
  banner: AppBanner[]
}

export interface AlbumRecord {
  id: number
  title: string
  cover_url: string
}

declare module '@/net/apiTypes' {
  interface ApiData {
    getAppTpl2: AppTpl
    getAlbumList: { data: AlbumRecord[] } | AlbumRecord[]
  }
  interface ApiParams {
    getAppTpl2: Fields<'type'>
  }
}
