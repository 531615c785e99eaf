import { cdnAddress } from '@/net/address'
import { ask, upload } from '@/app'
import type { Reply } from '@/net/reply'
import { pickData, shareService } from '../service'

/** Shares as app pages handle them. */
export const shares = {
  ...shareService(ask),

  uploadPicture: async (picture: Blob): Promise<Reply<string>> =>
    pickData(await upload(picture), ({ src }) => src && cdnAddress(src)),
}
