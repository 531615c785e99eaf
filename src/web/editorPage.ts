import { reactive, shallowRef } from 'vue'
import { closeByBackKey } from '@/base/backKey'
import { LEAVING } from '@/editor/ui'
import { errorMessage } from '@/net/apiResult'
import type { UserInfo } from '@/net/types'
import { editorUi } from './editorUi'
import { cancelModal } from './overlays'
import { overlays } from './overlays/state'
import { usePageStart } from './pageStart'

/** What every editor needs that is a web page of its own: its launch, the account, overlays and the ways out. */
export function useEditorPage() {
  const { pageOptions, titleOf, insets, bridge, loadAccount, tips } = usePageStart()
  const account = shallowRef<UserInfo | false>(false)
  function leave() {
    editorUi.end()
    if (bridge) bridge.navigateBack()
    else history.back()
  }
  overlays.leave = leave

  return {
    /** A value of the launch query as it stands there, empty when it is missing. */
    text: (key: string) => pageOptions[key] ?? '',
    titleOf,
    insets,
    tips: reactive(tips),
    account: () => account.value,
    /** False when a needed account didn't come, which staff have been told. */
    async loadAccount({ isNeeded = true } = {}): Promise<boolean> {
      const answer = await loadAccount()
      account.value = answer.ok && answer.data
      if (answer.ok || !isNeeded) return true
      const word = errorMessage(answer, '获取用户信息失败')
      if (word) editorUi.toast(word)
      return false
    },
    /** Reads and starts what draws, the heaviest part of a page; leaves the page where the tablet can't. */
    async openEngine<Engine>(open: () => Promise<Engine>, failure: string): Promise<Engine | undefined> {
      try {
        return await open()
      } catch (error) {
        console.error(error)
        await editorUi.confirm({ title: '提示', content: failure, enter: '返回' })
        leave()
      }
    },
    /** Opens a page of the app over this one. */
    openAppPage(route: string, query: [string, string][]) {
      cancelModal()
      bridge?.navigateTo(route, Object.fromEntries(query))
    },
    leave,
    /** What the back key does once there is a look to lose; until then it leaves. Over a cover it asks first. */
    guard(hasLook: () => boolean, back: () => unknown) {
      closeByBackKey(() => (hasLook() ? back() : leave()))
      overlays.leave = async () => {
        if (!hasLook() || (await editorUi.confirm(LEAVING))) leave()
      }
    },
    ui: editorUi,
  }
}
export type EditorPage = ReturnType<typeof useEditorPage>
