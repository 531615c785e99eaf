/*
 * Lists the accounts whose review failed as tasks for the phone, and marks the review as passed
 * once such an entry is confirmed.
 */
import { ApiError } from '../endpoint'
import { accountsOf } from '../sessions'
import { definePhoneTasks } from './tasks'

/** Simulates the mini-program in which a rejected shop submits its profile again. */
export default definePhoneTasks({
  profile: {
    waiting: ({ collection }) =>
      accountsOf(collection)
        .all()
        .filter(({ review }) => review === 'failed')
        .map(({ id, info }) => ({
          key: String(id),
          title: '重新提交门店资料',
          detail: `${info.company} · ${info.phone}`,
          button: '提交审核',
        })),

    confirm({ collection }, key) {
      // An unknown id fails here too, as does a second confirmation, because the first one has
      // changed the review.
      if (accountsOf(collection).get(key)?.review !== 'failed') throw new ApiError(0, '资料已通过审核')
      accountsOf(collection).update(key, { review: 'passed' })
      return '审核通过，请在平板上重新登录'
    },
  },
})
