import { reactive, shallowRef } from 'vue'
import { closeByBackKey } from '@/base/backKey'
import { LEAVE_CONFIRMATION } from '@/editor/ui'
import { errorMessage } from '@/net/apiResult'
import type { UserInfo } from '@/net/types'
import { editorUi } from './editorUi'
import { cancelModal } from './overlays'
import { overlays } from './overlays/state'
import { usePageStart } from './pageStart'

/** What every editor that is a separate web page needs: launch query, account, overlays and navigation to the app. */
export function useEditorPage() {
  const { pageOptions, titleOf, insets, bridge, loadAccount, tips } = usePageStart()
  const account = shallowRef<UserInfo | false>(false)
  function leave() {
    editorUi.dispose()
    if (bridge) bridge.navigateBack()
    else history.back()
  }
  overlays.leave = leave

  return {
    /** Returns a raw value of the launch query, or an empty string if it is missing. */
    text: (key: string) => pageOptions[key] ?? '',
    titleOf,
    insets,
    tips: reactive(tips),
    account: () => account.value,
    /** Loads the account. Returns false if it is needed and couldn't be loaded; an error message has been shown then. */
    async loadAccount({ isNeeded = true } = {}): Promise<boolean> {
      const answer = await loadAccount()
      account.value = answer.ok && answer.data
      if (answer.ok || !isNeeded) return true
      const message = errorMessage(answer, '获取用户信息失败')
      if (message) editorUi.toast(message)
      return false
    },
    /** Loads and starts the 3D engine. If that fails, shows the message `failure` and leaves the page. */
    async openEngine<Engine>(open: () => Promise<Engine>, failure: string): Promise<Engine | undefined> {
      try {
        return await open()
      } catch (error) {
        console.error(error)
        await editorUi.confirm({ title: '提示', content: failure, enter: '返回' })
        leave()
      }
    },
    /** Opens a page of the app above this one. */
    async openAppPage(route: string, query: [string, string][]) {
      cancelModal()
      // Blocks taps while the page is loading. A second tap would share or order the look again.
      const closeLoading = editorUi.showLoading('')
      await bridge?.navigateTo(route, Object.fromEntries(query))
      closeLoading()
    },
    leave,
    /** Sets what the back key does while there is an unsaved look. Without a look it leaves the page. Over a loading overlay it asks for confirmation first. */
    setBackHandler(hasLook: () => boolean, back: () => unknown) {
      closeByBackKey(() => (hasLook() ? back() : leave()))
      overlays.leave = async () => {
        if (!hasLook() || (await editorUi.confirm(LEAVE_CONFIRMATION))) leave()
      }
    },
    ui: editorUi,
  }
}
export type EditorPage = ReturnType<typeof useEditorPage>
