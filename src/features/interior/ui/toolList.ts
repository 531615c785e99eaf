/*
 * Decides which tool buttons the open menu offers, from the edition's settings, the menu and
 * whether the compare view is on. Each entry carries its own condition and handler, and the last
 * step drops those whose condition fails.
 */
import { CirclePlay, ClipboardList, Columns2, Share2 } from '@lucide/vue'
import type { Component } from 'vue'
import type { InteriorEditor } from '../editor'

interface Tool {
  title: string
  icon: Component
  /** Only for tools that are switched on and off. */
  isOn?: boolean
  use(): unknown
}

/** The tools that are available in the open menu. Both tool bars use this list. */
export function toolsOf(editor: InteriorEditor): Tool[] {
  const { pageState, panorama, tools, edition } = editor
  const { share, bars } = edition
  const kinds: readonly string[] = share.kinds
  const isInParts = pageState.menu === 'parts'
  const isWhole = !panorama.isComparing
  // False only in the parts menu of an edition whose `bars.diy` is 'list'. Sharing and comparing
  // then disappear, while the list keeps its own conditions.
  const hasAll = !isInParts || bars.diy !== 'list'
  const isListed = kinds.includes('list') || (isInParts && kinds.includes('preview'))
  const hasList = { any: true, undivided: isWhole, notOfParts: !isInParts }[share.lists ?? 'any']

  const entries: (Tool & { isOffered: boolean })[] = [
    {
      title: '教程',
      icon: CirclePlay,
      isOffered: edition.tools.tutorials && isWhole,
      use: () => (pageState.isWatchingTutorials = true),
    },
    {
      title: isWhole ? '对比' : '关闭对比',
      icon: Columns2,
      isOffered: hasAll && edition.tools.compare !== false,
      isOn: !isWhole,
      use: tools.toggleCompare,
    },
    {
      title: '分享',
      icon: Share2,
      isOffered: hasAll && kinds.includes('poster') && isWhole,
      use: () => editor.share(0),
    },
    {
      title: '清单',
      icon: ClipboardList,
      isOffered: isListed && hasList,
      // Where an edition has both kinds, the shared list wins over the preview.
      use: () => (kinds.includes('list') ? editor.share(1) : editor.openList()),
    },
  ]
  return entries.filter(({ isOffered }) => isOffered)
}
