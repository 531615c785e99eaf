/** A tile of the home page. */
export interface AppMenuItem {
  title: string
  image_path: string
  /** Route of an app page, with or without a query. */
  link: string
  /** If present, a tap opens a submenu with these tiles instead of `link`. */
  child?: AppMenuItem[]
}

export interface AppBanner {
  image_url: string
  /** For windows taller than 16:9. */
  image2_url?: string
}

export interface AppTpl {
  /** Product types that the account may use. */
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
