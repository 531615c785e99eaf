import { ref } from 'vue'
import { useBackKey } from '@/base/backKey'
import { getPosition, showLoading, showToast } from '@/kit'
import type { NoPosition } from '@/kit/types'
import { settings } from '@/settings'

export interface Place {
  address_parse: string
  /** "latitude,longitude" */
  location: string
}

const FAILURES = { 2: '请开启设备定位', 22: '获取定位权限失败，请允许获取定位' }

/** A map over the whole page, which opens where the device stands. The back key closes it. */
export function usePlacePicker(pick: (place: Place) => void, { isSilent = false } = {}) {
  const address = ref<string>()
  let isAsking = false

  async function open() {
    if (isAsking) return
    isAsking = true
    const closeLoading = showLoading({ title: '定位中' })
    try {
      const { latitude, longitude } = await getPosition()
      const page = settings.placePicker
      if (!page) return showToast({ title: '地图服务尚未配置', durationMs: 2000 })
      address.value = `${page}${page.includes('?') ? '&' : '?'}coord=${latitude},${longitude}`
    } catch (failure) {
      if (!isSilent) showToast({ title: FAILURES[(failure as NoPosition).code], durationMs: 2000 })
    } finally {
      isAsking = false
      closeLoading()
    }
  }

  /** The web view hears its own page only; that page may still say other things. */
  function hear(message: unknown) {
    const { poiaddress, latlng } = (message ?? {}) as Record<string, unknown>
    if (typeof poiaddress !== 'string' || typeof latlng !== 'string') return
    pick({ address_parse: poiaddress, location: latlng })
    close()
  }

  const close = () => (address.value = undefined)
  useBackKey(() => !!address.value, close)

  return { address, open, hear, close }
}
export type PlacePicking = ReturnType<typeof usePlacePicker>
