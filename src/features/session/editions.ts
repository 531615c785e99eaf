interface SignInEdition {
  /** The links of the consent line open the documents. */
  agreement: boolean
  sms: {
    type: 'login' | 'operate'
    /** Sent whatever tab is chosen. */
    userType?: 2
    /** Whether the countdown waits for the server's yes, or starts with the tap. */
    countFrom: 'answer' | 'send'
  }
}

export const signInEditions = {
  login: { agreement: true, sms: { type: 'login', countFrom: 'answer' } },
  login_one: { agreement: false, sms: { type: 'operate', userType: 2, countFrom: 'send' } },
} as const satisfies Record<string, SignInEdition>

export type SignInEditionName = keyof typeof signInEditions
