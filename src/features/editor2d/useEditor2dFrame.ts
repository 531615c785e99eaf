import { type Component, computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { closeByBackKey } from '@/base/backKey'
import { DOUBLE_TAP_MS } from '@/base/doubleTap'
import { upx } from '@/base/upx'
import type { EditorUi } from '@/editor/ui'
import { getStorage, lockOrientation, navigateBack } from '@/kit'
import type { UserInfo } from '@/net/types'
import { getUserInfo } from '@/app/account'
import { registerLook } from '@/app/routing'

/** "area-…" are the areas of a mat in the mat designer. */
export type MenuName = 'cars' | 'plans' | 'zones' | 'parts' | 'panorama' | 'prices' | `area-${number}`

/** A menu in the rail. Its content is shown in the panel beside the rail and in the column on the right. */
export interface FrameMenu {
  name: MenuName
  title: string
  icon: Component
  isShown?: () => boolean
  /** Runs on a tap, in place of opening a panel. */
  act?: () => void
  /** Loads the content of the menu. If it returns false, the previous menu is opened again. */
  enter?: () => unknown
  /** True if the menu has no content yet. A tap on the open menu then loads it again, in place of closing the panel. */
  isEmpty?: () => boolean
}

/** An entry of the "更多功能" menu, or a button in the header. */
export interface FrameEntry {
  label: string
  icon: Component
  shown?: boolean
  tap: () => void
}

export interface FrameOptions {
  /** The first menu is open at the start. */
  menus: FrameMenu[]
  ui: EditorUi
  /** Closes the topmost dialog over the page. Returns false if there is none. */
  closeTop?: () => boolean
  /** Without a picture, the back key leaves the page without a confirm dialog. */
  hasPicture: () => boolean
  /** Hint at the color list. `ms` is how long its text is shown. Without it, the text stays until `dismissTip`. */
  tip?: { text: string; ms?: number }
}

/** State and actions of the controls around the picture: menus, "更多功能", hint, start and back button. */
export function useEditor2dFrame(options: FrameOptions) {
  const { menus, ui, closeTop, hasPicture, tip } = options
  registerLook(hasPicture)
  const account = shallowRef<UserInfo>()
  const isUnanswered = ref(false)

  const firstMenu = menus[0]!.name
  const menu = ref<MenuName>(firstMenu)
  const menuOf = (name: MenuName) => menus.find((entry) => entry.name === name)!
  let tappedAt = 0
  const isPanelOpen = ref(true)
  /** "更多功能" is selected, in place of a menu. */
  const isMoreSelected = ref(false)
  const isMoreExpanded = ref(false)
  const isMoreOpen = computed(() => isMoreSelected.value && isMoreExpanded.value)

  const isDownloading = ref(false)
  const isCourseOpen = ref(false)

  const hasTipText = ref(false)
  const hasTip = ref(false)
  let tipTimer: ReturnType<typeof setTimeout> | undefined
  const dismissTip = () => {
    clearTimeout(tipTimer)
    hasTip.value = hasTipText.value = false
  }
  onScopeDispose(dismissTip)

  /** `enter` of the open menu has finished. If the menu is still empty, its content could not be loaded. */
  const isEnterDone = ref(false)
  const isMissing = computed(() => isEnterDone.value && !!menuOf(menu.value).isEmpty?.())

  async function openMenu(name: MenuName) {
    const previous = menu.value
    isEnterDone.value = false
    isMoreSelected.value = false
    isPanelOpen.value = true
    menu.value = name
    if (name !== firstMenu) dismissTip()
    const isEntered = await menuOf(name).enter?.()
    if (isEntered === false && menu.value === name) menu.value = previous
    else if (menu.value === name) isEnterDone.value = true
  }

  function closeTopmost() {
    if (!isCourseOpen.value) return closeTop?.()
    isCourseOpen.value = false
    return true
  }

  async function back() {
    if (closeTopmost()) return
    const content = isDownloading.value
      ? '下载中会因为网速变慢问题导致APP卡顿，是否退出？'
      : '退出后当前定制效果将消失，是否退出'
    if (!(await ui.confirm({ title: '提示', content, enter: '退出' }))) return
    if (isDownloading.value) isDownloading.value = false
    else void navigateBack()
  }
  closeByBackKey(() => {
    if (hasPicture()) void back()
    else if (!closeTopmost()) void navigateBack()
  })

  const safeArea = getStorage<{ left?: string; bottom?: string }>('safeArea')
  return reactive({
    menus,
    account,
    isUnanswered,
    menu,
    isFirstMenu: computed(() => menu.value === firstMenu),
    isMissing,
    isPanelOpen,
    isMoreSelected,
    isMoreOpen,
    isDownloading,
    isCourseOpen,
    hasTip,
    hasTipText,
    insets: { left: upx(safeArea?.left), bottom: upx(safeArea?.bottom) },

    /** Returns the account, without which no editor starts. */
    start(): Promise<UserInfo> {
      void lockOrientation('landscape-primary')
      isUnanswered.value = false
      return getUserInfo(() => (isUnanswered.value = true)).then((found) => (account.value = found))
    },
    /** A tap on the open menu shows or hides its panel. Coming back from "更多功能" doesn't load the content again. */
    chooseMenu(name: MenuName) {
      // The second tap of a double tap on the open menu is ignored.
      const isDoubleTap = Date.now() - tappedAt < DOUBLE_TAP_MS
      tappedAt = Date.now()
      if (isDoubleTap && name === menu.value) return
      const { act, isEmpty } = menuOf(name)
      if (act) return act()
      if (name !== menu.value || isEmpty?.()) return void openMenu(name)
      if (isMoreSelected.value) {
        isMoreSelected.value = false
        isPanelOpen.value = true
      } else isPanelOpen.value = !isPanelOpen.value
    },
    openMenu,
    chooseMore() {
      isMoreExpanded.value = !isMoreOpen.value
      isPanelOpen.value = true
      isMoreSelected.value = true
    },
    togglePanel: () => void (isPanelOpen.value = !isPanelOpen.value),
    setCourseOpen: (on: boolean) => void (isCourseOpen.value = on),
    back,
    showTip() {
      hasTip.value = hasTipText.value = true
      if (tip?.ms) tipTimer = setTimeout(() => (hasTipText.value = false), tip.ms)
    },
    dismissTip,
    tipText: tip?.text,
  })
}
export type Editor2dFrame = ReturnType<typeof useEditor2dFrame>
