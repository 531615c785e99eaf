import { Refusal } from '../endpoint'
import { isFresh, signInCodes } from '../endpoints/session'
import { definePhoneTasks } from './tasks'

const isWaiting = (code: Parameters<typeof isFresh>[0]) => isFresh(code) && !code.account

export default definePhoneTasks({
  signIn: {
    waiting: ({ collection }) =>
      signInCodes(collection)
        .all()
        .filter(isWaiting)
        .map(({ content, made }) => ({
          key: content,
          title: '平板登录确认',
          detail: `沐岚车改HD · ${new Date(made).toLocaleTimeString('zh-CN')}`,
          button: '确认登录',
        })),

    confirm({ collection }, key, account) {
      const codes = signInCodes(collection)
      const code = codes.all().find((code) => code.content === key && isWaiting(code))
      if (!code) throw new Refusal(0, '二维码已失效，请在平板上刷新')
      codes.update(code.id, { account: account.id })
      return '已确认，平板正在登录'
    },
  },
})
