import { cdnAddress } from '@/net/address'
import { type AppAnswer, api } from '@/plugins'
import { type Result, resultOf, type Send, shareService } from '../service'

const send: Send = async (name, body) => {
  const ask = api[name] as (body: object) => Promise<AppAnswer>
  return ask(body).then(
    (answer) => answer.data as never,
    () => false as const,
  )
}

/** Shares as app pages handle them. */
export const shares = {
  ...shareService(send),

  async uploadPicture(picture: Blob): Promise<Result<string>> {
    return resultOf(await api.upload(picture), ({ src }) => src && cdnAddress(src))
  },
}
