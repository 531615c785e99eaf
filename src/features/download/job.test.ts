/*
 * Runs startDownload on plans whose pictures succeed or fail as each case prescribes, with
 * storage, server and file cache mocked. Each case checks the final state of every plan, the
 * single message, and whether the last plan was reached. Job states live in the module and outlast
 * a case, so each run sets them anew.
 */
import { expect, test, vi } from 'vitest'

const shop = vi.hoisted(() => ({
  messages: [] as string[],
  /** What happens to the pictures, by their path. */
  results: {} as Record<string, object>,
  requested: [] as string[],
  sets: [] as unknown[],
}))
// The app's and the page's overlays are the same object, so messages from either end up in one
// list.
vi.mock('@/kit', () => {
  const overlays = {
    showLoading: () => () => {},
    showModal: ({ content }: { content: string }) => void shop.messages.push(content),
  }
  const storage = new Map<string, unknown>()
  return {
    appOverlays: overlays,
    pageOverlays: () => overlays,
    getStorage: (key: string) => storage.get(key),
    setStorage: (key: string, value: unknown) => storage.set(key, value),
  }
})
vi.mock('@/net/address', () => ({ cdnAddress: (path: string) => path }))
vi.mock('@/app', () => ({ ask: async () => ({ ok: true, data: shop.sets, msg: '' }) }))
vi.mock('@/app/files', () => ({
  fetchLocal: async (path: string) => {
    shop.requested.push(path)
    return shop.results[path]
  },
}))
import { PlanState, setState, startDownload, stateOf } from './job'

const { chosen, started, done } = PlanState
const RESULTS = {
  saved: { ok: true, path: '' },
  lost: { ok: false, reason: 'lost' },
  missing: { ok: false, reason: 'missing' },
  full: { ok: false, reason: 'full' },
}

/**
 * In the second case the failures of plans 2, 3 and 4 add up to three in a row, which stops the
 * download. Plan 2 is "started" because one picture was saved, plans 3 and 4 remain "chosen", and
 * plan 5 is never requested. In the other cases a "missing" or "full" result ends the row, so the
 * plans waiting before it become done.
 */
const cases: {
  name: string
  /** Results of the pictures of each plan. */
  plans: (keyof typeof RESULTS)[][]
  states: PlanState[]
  message: string
}[] = [
  {
    name: 'a plan with a failed picture is done, and the next ones are downloaded',
    plans: [['saved', 'lost'], ['lost'], ['missing'], ['saved', 'lost']],
    states: [done, done, done, done],
    message: '所选方案已下载完成，部分图片下载失败',
  },
  {
    name: 'several failures in a row stop the download, and all plans with these failures stay unfinished',
    plans: [['saved', 'saved'], ['saved', 'lost'], ['lost'], ['lost'], ['saved']],
    states: [done, started, chosen, chosen, chosen],
    message: '部分图片下载失败，请检查网络环境后继续下载',
  },
  {
    name: 'a full tablet stops the download',
    plans: [['saved', 'lost'], ['full'], ['saved']],
    states: [done, chosen, chosen],
    message: '请检查系统内存是否充足',
  },
]

test.each(cases)('$name', async ({ plans, states, message }) => {
  const picture = (plan: number, index: number) => `${plan}/${index}.jpg`
  // id and plan_id differ on purpose: states are stored by id, while image sets are matched by
  // plan_id.
  const entries = plans.map((_, index) => ({
    id: 70 + index,
    plan_id: index + 1,
    plan_title: '',
    cover_path: '',
  }))
  shop.messages = []
  shop.requested = []
  shop.sets = plans.map((results, plan) => {
    results.forEach((result, index) => (shop.results[picture(plan, index)] = RESULTS[result]))
    const productColorImage = results.map((_, index) => ({ image_path: picture(plan, index) }))
    return { id: plan + 1, productColor: [{ productColorImage }] }
  })
  // Only plans that are chosen or started are downloaded, and this also overwrites the states of
  // the previous case, which used the same ids.
  for (const entry of entries) setState(entry, chosen)
  await startDownload({ type: 2, type_id: 1 }, entries)
  expect(entries.map(stateOf)).toEqual(states)
  expect(shop.messages).toEqual([message])
  // The first picture of the last plan shows whether the download got that far; it must not be
  // requested after a stop.
  const isLastRequested = shop.requested.includes(picture(plans.length - 1, 0))
  expect(isLastRequested).toBe(states.at(-1) === done)
})
