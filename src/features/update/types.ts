/** An available update. Paths are relative to the CDN. */
export interface UpdateInfo {
  /** 1: a resource package, which is installed immediately. Otherwise a full update, which is offered. */
  update_code: number
  wgt_path?: string
  desc?: string
  ios_url?: string
  file_url?: string
  is_force?: number
}

declare module '@/net/apiTypes' {
  interface ApiData {
    checkUpdate2: UpdateInfo
    getAppTpl: { start_image_path: string }
  }
  interface ApiParams {
    checkUpdate2: Fields<'version' | 'platform' | 'type' | 'wgt_version'>
    getAppTpl: Fields<'type'>
  }
}
