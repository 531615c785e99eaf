import { type Task, taskLine } from '@/editor/taskLine'
import type { EditorUi } from '@/editor/ui'
import type { CombinedEngine } from '@/engine/model/combinedEngine'
import type { ExteriorEditor } from '@/features/exterior/editor'
import type { InteriorEditor } from '@/features/interior/editor'
import { PlanMenu } from '@/features/interior/frame'
import { NOT_SAVED } from '@/features/interior/lookArchive'
import type { ExteriorShareContent, VrShareContent } from '@/features/share/content'
import { vrShareContent } from '@/features/share/content'
import { handBack } from '@/features/share/routes'
import { shareService } from '@/features/share/service'
import type { Ask } from '@/net/ask'
import { cdnAddress } from '@/net/address'
import { wordOf } from '@/net/reply'
import type { UserInfo } from '@/net/types'
import type { CombinedEdition } from './editions'

const READ_MS = 2000

interface Around {
  lists: CombinedEdition['lists']
  ask: Ask
  ui: EditorUi
  engine: CombinedEngine
  exterior: ExteriorEditor
  /** Once its panorama was seen. */
  interior(): InteriorEditor | undefined
  /** Shows one of the two, as staff see them. */
  show(side: 'outside' | 'inside'): Promise<void>
  /** Folder of the interior's scheme on screen. */
  schemeFolder(): string
  productId: string
  interiorId(): string
  account(): UserInfo | false
  handOver(route: string, pairs: [string, string][]): void
}

/** One share for both halves of the car: one record, whose id goes to the page that takes it over. */
export function useCombinedShare(around: Around) {
  const { lists, ask, ui, engine, exterior, interior, show, productId, account } = around
  const service = shareService(ask)
  const line = taskLine(ui)

  /** The interior as its scheme tells it; a look that was dressed further is packed when the share has an id. */
  async function interiorContent(task: Task, inside: InteriorEditor) {
    const { frame, zones, look, archive } = inside
    const isScheme = frame.menusIndex === PlanMenu
    const image_path = around.schemeFolder()
    if (isScheme && lists.isPlain) return { isScheme, noted: { image_path, type: 'bestColor' } as const }
    if (isScheme && !(await zones.initHue(task))) return
    const list_arr = archive.listArr(task, look.listArr)
    if (!list_arr || !task.isCurrent()) return
    return { isScheme, noted: { image_path, type: 'bestColor', list_arr, cube_zip: 0 } as const }
  }

  async function photographInside(
    task: Task,
    { tree, panorama }: InteriorEditor,
  ): Promise<string | undefined> {
    await show('inside')
    if (lists.view !== undefined && lists.view !== tree.visual_index) {
      await tree.showScheme(task, tree.bestColorIndex, { view: lists.view })
      if (panorama.shown === 'nothing') return
      task.busy('保存配置中', 'dark')
    }
    void engine.interior.pose(lists.pose)
    const stored = await service.storePicture(await engine.interior.snapshot('share'))
    return stored.ok ? stored.value : task.stop(wordOf(stored))
  }

  /**
   * Uploads the look's own pictures and notes them in the share, which is worth having without them too. False when
   * staff have been told that they are missing.
   */
  async function addLook(
    task: Task,
    id: number,
    content: ExteriorShareContent,
    { archive, tools }: InteriorEditor,
    list_arr: VrShareContent['list_arr'],
  ) {
    const uploaded = await archive.upload(task, id, tools.size)
    if (uploaded === 'notPacked') ui.toast(NOT_SAVED)
    if (typeof uploaded === 'string') return false
    const content_interior: VrShareContent = {
      ...vrShareContent(),
      image_path: cdnAddress(`${uploaded.unzip_path}/0/`),
      list_arr,
      type: archive.typeOnScreen(),
      cube_zip: cdnAddress(uploaded.file_path),
    }
    const noted = await service.replace(id, { ...content, content_interior })
    if (!noted.ok) ui.toast(noted.msg || NOT_SAVED)
    return noted.ok
  }

  return {
    /** 0 makes a poster, 1 a list. */
    goShare: (shareType: 0 | 1) =>
      line.run(async (task) => {
        task.busy('保存配置中', 'dark')
        const inside = interior()
        if (shareType === 1 && lists.isPlain && inside && inside.frame.menusIndex !== PlanMenu)
          return task.stop('清单更多功能升级中')
        const half = inside && (await interiorContent(task, inside))
        if (inside && !half) return
        const interior_path = !!inside && shareType === 1 && (await photographInside(task, inside))
        if (interior_path === undefined) return
        await show('outside')
        const photographed = await exterior.photograph(task)
        if (!photographed) return

        const scheme = inside?.tree.scheme
        const content: ExteriorShareContent = {
          ...photographed,
          logo: exterior.logo,
          list_cover: { interior_path, appearance_path: photographed.merge_img },
          ...(half && {
            hasInterior: true,
            ...(lists.marksInterior && { is_shuoling: true }),
            interior_plan_title: inside?.tree.current?.plan.title ?? '',
            interior_color_title: scheme?.title ?? '',
            list_image_path: scheme?.list_image_path ?? '',
            content_interior: half.noted,
          }),
        }
        const leaveFor = ({ page, pairs }: ReturnType<typeof handBack>) => {
          task.uncover()
          around.handOver(page, pairs)
        }
        if (shareType === 1 && lists.isPlain) return leaveFor(handBack(lists.route, { content }))
        const firstMark = half &&
          !half.isScheme && { content_interior: { image_path: half.noted.image_path } }
        const stored = await service.create({
          product_id: productId,
          content: { ...content, ...firstMark },
          plan_id: exterior.planId(),
        })
        if (!task.isCurrent()) return
        if (!stored.ok) return task.stop(wordOf(stored))
        if (inside && half && !half.isScheme) {
          if (!(await addLook(task, stored.value, content, inside, half.noted.list_arr ?? []))) {
            // The next page would cover the word at once.
            task.busy('保存配置中', 'dark')
            await new Promise((resolve) => setTimeout(resolve, READ_MS))
          }
          if (!task.isCurrent()) return
        }

        if (shareType === 1) return leaveFor(handBack(lists.route, { content }))
        const user = account()
        leaveFor(
          handBack('combined', {
            company: user && user.company,
            phone: user && user.phone,
            shareType,
            share_id: stored.value,
            scenes_type: exterior.scenes.index,
            product_id: productId,
            merge_img: content.merge_img,
            product_id_interior: half && around.interiorId(),
          }),
        )
      }),
    end: line.end,
  }
}
