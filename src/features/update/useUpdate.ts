import { ref, shallowRef } from 'vue'
import {
  appOverlays,
  downloadFile,
  getStorage,
  getSystemInfo,
  hasInstaller,
  installPackage,
  openInstaller,
  openURL,
  pageOverlays,
  restart,
  setStorage,
} from '@/kit'
import type { SystemInfo } from '@/kit/types'
import { cdnAddress } from '@/net/address'
import { ask } from '@/app'
import { settings } from '@/settings'
import type { UpdateInfo } from './types'

interface UpdateEdition {
  /** Offer all full updates, or only forced ones. */
  offers: 'all' | 'forced'
  title: string
  /** Text of the dialog if the server sends no description. */
  text: string
  later?: string
  now: string
  find(system: SystemInfo): Promise<UpdateInfo | undefined>
}

const updateParams = ({ appVersion, appWgtVersion, platform }: SystemInfo) => ({
  version: appVersion,
  platform,
  type: 1,
  wgt_version: appWgtVersion,
})

const updateEditions = {
  launch: {
    offers: 'all',
    title: '检查到有新版本，是否更新？',
    text: '优化用户体验，修复已知问题',
    later: '以后再说',
    now: '立即更新',
    async find(system) {
      const answer = await ask('checkUpdate2', updateParams(system))
      return answer.ok ? answer.data : undefined
    },
  },
  /** This check runs in the background, so its errors are ignored. */
  home: {
    offers: 'forced',
    title: '系统升级',
    text: '请更新至最新版本以正常使用',
    now: '马上更新',
    async find(system) {
      const answer = await ask('checkUpdate2', updateParams(system), {
        isQuiet: true,
        version: system.appVersion,
      })
      return answer.ok ? answer.data : undefined
    },
  },
} as const satisfies Record<string, UpdateEdition>

/**
 * A file that can't be downloaded or installed is not offered again for a day. Otherwise it would be offered at every start,
 * and the app would restart again and again.
 */
const UNUSABLE_KEY = 'unusablePackage'
const UNUSABLE_MS = 24 * 3600_000

function isUnusable(path = '') {
  const mark = getStorage<{ path: string; time: number }>(UNUSABLE_KEY)
  return mark?.path === path && Math.abs(Date.now() - mark.time) < UNUSABLE_MS
}

function markUnusable(path = '') {
  try {
    setStorage(UNUSABLE_KEY, { path, time: Date.now() })
  } catch {
    // If the storage is full, the file is offered again.
  }
}

type UpdateStage = 'idle' | 'package' | 'installed' | 'offer' | 'installer'

/**
 * Checks for updates and installs them. `UpdateDialogs` shows the state. A resource package is installed immediately,
 * followed by a restart. A full update is offered first.
 */
export function useUpdate(name: keyof typeof updateEditions) {
  const edition: UpdateEdition = updateEditions[name]
  const { hideLoading, showModal, showToast } = pageOverlays()
  const stage = ref<UpdateStage>('idle')
  /** "12.34%" */
  const progress = ref('0%')
  const text = ref(edition.text)
  const info = shallowRef<UpdateInfo>()
  let platform: SystemInfo['platform'] = 'android'
  let proceed = () => {}

  const report = (written: number, expected: number) => {
    if (expected > 0) progress.value = `${((written / expected) * 100).toFixed(2)}%`
  }

  /**
   * Resolves when the page can continue: there is no update, or the user has decided. If the page was closed meanwhile, the
   * update is ignored until the next check, so that no dialog appears on another page.
   */
  async function check(isStillShown = () => true) {
    if (stage.value !== 'idle') return
    const system = await getSystemInfo()
    const found = await edition.find(system)
    if (!found || stage.value !== 'idle' || !isStillShown()) return
    const isPackage = found.update_code === 1
    if (isUnusable(isPackage ? found.wgt_path : found.file_url)) return
    if (!isPackage && !isOffered(found, system)) return
    platform = system.platform
    info.value = found
    return new Promise<void>((resolve) => {
      proceed = resolve
      if (isPackage) return void installResources(found)
      if (edition.offers === 'all' && found.desc) text.value = found.desc
      stage.value = 'offer'
    })
  }

  function isOffered({ is_force }: UpdateInfo, { deviceId }: SystemInfo) {
    if (edition.offers === 'all') return true
    return is_force === 1 && (!deviceId || deviceId !== settings.updateExemptDevice)
  }

  async function installResources({ wgt_path }: UpdateInfo) {
    progress.value = '0%'
    stage.value = 'package'
    const file = await fetchFile(wgt_path)
    const installed = typeof file === 'string' && (await installPackage(file)).ok
    if (!installed && file !== false) markUnusable(wgt_path)
    hideLoading()
    stage.value = installed ? 'installed' : 'idle'
    if (!installed) await failAndRestart('数据解析失败', '点击确定重试')
  }

  /** Downloads a file. Returns undefined if it doesn't exist, and false if another attempt may succeed. */
  async function fetchFile(path?: string): Promise<string | undefined | false> {
    if (!path) return undefined
    const answer = await downloadFile({ url: cdnAddress(path), onProgress: report }).catch(() => undefined)
    if (answer?.statusCode === 200) return answer.tempFilePath
    return answer?.statusCode === 404 ? undefined : false
  }

  async function failAndRestart(title: string, content: string) {
    if (await showModal({ title, content, showCancel: false })) restart()
  }

  function later() {
    stage.value = 'idle'
    proceed()
  }

  function now() {
    if (!info.value) return
    if (platform === 'ios') {
      openURL(info.value.ios_url ?? '')
      // The dialog of a forced update stays open.
      if (edition.offers === 'all') later()
    } else if (!hasInstaller()) {
      failToInstall(info.value)
      later()
    } else if (edition.offers === 'all') {
      appOverlays.showToast({
        title: '程序已启动自动更新,新版本下载完成后将自动弹出安装程序,请稍等',
        durationMs: 5000,
      })
      later()
      void installInBackground(info.value)
    } else void installInForeground(info.value)
  }

  /** Continues after the page was closed. Its messages are shown on every page. */
  async function installInBackground({ file_url }: UpdateInfo) {
    const file = await fetchFile(file_url)
    if (!file) return appOverlays.showToast({ title: '更新失败', durationMs: 1500 })
    if (!(await openInstaller(file))) failToInstall({ file_url })
  }

  function failToInstall({ file_url }: Pick<UpdateInfo, 'file_url'>) {
    markUnusable(file_url)
    appOverlays.showToast({ title: '安装失败', durationMs: 1500 })
  }

  async function installInForeground({ file_url }: UpdateInfo) {
    progress.value = '0%'
    stage.value = 'installer'
    const file = await fetchFile(file_url)
    const isOpened = !!file && (await openInstaller(file))
    stage.value = 'idle'
    if (file === false) return failAndRestart('安装包下载失败', '点击重启')
    if (!isOpened) {
      // Otherwise the same dialog would appear after every restart.
      markUnusable(file_url)
      showToast({ title: file ? '安装失败' : '安装包下载失败', durationMs: 1500 })
    }
    proceed()
  }

  return { edition, stage, progress, text, check, later, now, restart }
}
export type Update = ReturnType<typeof useUpdate>
