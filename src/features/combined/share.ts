import { type Task, createTaskRunner } from '@/editor/taskRunner'
import type { EditorUi } from '@/editor/ui'
import type { ExteriorEditor } from '@/features/exterior/editor'
import type { InteriorEditor } from '@/features/interior/editor'
import { NOT_SAVED } from '@/features/interior/lookArchive'
import { viewFolder } from '@/features/interior/paths'
import { viewOrFirst } from '@/features/interior/rules'
import type { SharedLook } from '@/features/interior/share'
import { type ExteriorShareContent, vrShareContent } from '@/features/share/content'
import { sharePageLink, shopContact } from '@/features/share/routes'
import { shareService } from '@/features/share/service'
import type { Ask } from '@/net/ask'
import { type ApiFailure, type ApiResult, errorMessage, isSignedOut } from '@/net/apiResult'
import type { UserInfo } from '@/net/types'
import type { CombinedEdition } from './editions'

const MESSAGE_MS = 2000

type Side = 'outside' | 'inside'

interface CombinedShareDeps {
  lists: CombinedEdition['lists']
  ask: Ask
  ui: EditorUi
  exterior: ExteriorEditor
  /** Returns undefined until the interior was opened. */
  interior(): InteriorEditor | undefined
  /** The half that is visible now. */
  side(): Side
  show(side: Side): Promise<void>
  /** Index of the viewpoint that is shown first for a scheme. */
  firstView: number
  productId: string
  interiorId(): string
  account(): UserInfo | false
  openAppPage(route: string, query: [string, string][]): void
}

/** Shares exterior and interior together, in a single share record. */
export function useCombinedShare(deps: CombinedShareDeps) {
  const { lists, ask, ui, exterior, interior, show, productId, account } = deps
  const service = shareService(ask)
  const taskRunner = createTaskRunner(ui, { isCancelledByBackKey: true })

  /**
   * Returns the share content of the interior. If staff changed the scheme, `diyLook` is set: the pictures of that look
   * are uploaded later, because this needs the id of the share. Until then the share contains the scheme. Returns
   * undefined if the look can't be read.
   */
  async function readInterior(task: Task, { sharing, tree }: InteriorEditor) {
    const type = sharing.lookType()
    const { scheme, current, viewpoints } = tree
    const image_path = viewFolder(sharing.schemeFolder()!, viewOrFirst(deps.firstView, viewpoints.length))
    const look = lists.isSchemeOnly ? { type, list_arr: [] } : await sharing.readLook(task)
    if (!look) return
    return {
      diyLook: type === 'bestColor' ? undefined : look,
      content: {
        hasInterior: true,
        ...(lists.hasInteriorFlag && { is_shuoling: true }),
        interior_plan_title: current?.plan.title ?? '',
        interior_color_title: scheme?.title ?? '',
        list_image_path: scheme?.productColor?.[0]?.list_image_path ?? '',
        content_interior: {
          image_path,
          type: 'bestColor' as const,
          ...(!lists.isSchemeOnly && { list_arr: look.list_arr, cube_zip: 0 as const }),
        },
      },
    }
  }

  /**
   * Takes the interior picture for lists. Returns undefined if that failed. The view of staff is restored afterwards.
   */
  async function takeInteriorSnapshot(task: Task, { sharing }: InteriorEditor) {
    await show('inside')
    const picture = task.isCurrent() ? await sharing.takePicture(task, lists) : undefined
    if (!picture || !task.isCurrent()) return
    return picture.ok ? picture.data : task.stop(errorMessage(picture))
  }

  /**
   * Uploads the pictures of the interior and adds them to the share. Returns undefined if the pictures can't be created or
   * the task was cancelled.
   */
  async function addLook(
    task: Task,
    id: number,
    content: ExteriorShareContent,
    { archive, tools }: InteriorEditor,
    diyLook: SharedLook,
  ): Promise<ApiResult<unknown> | undefined> {
    const packed = await archive.pack(task, id, tools.size)
    if (!packed) return task.stop(NOT_SAVED)
    const sent = await archive.send(task, id, packed)
    if (!task.isCurrent()) return
    if (!sent.ok) return sent
    const saved = await service.replace(id, {
      ...content,
      content_interior: {
        ...vrShareContent(),
        ...diyLook,
        cube_zip: sent.data.cube_zip,
        image_path: viewFolder(sent.data.image_path, 0),
      },
    })
    return task.isCurrent() ? saved : undefined
  }

  /**
   * For a share whose interior pictures couldn't be added, so that customers may see the scheme's original colors. Staff
   * decide whether to use its poster anyway. A list shows the interior without the share, so it opens after a message.
   */
  async function canOpenWithoutLook(task: Task, shareType: 0 | 1, failure: ApiFailure): Promise<boolean> {
    // After signing in again, staff can share the look with its pictures.
    if (isSignedOut(failure)) return false
    const message = errorMessage(failure, NOT_SAVED)
    if (shareType === 0) {
      task.closeLoading()
      return ui.confirm({
        title: '内饰效果上传失败',
        content: `${message}\n客户看到的内饰可能是方案原来的配色，是否继续分享`.trim(),
        enter: '继续分享',
      })
    }
    if (message) ui.toast(message)
    task.showLoading('保存配置中', 'dark')
    // Wait before the next page opens; it would hide this message.
    await new Promise((resolve) => setTimeout(resolve, MESSAGE_MS))
    return true
  }

  return {
    /** Shares a poster (0) or a list (1). */
    async goShare(shareType: 0 | 1) {
      const side = deps.side()
      let isDone = false
      /** Shows the previous half again if the share failed or was cancelled. */
      function restoreSide() {
        if (!isDone && !ui.pageClosed.aborted) void show(side)
        isDone = true
      }
      await taskRunner.run(async (task) => {
        task.signal.addEventListener('abort', restoreSide)
        const openSharePage = ({ page, query }: ReturnType<typeof sharePageLink>) => {
          isDone = true
          task.closeLoading()
          deps.openAppPage(page, query)
        }
        task.showLoading('保存配置中', 'dark')
        await interior()?.settled()
        const interiorEditor = interior()
        if (
          shareType === 1 &&
          lists.isSchemeOnly &&
          interiorEditor &&
          interiorEditor.pageState.menu !== 'plans'
        )
          return task.stop('清单更多功能升级中')
        const interiorPart = interiorEditor && (await readInterior(task, interiorEditor))
        if (!task.isCurrent() || (interiorEditor && !interiorPart)) return
        const interior_path =
          !!interiorEditor && shareType === 1 && (await takeInteriorSnapshot(task, interiorEditor))
        if (!task.isCurrent() || interior_path === undefined) return
        await show('outside')
        const snapshot = await exterior.takeSnapshot(task)
        if (!snapshot) return

        const content: ExteriorShareContent = {
          ...snapshot,
          logo: exterior.logo,
          list_cover: { interior_path, appearance_path: snapshot.merge_img },
          ...interiorPart?.content,
        }
        if (shareType === 1 && lists.isSchemeOnly)
          return openSharePage(sharePageLink(lists.route, { content }))
        const hasUnsentParts = interiorPart?.diyLook && !lists.isSchemeOnly
        const interiorPlaceholder = hasUnsentParts && {
          content_interior: { image_path: interiorPart.content.content_interior.image_path },
        }
        const stored = await service.create({
          product_id: productId,
          content: { ...content, ...interiorPlaceholder },
          plan_id: exterior.planId(),
        })
        if (!task.isCurrent()) return
        if (!stored.ok) return task.stop(errorMessage(stored))
        if (interiorEditor && interiorPart?.diyLook) {
          const added = await addLook(task, stored.data, content, interiorEditor, interiorPart.diyLook)
          if (!added) return
          if (!added.ok && !(await canOpenWithoutLook(task, shareType, added))) return
          if (!task.isCurrent()) return
        }

        if (shareType === 1) return openSharePage(sharePageLink(lists.route, { content }))
        openSharePage(
          sharePageLink('combined', {
            ...shopContact(account()),
            shareType,
            share_id: stored.data,
            scenes_type: exterior.scenes.index,
            product_id: productId,
            merge_img: content.merge_img,
            product_id_interior: interiorPart && deps.interiorId(),
          }),
        )
      })
      restoreSide()
    },
  }
}
