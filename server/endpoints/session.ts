import { randomBytes } from 'node:crypto'
import { type Account, defineEndpoints, ApiError, type ShopRequest, withMessage } from '../endpoint'
import { scanCodeDataUrl } from '../pictures/scanCode'
import { accountOf, accountsOf, closeSession, openSession, requireSignedIn } from '../sessions'

/** The text message that a real shop would receive. */
const smsCode = process.env.SMS_CODE || '123456'
export function checkCode(verify: unknown) {
  if (String(verify ?? '') !== smsCode) throw new ApiError(0, '验证码错误')
}

/** The number in a request. */
export function phoneOf({ body }: ShopRequest): string {
  const phone = String(body.phone ?? '')
  if (!/^1\d{10}$/.test(phone)) throw new ApiError(0, '请输入正确的手机号')
  return phone
}

/** A code on a sign-in page, waiting for the phone app. */
interface SignInCode {
  id: number
  content: string
  made: number
  /** Who confirmed it on the phone. */
  account?: number
  used?: boolean
}

const codeLifeMs = 5 * 60_000
const signInCodes = (collection: ShopRequest['collection']) => collection<SignInCode>('signInCodes')
const isFresh = (code: SignInCode) => !code.used && Date.now() - code.made < codeLifeMs
export const waitingCodes = (collection: ShopRequest['collection']) =>
  signInCodes(collection)
    .all()
    .filter((code) => isFresh(code) && !code.account)

/** Lets the device that shows the code in, under the account that confirms it. */
export function confirmCode(collection: ShopRequest['collection'], content: unknown, account: Account) {
  const code = waitingCodes(collection).find((code) => code.content === content)
  if (!code) throw new ApiError(0, '二维码已失效，请在平板上刷新')
  signInCodes(collection).update(code.id, { account: account.id })
}

function accountFor(request: ShopRequest): Account {
  const { body, collection } = request
  const phone = phoneOf(request)
  const account = accountsOf(collection)
    .all()
    .find(({ info }) => info.phone === phone)
  if (!account) throw new ApiError(0, '该手机号尚未开通账号')
  if (Number(body.user_type) !== account.userType)
    throw new ApiError(0, account.userType === 3 ? '请从“车主”登录' : '请从“门店”登录')
  return account
}

export default defineEndpoints<
  | 'getTimestamp'
  | 'checkSession'
  | 'sendSms'
  | 'login'
  | 'logout'
  | 'qrcodeIsOn'
  | 'requestQrcode'
  | 'checkQrcode'
  | 'getAuthUserPhone'
>({
  getTimestamp: () => ({ timestamp: Math.floor(Date.now() / 1000) }),

  checkSession({ body, collection }) {
    const account = accountOf(collection, body.sessionKey)
    if (!account) throw new ApiError(-11, '登录凭据已失效')
    if (account.review === 'failed') throw new ApiError(-4, '审核不通过')
    return null
  },

  sendSms(request) {
    // A shop that changes its number gets the code on the new one, which has no account yet.
    if (request.body.type === 'operate' && request.account) phoneOf(request)
    else accountFor(request)
    return withMessage(null, '验证码已发送')
  },

  login(request) {
    // A tablet that is signed in confirms the code of another one, as the phone app does.
    if (request.body.device === 'eft') {
      confirmCode(request.collection, request.body.content, requireSignedIn(request))
      return withMessage({ sessionKey: request.sessionKey }, '已确认')
    }
    const account = accountFor(request)
    checkCode(request.body.verify)
    const { registered } = account
    return withMessage({ sessionKey: openSession(request.collection, account), registered }, '登录成功')
  },

  logout({ collection, sessionKey }) {
    closeSession(collection, sessionKey)
    return null
  },

  qrcodeIsOn: () => ({ login_qrcode: 1 }),

  async requestQrcode({ collection, origin }) {
    const codes = signInCodes(collection)
    for (const old of codes.all()) if (!isFresh(old)) codes.remove(old.id)
    const { id, content } = codes.insert({ content: randomBytes(18).toString('base64url'), made: Date.now() })
    return { id, content, qrcode: await scanCodeDataUrl(`${origin}/phone?code=${content}`) }
  },

  checkQrcode({ body, collection }) {
    const codes = signInCodes(collection)
    const code = codes.get(String(body.id))
    if (!code || code.content !== body.content || !isFresh(code)) throw new ApiError(0, '二维码已失效')
    const account = code.account && accountsOf(collection).get(code.account)
    if (!account) return { code: 2, msg: '等待扫码确认', data: null }
    codes.update(code.id, { used: true })
    return withMessage({ sessionKey: openSession(collection, account) }, '登录成功')
  },

  getAuthUserPhone: (request) => ({
    phone: Buffer.from(requireSignedIn(request).info.phone).toString('base64'),
  }),
})
