import { onMounted, ref } from 'vue'
import { useUpdate } from '@/features/update/useUpdate'
import { getSystemInfo, hideLoading, lockOrientation, showModal } from '@/kit'
import { cdnAddress } from '@/net/address'
import { api, cache, common } from '@/plugins'
import { settings } from '@/settings'
import { SHOWROOM_PICTURE } from './showroom'

const CLOCK_TOLERANCE_S = 300

/** From the first picture to the sign-in page or the home, one step after the other. */
export function useLaunch() {
  /** Relative to the CDN base; unknown until it is settled which picture the account has. */
  const picture = ref<string>()
  const version = ref('')
  const wgtVersion = ref('')
  const update = useUpdate('launch')

  async function launch() {
    void lockOrientation('landscape-primary')
    if (!(await isClockRight())) {
      await showModal({
        title: '错误提示',
        content: '当前设备日期时间不准确，请调整设备正确日期时间(北京时间)后重启应用',
        showCancel: false,
      })
      return
    }
    const system = await getSystemInfo()
    version.value = system.appVersion
    wgtVersion.value = system.appWgtVersion
    const own = await loadStartImage()
    hideLoading()
    picture.value = own || (settings.is_phone ? undefined : SHOWROOM_PICTURE)
    await update.check()
    await common.checkSession(true)
  }

  onMounted(() => {
    if (!settings.is_phone) new Image().src = cdnAddress(SHOWROOM_PICTURE)
    launch().catch((failure: unknown) => {
      // Without an answer the launch ends here; the client has said why.
      if (failure instanceof Error) throw failure
    })
  })

  return { picture, version, wgtVersion, update }
}

async function isClockRight() {
  const deviceTime = Math.floor(Date.now() / 1000)
  const { code, data } = (await api.getTimestamp()).data
  return code !== 1 || Math.abs(deviceTime - data.timestamp) < CLOCK_TOLERANCE_S
}

/** The signed-in account's own picture, if it has one. */
async function loadStartImage() {
  const sessionKey = cache.get<string>('sessionKey')
  if (!sessionKey) return ''
  if ((await api.checkSession(sessionKey)).data.code !== 1) return ''
  const { code, data } = (await api.getAppTpl({ type: settings.is_phone ? 2 : 1 })).data
  return code === 1 ? data.start_image_path : ''
}
