import { onUnmounted } from 'vue'
import { onHide, onShow, showToast } from '@/kit'
import { isBuilt, LAUNCH, launchAddress, type LaunchKind, type LaunchValues } from '@/net/launches'
import { useOpenCar } from './openCar'
import { openHost } from '@/app/webPages'

type Car = Parameters<ReturnType<typeof useOpenCar>>[0]

/**
 * Opens a car's editor. One that isn't part of this app says so at the tap; one that shows the outside gets the car's
 * files first. Whoever leaves the page meanwhile wants no editor over the next one.
 */
export function useLaunch() {
  const openCar = useOpenCar()
  let visit = new AbortController()
  const leave = () => visit.abort()
  onShow(() => (visit = new AbortController()))
  onHide(leave)
  onUnmounted(leave)

  return async (
    kind: LaunchKind,
    car: Car,
    values: Record<string, string | number>,
    { lookup }: { lookup?: boolean } = {},
  ) => {
    if (!isBuilt(kind)) return showToast({ title: '即将开放，敬请期待', durationMs: 2000 })
    const open = (paths = {}) =>
      openHost(launchAddress(kind, { ...values, ...paths } as LaunchValues<LaunchKind>))
    const keys: readonly string[] = LAUNCH[kind].keys
    if (!keys.includes('model_path')) return open()
    await openCar(car, open, { lookup, signal: visit.signal })
  }
}
