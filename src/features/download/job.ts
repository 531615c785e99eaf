import { reactive } from 'vue'
import { appOverlays, getStorage, type Overlays, pageOverlays, removeStorage, setStorage } from '@/kit'
import { cdnAddress } from '@/net/address'
import { errorMessage } from '@/net/apiResult'
import { type CacheType, fetchLocal, removeLocalUrl } from '@/app/files'
import { ask } from '@/app'
import { type DownloadLine, imagesOf, type PlanImageSet, type TypePlanEntry } from './types'

/** Download state of a plan, stored on the device under "plan_id_" and the id of its entry. */
export const PlanState = { none: 0, chosen: 1, started: 2, done: 3 } as const
export type PlanState = (typeof PlanState)[keyof typeof PlanState]

/** The browser opens six connections to the CDN. The others are left to the editor that staff use meanwhile. */
const PARALLEL_DOWNLOADS = 3
/** After this many failures, also of several plans, the download stops, because the device is probably offline. */
const MAX_FAILURES_IN_A_ROW = 3

/** The only download job of the app. It continues while no dialog is open, and all dialogs show its progress. */
const job = reactive({
  /** The product line whose plans are loading; undefined if there is no download. */
  type_id: undefined as number | undefined,
  states: {} as Record<number, PlanState>,
  /** Progress texts, by the id of the entry. */
  progress: {} as Record<number, string>,
})
export const download: Readonly<typeof job> = job

const storageKey = (id: number) => `plan_id_${id}`

export const stateOf = ({ id }: TypePlanEntry): PlanState =>
  job.states[id] ?? getStorage<PlanState>(storageKey(id)) ?? PlanState.none

/** Without `state` the stored state is removed. */
export function setState({ id }: TypePlanEntry, state?: PlanState) {
  try {
    if (state === undefined) removeStorage(storageKey(id))
    else setStorage(storageKey(id), state)
  } catch {
    // If the storage is full, the download continues and the state is only kept until the app closes.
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

/** Pairs each image set with its entry. Sets without an entry are left out. */
const matchEntries = (sets: PlanImageSet[], entries: TypePlanEntry[]) =>
  sets.flatMap((set) => {
    const entry = entries.find(({ plan_id }) => Number(plan_id) === Number(set.id))
    return entry ? [{ entry, images: imagesOf(set) }] : []
  })

/** Returns an error message if the server has images for only some of the plans or for none, otherwise undefined. */
function missingDataMessage(plans: unknown[], entries: TypePlanEntry[]) {
  if (plans.length < entries.length) return `${plans.length ? '部分' : '所选'}方案暂无图片数据`
  return undefined
}

/** Downloads the plans that are chosen or unfinished, one after the other. */
export async function startDownload({ type, type_id }: DownloadLine, entries: TypePlanEntry[]) {
  if (job.type_id !== undefined) return showMessage('已有下载任务在进行，请等待下载完成')
  const selected = entries.filter((entry) =>
    ([PlanState.chosen, PlanState.started] as PlanState[]).includes(stateOf(entry)),
  )
  if (!selected.length) return showMessage('请选择需要下载的方案')

  job.type_id = type_id
  let failure: keyof typeof MESSAGES | undefined
  let missing: string | undefined
  try {
    const sets = await imageSets(selected)
    if (!sets) return
    const plans = matchEntries(sets, selected)
    missing = missingDataMessage(plans, selected)
    // Resets plans without images. Otherwise every visit would try to continue their download.
    for (const entry of selected) if (!plans.some((plan) => plan.entry === entry)) setState(entry)
    failure = await fetchPlans(plans, type)
  } finally {
    job.type_id = undefined
  }
  // Uses the overlays of the app, because staff may have opened another page.
  void showMessage(failure ? MESSAGES[failure] : (missing ?? '所选方案已下载完成'), appOverlays)
}

const MESSAGES = {
  incomplete: '所选方案已下载完成，部分图片下载失败',
  lost: '部分图片下载失败，请检查网络环境后继续下载',
  full: '请检查系统内存是否充足',
}

/**
 * Downloads the images of the plans, one plan after the other. A plan is done even if single images failed, so that it
 * can be deleted. It is unfinished if the download stops while its last images were failing.
 */
async function fetchPlans(
  plans: { entry: TypePlanEntry; images: string[] }[],
  type: CacheType,
): Promise<keyof typeof MESSAGES | undefined> {
  let lostCount = 0
  let lostInARow = 0
  let isFull = false
  /** Plans without further images. They are done when the next image shows that the network works. */
  let processed: TypePlanEntry[] = []

  function finishPlans() {
    for (const entry of processed) {
      setState(entry, PlanState.done)
      job.progress[entry.id] = '已完成'
    }
    processed = []
  }

  async function fetchPlan({ entry, images }: (typeof plans)[number]) {
    const queue = [...images]
    let finished = 0
    async function fetchNext() {
      while (queue.length && !isFull && lostInARow < MAX_FAILURES_IN_A_ROW) {
        const file = await fetchLocal(cdnAddress(queue.shift()!), type, { isBackground: true })
        if (!file.ok && file.reason === 'lost') {
          lostCount++
          lostInARow++
          continue
        }
        lostInARow = 0
        finishPlans()
        isFull ||= !file.ok && file.reason !== 'missing'
        if (isFull || ++finished === images.length) continue
        setState(entry, PlanState.started)
        job.progress[entry.id] = ` ${((finished / images.length) * 100).toFixed(2)}%`
      }
    }
    await Promise.all(Array.from({ length: PARALLEL_DOWNLOADS }, fetchNext))
  }

  for (const plan of plans) {
    await fetchPlan(plan)
    if (isFull) return 'full'
    if (lostInARow >= MAX_FAILURES_IN_A_ROW) return 'lost'
    processed.push(plan.entry)
    if (!lostInARow) finishPlans()
  }
  finishPlans()
  return lostCount ? 'incomplete' : undefined
}

/** Deletes plans from the device. Continues even if staff leave the page. */
export async function removePlans(entries: TypePlanEntry[]) {
  const page = pageOverlays()
  if (!entries.length) return showMessage('请选择需要删除的方案')
  const sets = await imageSets(entries)
  if (!sets) return
  const plans = matchEntries(sets, entries)
  const missing = missingDataMessage(plans, entries)
  if (missing && !plans.length) return showMessage(missing, page)
  for (const { entry } of plans) setState(entry)
  const images = plans.flatMap((plan) => plan.images)
  let close = page.showLoading({ mask: true })
  for (const [index, path] of images.entries()) {
    await removeLocalUrl(cdnAddress(path))
    const closePrevious = close
    close = page.showLoading({ title: `${(((index + 1) / images.length) * 100).toFixed(2)}%`, mask: true })
    closePrevious()
  }
  close()
  if (missing) void showMessage(missing, page)
  else page.showToast({ title: '删除成功' })
}
