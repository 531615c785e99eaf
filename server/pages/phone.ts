/*
 * Serves the phone page and the two JSON calls behind it: one lists accounts and waiting tasks,
 * the other confirms a task for an account. The kind and key that the list gives out lead the
 * confirmation back to its task.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { definePages, ApiError } from '../endpoint'
import { joinModules } from '../modules'
import type { PhoneTask } from '../phone/tasks'
import { accountsOf } from '../sessions'

const folder = join(import.meta.dirname, '../phone')
/**
 * Loading starts once, with this module, and the handlers await the same promise.
 */
const tasks = joinModules<Record<string, PhoneTask>>(folder)

const json = (value: unknown) => ({ type: 'application/json', body: JSON.stringify(value) })

/** Simulates the phone app of the staff, which confirms sign-ins and payments of a tablet. */
export default definePages({
  'GET phone': async () => ({ body: await readFile(join(folder, 'phone.html')) }),

  'GET phone/state': async (request) =>
    json({
      accounts: accountsOf(request.collection)
        .all()
        .map(({ id, info, note }) => ({
          id,
          name: [info.company, note, info.phone].filter(Boolean).join(' · '),
        })),
      waiting: Object.entries(await tasks)
        .flatMap(([kind, task]) => task.waiting(request).map((item) => ({ kind, ...item })))
        .reverse(),
    }),

  'POST phone/confirm': async (request) => {
    const { kind, key, account: id } = request.body
    const task = (await tasks)[String(kind)]
    const account = accountsOf(request.collection).get(String(id))
    try {
      // Thrown inside the try, so that it reaches the phone in the same form as a refusal by the
      // task itself.
      if (!task || !account) throw new ApiError(0, '无法确认')
      return json({ ok: true, text: task.confirm(request, String(key), account) })
    } catch (error) {
      // Only an ApiError becomes an answer with its message. Other errors go on to the caller.
      if (!(error instanceof ApiError)) throw error
      return json({ ok: false, text: error.message })
    }
  },
})
