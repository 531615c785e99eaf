import { onUnmounted } from 'vue'
import { onHide, pageOverlays } from '@/kit'
import { isBuilt, LAUNCH, launchAddress, type LaunchKind, type LaunchValues } from '@/net/launches'
import { useCarDownload } from './carDownload'
import { openHost } from '@/app/webPages'

type Car = Parameters<ReturnType<typeof useCarDownload>['openCar']>[0]

/**
 * Opens a car's editor. One that isn't part of this app says so at the tap; one that shows the outside gets the car's
 * files first. Whoever leaves the page meanwhile wants no editor over the next one.
 */
export function useOpenEditor() {
  const { isSeen, showToast } = pageOverlays()
  const { openCar, end } = useCarDownload()
  onHide(end)
  onUnmounted(end)

  return async (
    kind: LaunchKind,
    car: Car,
    values: Record<string, string | number>,
    { lookup }: { lookup?: boolean } = {},
  ) => {
    // A page that was left still takes taps while it fades out.
    if (!isSeen()) return
    if (!isBuilt(kind)) return showToast({ title: '即将开放，敬请期待', durationMs: 2000 })
    const open = (paths = {}) =>
      openHost(launchAddress(kind, { ...values, ...paths } as LaunchValues<LaunchKind>))
    const keys: readonly string[] = LAUNCH[kind].keys
    if (keys.includes('model_path')) return openCar(car, open, { lookup })
    end()
    await open()
  }
}
