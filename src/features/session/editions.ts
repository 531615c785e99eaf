interface SignInEdition {
  /** True if the links in the consent line open the documents. */
  agreement: boolean
  sms: {
    type: 'login' | 'operate'
    /** Account type that is always sent. By default it depends on the selected tab. */
    userType?: 2
    /** The countdown starts with the server's response ("answer") or with the tap ("send"). */
    countFrom: 'answer' | 'send'
  }
}

export const signInEditions = {
  login: { agreement: true, sms: { type: 'login', countFrom: 'answer' } },
  login_one: { agreement: false, sms: { type: 'operate', userType: 2, countFrom: 'send' } },
} as const satisfies Record<string, SignInEdition>

export type SignInEditionName = keyof typeof signInEditions
