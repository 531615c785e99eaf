import { ClipboardList, Download, LayoutGrid, Share2 } from '@lucide/vue'
import type { ShareAction, ShareFlow } from '@/features/share/flow'
import type { Plans } from './usePlans'
import type { FrameEntry, FrameMenu, Editor2dFrame } from './useEditor2dFrame'

/** The menu of the plans: they are asked for until there are some. */
export const planMenu = (
  plans: Pick<Plans, 'open' | 'categories'>,
  more: Partial<FrameMenu> = {},
): FrameMenu => ({
  title: '选择方案',
  icon: LayoutGrid,
  enter: plans.open,
  isEmpty: () => plans.categories.length === 0,
  ...more,
})

interface LookActionsDeps {
  share: Pick<ShareFlow, 'start' | 'order'>
  frame: Pick<Editor2dFrame, 'isDownloading'>
  /** Where another list may have to be chosen first. */
  openList?: () => void
}
interface LookAction extends FrameEntry {
  /** Its name in the header. */
  short: string
  needsLook?: boolean
}

/** The same for pages that have them at hand in the header. */
export const lookButtons = (actions: LookAction[], isDressed: boolean): FrameEntry[] =>
  actions
    .map(({ short, needsLook, ...entry }) => ({ ...entry, label: short, shown: isDressed || !needsLook }))
    .reverse()

/** What every editor does with its look, in the box of further functions. */
export function lookActions({ share, frame, openList }: LookActionsDeps): LookAction[] {
  const start = (action: ShareAction) => () => void share.start(action)
  // The preview leads on to an order: without one the list is made at once.
  const list = openList ?? start(share.order ? 'preview' : 'list')
  return [
    { label: '定制清单', short: '清单', icon: ClipboardList, tap: list, needsLook: true },
    { label: '分享定制效果', short: '分享', icon: Share2, tap: start('share'), needsLook: true },
    { label: '数据下载', short: '下载', icon: Download, tap: () => (frame.isDownloading = true) },
  ]
}
