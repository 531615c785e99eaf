import { reactive } from 'vue'
import { appOverlays, getStorage, type Overlays, pageOverlays, removeStorage, setStorage } from '@/kit'
import { cdnAddress } from '@/net/address'
import { errorMessage } from '@/net/apiResult'
import { type CacheType, fetchLocal, removeLocalUrl } from '@/app/files'
import { ask } from '@/app'
import { type DownloadLine, imagesOf, type PlanImageSet, type TypePlanEntry } from './types'

/** How far a plan has come; kept on the device under "plan_id_" and the entry's id. */
export const PlanState = { none: 0, chosen: 1, started: 2, done: 3 } as const
export type PlanState = (typeof PlanState)[keyof typeof PlanState]

/** More would wait in the browser instead, and run into the time-out of a download there. */
const PARALLEL_DOWNLOADS = 6
/** So many files lost in a row mean that the network is gone. */
const MAX_FAILURES_IN_A_ROW = 3

/** The one download of the app. It goes on while its dialog is closed; every dialog shows it. */
const job = reactive({
  /** The product line whose plans are on their way. */
  type_id: undefined as number | undefined,
  states: {} as Record<number, PlanState>,
  titles: {} as Record<number, string>,
})
export const download: Readonly<typeof job> = job

const keyOf = (id: number) => `plan_id_${id}`

export const stateOf = ({ id }: TypePlanEntry): PlanState =>
  job.states[id] ?? getStorage<PlanState>(keyOf(id)) ?? PlanState.none

/** Without a state the entry is forgotten. */
export function setState({ id }: TypePlanEntry, state?: PlanState) {
  try {
    if (state === undefined) removeStorage(keyOf(id))
    else setStorage(keyOf(id), state)
  } catch {
    // A full storage must not end the download: the state then holds until the app is closed.
  }
  job.states[id] = state ?? PlanState.none
}

export const showMessage = (content: string, { showModal }: Overlays = pageOverlays()) =>
  showModal({ content, showCancel: false })

async function imageSets(entries: TypePlanEntry[]): Promise<PlanImageSet[] | undefined> {
  const { showLoading, showToast } = pageOverlays()
  const close = showLoading({ mask: true })
  const answer = await ask('downloadPlans', { plan_ids: entries.map(({ plan_id }) => plan_id).join(',') })
  close()
  if (answer.ok) return answer.data ?? []
  const title = errorMessage(answer)
  if (title) showToast({ title, durationMs: 2000 })
  return undefined
}

/** Each set with the entry it belongs to; what nobody asked for is left out. */
const paired = (sets: PlanImageSet[], entries: TypePlanEntry[]) =>
  sets.flatMap((set) => {
    const entry = entries.find(({ plan_id }) => Number(plan_id) === Number(set.id))
    return entry ? [{ entry, images: imagesOf(set) }] : []
  })

/** What staff are told when the server names only some of the plans, or none. */
function lacking(plans: unknown[], entries: TypePlanEntry[]) {
  if (plans.length < entries.length) return `${plans.length ? '部分' : '所选'}方案暂无图片数据`
  return undefined
}

/** Fetches the plans that were chosen or begun, one after the other. */
export async function startDownload({ type, type_id }: DownloadLine, entries: TypePlanEntry[]) {
  if (job.type_id !== undefined) return showMessage('已有下载任务在进行，请等待下载完成')
  const wanted = entries.filter((entry) =>
    ([PlanState.chosen, PlanState.started] as PlanState[]).includes(stateOf(entry)),
  )
  if (!wanted.length) return showMessage('请选择需要下载的方案')

  job.type_id = type_id
  let failure: Failure | undefined
  let missing: string | undefined
  try {
    const sets = await imageSets(wanted)
    if (!sets) return
    const plans = paired(sets, wanted)
    missing = lacking(plans, wanted)
    // Begun at an earlier visit, it would be asked for at each one.
    for (const entry of wanted) if (!plans.some((plan) => plan.entry === entry)) setState(entry)
    for (const { entry, images } of plans) {
      failure = await fetchPlan(entry, images, type)
      if (failure) break
    }
  } finally {
    job.type_id = undefined
  }
  // Staff may be anywhere by now.
  void showMessage(failure ? WORDS[failure] : (missing ?? '所选方案已下载完成'), appOverlays)
}

type Failure = keyof typeof WORDS
const WORDS = {
  lost: '部分图片下载失败，请检查网络环境后继续下载',
  full: '请检查系统内存是否充足',
}

/** The plan stays begun until it has every picture that the CDN holds. */
async function fetchPlan(
  entry: TypePlanEntry,
  images: string[],
  type: CacheType,
): Promise<Failure | undefined> {
  const waiting = [...images]
  let finished = 0
  let lost = 0
  let lostInARow = 0
  let isFull = false

  async function fetchNext() {
    while (waiting.length && !isFull && lostInARow < MAX_FAILURES_IN_A_ROW) {
      const file = await fetchLocal(cdnAddress(waiting.shift()!), type)
      isFull ||= !file.ok && (file.reason === 'full' || file.reason === 'unlisted')
      const hasFailed = !file.ok && file.reason === 'lost'
      lostInARow = hasFailed ? lostInARow + 1 : 0
      if (hasFailed) lost++
      else if (!isFull) showProgress(++finished)
    }
  }
  function showProgress(count: number) {
    if (count === images.length) return
    setState(entry, PlanState.started)
    job.titles[entry.id] = ` ${((count / images.length) * 100).toFixed(2)}%`
  }

  await Promise.all(Array.from({ length: PARALLEL_DOWNLOADS }, fetchNext))
  if (isFull) return 'full'
  if (lost) return 'lost'
  setState(entry, PlanState.done)
  job.titles[entry.id] = '已完成'
  return undefined
}

/** Takes plans off the device again, also when staff don't wait for it. */
export async function removePlans(entries: TypePlanEntry[]) {
  const page = pageOverlays()
  if (!entries.length) return showMessage('请选择需要删除的方案')
  const sets = await imageSets(entries)
  if (!sets) return
  const plans = paired(sets, entries)
  const missing = lacking(plans, entries)
  if (missing && !plans.length) return showMessage(missing, page)
  for (const { entry } of plans) setState(entry)
  const images = plans.flatMap((plan) => plan.images)
  let close = page.showLoading({ mask: true })
  for (const [index, path] of images.entries()) {
    await removeLocalUrl(cdnAddress(path))
    const before = close
    close = page.showLoading({ title: `${(((index + 1) / images.length) * 100).toFixed(2)}%`, mask: true })
    before()
  }
  close()
  if (missing) void showMessage(missing, page)
  else page.showToast({ title: '删除成功' })
}
