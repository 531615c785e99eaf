/*
 * Serves the start-up picture and answers an update check with the last stored release, provided
 * its version is higher than the one the app reports.
 */
import type { UpdateInfo } from '../../src/features/update/types'
import { defineEndpoints, ApiError } from '../endpoint'
import { schemePhoto } from './home'

/** An app update that is available. `offerUpdate` in scripts/openShop.ts stores it. */
export interface Release extends UpdateInfo {
  id: number
  version: string
}

export default defineEndpoints<'getAppTpl' | 'checkUpdate2'>({
  getAppTpl: () => ({ start_image_path: schemePhoto(1010101, 'cockpit', '1600x1000') }),

  checkUpdate2({ body, collection }) {
    const installed = String(body.wgt_version || body.version)
    const release = collection<Release>('releases').all().at(-1)
    // Numeric collation compares runs of digits as numbers, so 1.10.0 beats 1.9.0. An equal
    // version ends in the error too.
    if (!release || release.version.localeCompare(installed, 'en', { numeric: true }) <= 0)
      throw new ApiError(0, '已是最新版本')
    return release
  },
})
