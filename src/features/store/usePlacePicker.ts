import { onScopeDispose, ref } from 'vue'
import { useBackKey } from '@/base/backKey'
import { latest } from '@/base/latest'
import { getPosition, showLoading, showToast } from '@/kit'
import type { LocationFailure } from '@/kit/types'
import { settings } from '@/settings'

export interface Place {
  address_parse: string
  /** "latitude,longitude" */
  location: string
}

const FAILURES = { 2: '请开启设备定位', 22: '获取定位权限失败，请允许获取定位' }

/**
 * A full-screen map for choosing a location. It starts at the device's position. The back key closes it, or ends the
 * search for the position.
 */
export function usePlacePicker(pick: (place: Place) => void) {
  const address = ref<string>()
  const isLocating = ref(false)
  const locating = latest()
  onScopeDispose(locating.cancel)

  async function open() {
    const { isCurrent, signal } = locating.next()
    const closeLoading = showLoading({ title: '定位中' })
    signal.addEventListener('abort', closeLoading)
    isLocating.value = true
    try {
      const { latitude, longitude } = await getPosition()
      if (!isCurrent()) return
      const page = settings.placePicker
      if (!page) return showToast({ title: '地图服务尚未配置', durationMs: 2000 })
      address.value = `${page}${page.includes('?') ? '&' : '?'}coord=${latitude},${longitude}`
    } catch (failure) {
      if (isCurrent()) showToast({ title: FAILURES[(failure as LocationFailure).code], durationMs: 2000 })
    } finally {
      closeLoading()
      if (isCurrent()) isLocating.value = false
    }
  }

  /** Handles messages of the map page. Messages without a location are ignored. */
  function handleMessage(message: unknown) {
    const { poiaddress, latlng } = (message ?? {}) as Record<string, unknown>
    if (typeof poiaddress !== 'string' || typeof latlng !== 'string') return
    pick({ address_parse: poiaddress, location: latlng })
    close()
  }

  /** Closes the map, or cancels opening it while the position is being determined. */
  function close() {
    locating.cancel()
    isLocating.value = false
    address.value = undefined
  }
  useBackKey(() => isLocating.value || !!address.value, close)

  return { address, open, handleMessage, close }
}
export type PlacePicking = ReturnType<typeof usePlacePicker>
