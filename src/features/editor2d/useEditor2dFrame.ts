import { type Component, computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { closeByBackKey } from '@/base/backKey'
import { upx } from '@/base/upx'
import type { EditorUi } from '@/editor/ui'
import { getStorage, lockOrientation, navigateBack } from '@/kit'
import type { UserInfo } from '@/net/types'
import { getUserInfo } from '@/app/account'
import { registerLook } from '@/app/routing'

/** A menu of an editor's rail. Its contents stand in the panel beside the rail and in the column at the right. */
export interface FrameMenu {
  title: string
  icon: Component
  isShown?: () => boolean
  /** It opens nothing, but does this. */
  act?: () => void
  /** Loads what the menu shows. Answering false leaves staff where they were. */
  enter?: () => unknown
  /** What it shows never came: a further tap asks again in place of folding an empty panel away. */
  isEmpty?: () => boolean
}

/** One entry of the box of further functions. */
export interface FrameEntry {
  label: string
  icon: Component
  shown?: boolean
  tap: () => void
}

/** The differences between the still-picture editors that staff see around the picture. */
export interface FrameOptions {
  menus: FrameMenu[]
  ui: EditorUi
  /** Closes what lies over the page; true when there was something. */
  closeTop?: () => boolean
  /** Until there is one, the back key leaves the page unasked. */
  hasPicture: () => boolean
  /** Invites to another colour of the car, once it stands there. */
  tip?: { text: string; ms: number }
}

/** Two taps on a menu in such quick succession are one. */
const DOUBLE_TAP_MS = 300

/** What stands around the picture of every still-picture editor: menus, further functions, tips, start and leaving. */
export function useEditor2dFrame(options: FrameOptions) {
  const { menus, ui, closeTop, hasPicture, tip } = options
  registerLook(hasPicture)
  const account = shallowRef<UserInfo>()
  const isUnanswered = ref(false)

  const menu = ref(0)
  let tappedAt = 0
  const isPanelOut = ref(true)
  /** "更多功能" is current, in place of the menu. */
  const isMore = ref(false)
  const isBoxOpen = ref(false)
  const isMoreOut = computed(() => isMore.value && isBoxOpen.value)

  const isDownloading = ref(false)
  const isWatchingCourse = ref(false)

  const hasTipText = ref(false)
  const hasTip = ref(false)
  let tipTimer: ReturnType<typeof setTimeout> | undefined
  const dismissTip = () => {
    clearTimeout(tipTimer)
    hasTip.value = hasTipText.value = false
  }
  onScopeDispose(dismissTip)

  /** What the open menu offers didn't come. */
  const hasMissed = ref(false)
  const isMissing = computed(() => hasMissed.value && !!menus[menu.value]!.isEmpty?.())

  async function openMenu(index: number) {
    const before = menu.value
    hasMissed.value = false
    isMore.value = false
    isPanelOut.value = true
    menu.value = index
    if (index !== 0) dismissTip()
    const isEntered = await menus[index]!.enter?.()
    if (isEntered === false && menu.value === index) menu.value = before
    else if (menu.value === index) hasMissed.value = true
  }

  function closeTopmost() {
    if (!isWatchingCourse.value) return closeTop?.()
    isWatchingCourse.value = false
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
    isMissing,
    isPanelOut,
    isMore,
    isMoreOut,
    isDownloading,
    isWatchingCourse,
    hasTip,
    hasTipText,
    insets: { left: upx(safeArea?.left), bottom: upx(safeArea?.bottom) },

    /** The account, without which no editor starts. */
    start(): Promise<UserInfo> {
      void lockOrientation('landscape-primary')
      isUnanswered.value = false
      return getUserInfo(() => (isUnanswered.value = true)).then((found) => (account.value = found))
    },
    /** A tap on the open menu folds its panel away or out; coming back from "更多功能" loads nothing anew. */
    chooseMenu(index: number) {
      const isTwice = Date.now() - tappedAt < DOUBLE_TAP_MS
      tappedAt = Date.now()
      if (isTwice && index === menu.value) return
      const { act, isEmpty } = menus[index]!
      if (act) return act()
      if (index !== menu.value || isEmpty?.()) return void openMenu(index)
      if (isMore.value) {
        isMore.value = false
        isPanelOut.value = true
      } else isPanelOut.value = !isPanelOut.value
    },
    openMenu,
    chooseMore() {
      isBoxOpen.value = !isMoreOut.value
      isPanelOut.value = true
      isMore.value = true
    },
    foldPanel: () => void (isPanelOut.value = !isPanelOut.value),
    watchCourse: (on: boolean) => void (isWatchingCourse.value = on),
    back,
    showTip() {
      hasTip.value = hasTipText.value = true
      tipTimer = setTimeout(() => (hasTipText.value = false), tip?.ms)
    },
    dismissTip,
    tipText: tip?.text,
  })
}
export type Editor2dFrame = ReturnType<typeof useEditor2dFrame>
