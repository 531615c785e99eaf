import { cdnAddress } from '@/net/address'
import { ask, upload } from '@/app'
import type { ApiResult } from '@/net/apiResult'
import { pickData, shareService } from '../service'

/** The share requests for pages of the app, which can also upload files. */
export const shares = {
  ...shareService(ask),

  uploadPicture: async (picture: Blob): Promise<ApiResult<string>> =>
    pickData(await upload(picture), ({ src }) => src && cdnAddress(src)),
}
