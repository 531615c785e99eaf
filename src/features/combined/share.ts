import { type Task, createTaskRunner } from '@/editor/taskRunner'
import type { EditorUi } from '@/editor/ui'
import type { ExteriorEditor } from '@/features/exterior/editor'
import type { InteriorEditor } from '@/features/interior/editor'
import { NOT_SAVED } from '@/features/interior/lookArchive'
import { viewFolder } from '@/features/interior/paths'
import { viewOrFirst } from '@/features/interior/rules'
import type { SharedLook } from '@/features/interior/share'
import { type ExteriorShareContent, vrShareContent } from '@/features/share/content'
import { sharePageLink } from '@/features/share/routes'
import { shareService } from '@/features/share/service'
import type { Ask } from '@/net/ask'
import { errorMessage } from '@/net/apiResult'
import type { UserInfo } from '@/net/types'
import type { CombinedEdition } from './editions'

const MESSAGE_MS = 2000

type Side = 'outside' | 'inside'

interface CombinedShareDeps {
  lists: CombinedEdition['lists']
  ask: Ask
  ui: EditorUi
  exterior: ExteriorEditor
  /** Once its panorama was seen. */
  interior(): InteriorEditor | undefined
  /** The one of the two that staff see. */
  side(): Side
  show(side: Side): Promise<void>
  /** The viewpoint that the interior's schemes open with. */
  firstView: number
  productId: string
  interiorId(): string
  account(): UserInfo | false
  openAppPage(route: string, query: [string, string][]): void
}

/** One share for both halves of the car: one record, whose id goes to the page that takes it over. */
export function useCombinedShare(deps: CombinedShareDeps) {
  const { lists, ask, ui, exterior, interior, show, productId, account } = deps
  const service = shareService(ask)
  const taskRunner = createTaskRunner(ui, { isEndedByBack: true })

  /** The interior as its scheme tells it; a look that was dressed further is packed when the share has an id. */
  async function readInterior(task: Task, { frame, sharing, tree }: InteriorEditor) {
    const isScheme = frame.menu === 'plans'
    const { scheme, current, viewpoints } = tree
    const image_path = viewFolder(sharing.schemeFolder()!, viewOrFirst(deps.firstView, viewpoints.length))
    const read = isScheme && lists.isPlain ? undefined : await sharing.readLook(task)
    if (!read && !(isScheme && lists.isPlain)) return
    return {
      own: isScheme ? undefined : read,
      record: {
        hasInterior: true,
        ...(lists.marksInterior && { is_shuoling: true }),
        interior_plan_title: current?.plan.title ?? '',
        interior_color_title: scheme?.title ?? '',
        list_image_path: scheme?.list_image_path ?? '',
        content_interior: {
          image_path,
          type: 'bestColor' as const,
          ...(read && { list_arr: read.list_arr, cube_zip: 0 as const }),
        },
      },
    }
  }

  /** The inside as lists show it. Staff find it again as they left it. */
  async function takeInteriorSnapshot(task: Task, { sharing }: InteriorEditor) {
    await show('inside')
    const picture = task.isCurrent() ? await sharing.takePicture(task, lists) : undefined
    if (!picture || !task.isCurrent()) return
    return picture.ok ? picture.data : task.stop(errorMessage(picture))
  }

  /**
   * Uploads the look's own pictures and notes them in the share, which is worth having without them too: staff are told.
   * False when they can't be had, and nothing follows.
   */
  async function addLook(
    task: Task,
    id: number,
    content: ExteriorShareContent,
    { archive, tools }: InteriorEditor,
    own: SharedLook,
  ): Promise<boolean> {
    const packed = await archive.pack(task, id, tools.size)
    if (!packed) {
      task.stop(NOT_SAVED)
      return false
    }
    const sent = await archive.send(task, id, packed)
    if (!task.isCurrent()) return false
    const noted = !sent.ok
      ? sent
      : await service.replace(id, {
          ...content,
          content_interior: {
            ...vrShareContent(),
            ...own,
            cube_zip: sent.data.cube_zip,
            image_path: viewFolder(sent.data.image_path, 0),
          },
        })
    if (noted.ok) return true
    // The next page would cover the word at once.
    const word = errorMessage(noted, NOT_SAVED)
    if (word) ui.toast(word)
    task.showLoading('保存配置中', 'dark')
    await new Promise((resolve) => setTimeout(resolve, MESSAGE_MS))
    return true
  }

  return {
    /** 0 makes a poster, 1 a list. */
    async goShare(shareType: 0 | 1) {
      const side = deps.side()
      let isOver = false
      /** Staff go on where they were when it comes to nothing, or when they don't wait for it. */
      function giveUp() {
        if (!isOver && !ui.pageClosed.aborted) void show(side)
        isOver = true
      }
      await taskRunner.run(async (task) => {
        task.signal.addEventListener('abort', giveUp)
        const leaveFor = ({ page, query }: ReturnType<typeof sharePageLink>) => {
          isOver = true
          task.closeLoading()
          deps.openAppPage(page, query)
        }
        task.showLoading('保存配置中', 'dark')
        await interior()?.settled()
        const inside = interior()
        if (shareType === 1 && lists.isPlain && inside && inside.frame.menu !== 'plans')
          return task.stop('清单更多功能升级中')
        const half = inside && (await readInterior(task, inside))
        if (!task.isCurrent() || (inside && !half)) return
        const interior_path = !!inside && shareType === 1 && (await takeInteriorSnapshot(task, inside))
        if (!task.isCurrent() || interior_path === undefined) return
        await show('outside')
        const photographed = await exterior.photograph(task)
        if (!photographed) return

        const content: ExteriorShareContent = {
          ...photographed,
          logo: exterior.logo,
          list_cover: { interior_path, appearance_path: photographed.merge_img },
          ...half?.record,
        }
        if (shareType === 1 && lists.isPlain) return leaveFor(sharePageLink(lists.route, { content }))
        const firstMark = half?.own && {
          content_interior: { image_path: half.record.content_interior.image_path },
        }
        const stored = await service.create({
          product_id: productId,
          content: { ...content, ...firstMark },
          plan_id: exterior.planId(),
        })
        if (!task.isCurrent()) return
        if (!stored.ok) return task.stop(errorMessage(stored))
        if (inside && half?.own) {
          const isAdded = await addLook(task, stored.data, content, inside, half.own)
          if (!isAdded || !task.isCurrent()) return
        }

        if (shareType === 1) return leaveFor(sharePageLink(lists.route, { content }))
        const user = account()
        leaveFor(
          sharePageLink('combined', {
            company: user && user.company,
            phone: user && user.phone,
            shareType,
            share_id: stored.data,
            scenes_type: exterior.scenes.index,
            product_id: productId,
            merge_img: content.merge_img,
            product_id_interior: half && deps.interiorId(),
          }),
        )
      })
      giveUp()
    },
  }
}
