import { randomBytes } from 'node:crypto'
import { type Account, defineEndpoints, ApiError, type ShopRequest, withMessage } from '../endpoint'
import { scanCodeDataUrl } from '../pictures/scanCode'
import {
  accountOf,
  accountsOf,
  closeSession,
  openSession,
  requireApproved,
  requireSignedIn,
} from '../sessions'

/** The code that every sign-in accepts in place of a real SMS code. */
const smsCode = process.env.SMS_CODE || '123456'
/** Throws unless the SMS code is right. */
export function checkCode(verify: unknown) {
  if (String(verify ?? '') !== smsCode) throw new ApiError(0, '验证码错误')
}

/** Returns the phone number of a request. Throws if it is invalid. */
export function phoneOf({ body }: ShopRequest): string {
  const phone = String(body.phone ?? '')
  if (!/^1\d{10}$/.test(phone)) throw new ApiError(0, '请输入正确的手机号')
  return phone
}

/** A QR code on the app's sign-in page, which the phone app confirms. */
interface SignInCode {
  id: number
  content: string
  /** Timestamp in ms. */
  made: number
  /** Id of the account that confirmed the code on the phone. */
  account?: number
  used?: boolean
}

const CODE_LIFETIME_MS = 5 * 60_000
const signInCodes = (collection: ShopRequest['collection']) => collection<SignInCode>('signInCodes')
const isValid = (code: SignInCode) => !code.used && Date.now() - code.made < CODE_LIFETIME_MS
export const pendingCodes = (collection: ShopRequest['collection']) =>
  signInCodes(collection)
    .all()
    .filter((code) => isValid(code) && !code.account)

/** Confirms a QR code: the device that shows it is signed in with this account. Throws if the code has expired. */
export function confirmCode(collection: ShopRequest['collection'], content: unknown, account: Account) {
  const code = pendingCodes(collection).find((code) => code.content === content)
  if (!code) throw new ApiError(0, '二维码已失效，请在平板上刷新')
  signInCodes(collection).update(code.id, { account: account.id })
}

/** Returns the account with the request's phone number. Throws if there is none, or if it is of another type. */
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
    requireApproved({ account })
    return null
  },

  sendSms(request) {
    // To change its phone number, a shop needs a code on the new number, which has no account yet.
    if (request.body.type === 'operate' && request.account) phoneOf(request)
    else accountFor(request)
    return withMessage(null, '验证码已发送')
  },

  login(request) {
    // "eft": a signed-in tablet has scanned the QR code of another one and confirms it, as the phone app does.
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
    for (const old of codes.all()) if (!isValid(old)) codes.remove(old.id)
    const { id, content } = codes.insert({ content: randomBytes(18).toString('base64url'), made: Date.now() })
    return { id, content, qrcode: await scanCodeDataUrl(`${origin}/phone?code=${content}`) }
  },

  checkQrcode({ body, collection }) {
    const codes = signInCodes(collection)
    const code = codes.get(String(body.id))
    if (!code || code.content !== body.content || !isValid(code)) throw new ApiError(0, '二维码已失效')
    const account = code.account && accountsOf(collection).get(code.account)
    if (!account) return { code: 2, msg: '等待扫码确认', data: null }
    codes.update(code.id, { used: true })
    return withMessage({ sessionKey: openSession(collection, account) }, '登录成功')
  },

  getAuthUserPhone: (request) => ({
    phone: Buffer.from(requireSignedIn(request).info.phone).toString('base64'),
  }),
})
