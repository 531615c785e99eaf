/** 2: shop, 3: car owner. */
export type AccountKind = 2 | 3

interface LoginResult {
  sessionKey: string
  /** 0 if the shop still has to complete its profile. */
  registered?: 0 | 1
}

/** A QR code that is scanned and confirmed with the phone app. */
export interface LoginQrcode {
  id: number | string
  content: string
  /** Address of the picture with the code. */
  qrcode: string
}

declare module '@/net/apiTypes' {
  interface ApiData {
    sendSms: unknown
    login: LoginResult
    qrcodeIsOn: { login_qrcode: number }
    requestQrcode: LoginQrcode
    /** The response code is the status: 2 not yet confirmed, 1 confirmed, 0 used already. */
    checkQrcode: { sessionKey: string } | null
    getAuthUserPhone: { phone: string }
    logout: unknown
  }
  interface ApiParams {
    sendSms: Fields<'phone' | 'user_type' | 'type'>
    /** Used for signing in by SMS and for confirming a scanned code. */
    login: Fields<'phone' | 'verify' | 'user_type' | 'device' | 'qrcode_id' | 'content' | 'sessionKey'>
    requestQrcode: Fields<'type'>
    checkQrcode: Fields<'id' | 'content'>
  }
}
