/*
 * Offers the sign-in codes that wait for confirmation, with their content as key, and confirms one
 * of them for the account that is passed along.
 */
import { confirmCode, pendingCodes } from '../endpoints/session'
import { definePhoneTasks } from './tasks'

export default definePhoneTasks({
  signIn: {
    waiting: ({ collection }) =>
      pendingCodes(collection).map(({ content, made }) => ({
        key: content,
        title: '平板登录确认',
        detail: `沐岚车改HD · ${new Date(made).toLocaleTimeString('zh-CN')}`,
        button: '确认登录',
      })),

    confirm({ collection }, key, account) {
      confirmCode(collection, key, account)
      return '已确认，平板正在登录'
    },
  },
})
