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

/** From the first picture to the sign-in page or the home, one step after the other. */
export function useAppStart() {
  /** Relative to the CDN base; unknown until it is settled which picture the account has. */
  const picture = ref<string>()
  const version = ref('')
  const wgtVersion = ref('')
  const update = useUpdate('launch')
  /** Why the app hasn't started: an answer or the next page was lost, or the tablet's clock is wrong. Staff may try again. */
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
    const own = await loadStartImage()
    hideLoading()
    picture.value = own || (settings.is_phone ? undefined : START_PICTURE)
    // An answer that staff have given counts for later tries too.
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

/** "leaving": the server has ended the session, and the client opens the sign-in page. */
async function readClock(): Promise<'right' | 'wrong' | 'unknown' | 'leaving'> {
  const deviceTime = Math.floor(Date.now() / 1000)
  const closeLoading = showLoading({ mask: true })
  const clock = await ask('getTimestamp').finally(closeLoading)
  const title = clock.ok ? clock.msg : errorMessage(clock)
  if (title) showToast({ title, mask: true })
  if (!clock.ok && clock.reason !== 'refused') return isSignedOut(clock) ? 'leaving' : 'unknown'
  // A server that answers without its time has nothing against this clock.
  const serverTime = clock.ok && clock.data?.timestamp
  return serverTime && Math.abs(deviceTime - serverTime) >= CLOCK_TOLERANCE_S ? 'wrong' : 'right'
}

/** The signed-in account's own picture, if it has one. */
async function loadStartImage() {
  const sessionKey = cache.get<string>('sessionKey')
  if (!sessionKey) return ''
  if (!(await ask('checkSession', { sessionKey })).ok) return ''
  const template = await ask('getAppTpl', { type: settings.is_phone ? 2 : 1 })
  return template.ok ? template.data?.start_image_path : ''
}
