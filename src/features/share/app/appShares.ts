import { cdnAddress } from '@/net/address'
import { noReply, replyOf } from '@/net/reply'
import { api, ask } from '@/plugins'
import { type Ask, type Result, resultOf, shareService } from '../service'

/** Shares as app pages handle them. */
export const shares = {
  ...shareService(ask as Ask),

  async uploadPicture(picture: Blob): Promise<Result<string>> {
    const answer = await api.upload(picture)
    const reply = answer ? replyOf(answer, answer) : noReply(false, false, answer)
    return resultOf(reply, ({ src }) => src && cdnAddress(src))
  },
}
