import { ClipboardList, Download, LayoutGrid, Share2 } from '@lucide/vue'
import type { ShareAction, ShareFlow } from '@/features/share/flow'
import type { Plans } from './usePlans'
import type { FrameEntry, FrameMenu, Editor2dFrame } from './useEditor2dFrame'

/** The "plans" menu. Each tap on it loads the plans again until there are some. */
export const planMenu = (
  plans: Pick<Plans, 'open' | 'categories'>,
  more: Partial<FrameMenu> = {},
): FrameMenu => ({
  name: 'plans',
  title: '选择方案',
  icon: LayoutGrid,
  enter: plans.open,
  isEmpty: () => plans.categories.length === 0,
  ...more,
})

interface LookActionsDeps {
  share: Pick<ShareFlow, 'start' | 'order'>
  frame: Pick<Editor2dFrame, 'isDownloading'>
  /** Replaces the preview, if staff choose between several lists first. */
  openList?: () => void
}
interface LookAction extends FrameEntry {
  /** Label in the header. */
  short: string
  needsLook?: boolean
}

/** The same actions as buttons in the header. Without a look, only actions that don't need one are shown. */
export const lookButtons = (actions: LookAction[], hasLook: boolean): FrameEntry[] =>
  actions
    .map(({ short, needsLook, ...entry }) => ({ ...entry, label: short, shown: hasLook || !needsLook }))
    .reverse()

/** Entries of the "更多功能" menu that every editor has. */
export function lookActions({ share, frame, openList }: LookActionsDeps): LookAction[] {
  const start = (action: ShareAction) => () => void share.start(action)
  // The preview only leads to an order. If the page has no orders, skip it and create the list.
  const list = openList ?? start(share.order ? 'preview' : 'list')
  return [
    { label: '定制清单', short: '清单', icon: ClipboardList, tap: list, needsLook: true },
    { label: '分享定制效果', short: '分享', icon: Share2, tap: start('share'), needsLook: true },
    { label: '数据下载', short: '下载', icon: Download, tap: () => (frame.isDownloading = true) },
  ]
}
