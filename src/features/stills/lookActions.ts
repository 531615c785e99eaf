import { ClipboardList, Download, LayoutGrid, Share2 } from '@lucide/vue'
import type { ShareAction, ShareRoad } from '@/features/share/road'
import type { FrameEntry, FrameMenu } from './types'
import type { Plans } from './usePlans'
import type { StillFrame } from './useStillFrame'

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

interface Around {
  share: Pick<ShareRoad, 'start' | 'order'>
  frame: Pick<StillFrame, 'isDownloading'>
}

/** The same under short names, for pages that have them at hand in the header. */
export const lookButtons = (actions: FrameEntry[], isDressed: boolean): FrameEntry[] =>
  ['清单', '分享', '下载']
    .map((label, index) => ({ ...actions[index]!, label, shown: index === 2 || isDressed }))
    .reverse()

/** What every editor does with its look, in the box of further functions. */
export function lookActions({ share, frame }: Around): FrameEntry[] {
  const start = (action: ShareAction) => () => void share.start(action)
  return [
    // The preview leads on to an order: without one the list is made at once.
    { label: '定制清单', icon: ClipboardList, tap: start(share.order ? 'preview' : 'list') },
    { label: '分享定制效果', icon: Share2, tap: start('share') },
    { label: '数据下载', icon: Download, tap: () => (frame.isDownloading = true) },
  ]
}
