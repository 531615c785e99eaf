import { onMounted, onUnmounted, ref } from 'vue'
import { useUpdate } from '@/features/update/useUpdate'
import {
  getSystemInfo,
  hideLoading,
  lockOrientation,
  onNetworkStatusChange,
  showLoading,
  showModal,
  showToast,
} from '@/kit'
import { cdnAddress } from '@/net/address'
import { type FailureReason, isSignedOut, errorMessage } from '@/net/apiResult'
import { ask, cache, checkSession } from '@/app'
import { onReplaceFailed } from '@/app/routing'
import { settings } from '@/settings'
import { START_PICTURE } from './startPicture'

const CLOCK_TOLERANCE_S = 300

/** The start of the app: checks clock, updates and session, then opens the home or the sign-in page. */
export function useAppStart() {
  /** Path of the start picture on the CDN. Undefined until it is known whether the account has its own one. */
  const picture = ref<string>()
  const version = ref('')
  const wgtVersion = ref('')
  const update = useUpdate('launch')
  /** Why the start failed: a request or the next page failed, or the device's clock is wrong. Staff can retry. */
  const failure = ref<FailureReason>()
  let isUpdateSettled = false

  async function launch() {
    void lockOrientation('landscape-primary')
    const clock = await readClock()
    if (clock === 'unknown') return void (failure.value = 'lost')
    if (clock === 'wrong') {
      hideLoading()
      await showModal({
        title: '错误提示',
        content: '当前设备日期时间不准确，请调整设备正确日期时间(北京时间)后重启应用',
        showCancel: false,
      })
      failure.value = 'refused'
    }
    if (clock !== 'right') return
    const system = await getSystemInfo()
    version.value = system.appVersion
    wgtVersion.value = system.appWgtVersion
    const ownPicture = await loadStartImage()
    hideLoading()
    picture.value = ownPicture || (settings.is_phone ? undefined : START_PICTURE)
    // After a retry, don't offer the update again.
    if (!isUpdateSettled) await update.check()
    isUpdateSettled = true
    if ((await checkSession(true)) === undefined) failure.value = 'lost'
  }

  async function again() {
    if (!failure.value) return
    failure.value = undefined
    const close = showLoading({ title: '加载中' })
    await launch().finally(close)
  }

  onReplaceFailed(() => (failure.value = 'lost'))
  onMounted(() => {
    if (!settings.is_phone) new Image().src = cdnAddress(START_PICTURE)
    void launch()
  })
  onUnmounted(onNetworkStatusChange((connected) => void (connected && again())))

  return { picture, version, wgtVersion, update, failure, again }
}

/** Compares the device's clock with the server's. "leaving" means that the session has ended and the sign-in page opens. */
async function readClock(): Promise<'right' | 'wrong' | 'unknown' | 'leaving'> {
  const deviceTime = Math.floor(Date.now() / 1000)
  const closeLoading = showLoading({ mask: true })
  const clock = await ask('getTimestamp').finally(closeLoading)
  const title = clock.ok ? clock.msg : errorMessage(clock)
  if (title) showToast({ title, mask: true })
  if (!clock.ok && clock.reason !== 'refused') return isSignedOut(clock) ? 'leaving' : 'unknown'
  // If the response contains no time, the clock is accepted.
  const serverTime = clock.ok && clock.data?.timestamp
  return serverTime && Math.abs(deviceTime - serverTime) >= CLOCK_TOLERANCE_S ? 'wrong' : 'right'
}

/** Returns the path of the signed-in account's own start picture, if it has one. */
async function loadStartImage() {
  const sessionKey = cache.get<string>('sessionKey')
  if (!sessionKey) return ''
  // With an incomplete profile, `getAppTpl` would open the profile form, which the home would then replace.
  if (!(await ask('checkSession', { sessionKey })).ok) return ''
  const template = await ask('getAppTpl', { type: settings.is_phone ? 2 : 1 })
  return template.ok ? template.data?.start_image_path : ''
}
