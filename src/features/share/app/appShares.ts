import { cdnAddress } from '@/net/address'
import { ask, upload } from '@/app'
import { type Result, resultOf, shareService } from '../service'

/** Shares as app pages handle them. */
export const shares = {
  ...shareService(ask),

  uploadPicture: async (picture: Blob): Promise<Result<string>> =>
    resultOf(await upload(picture), ({ src }) => src && cdnAddress(src)),
}
