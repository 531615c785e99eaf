import { onUnmounted } from 'vue'
import { onHide, pageOverlays } from '@/kit'
import { isEditorIncluded, LAUNCH, launchAddress, type LaunchKind, type LaunchValues } from '@/net/launches'
import { useCarDownload } from './carDownload'
import { openWebPage } from '@/app/webPages'

type Car = Parameters<ReturnType<typeof useCarDownload>['openCar']>[0]

/**
 * Returns a function that opens a car's editor, or shows a message if the editor isn't part of this app. For editors that
 * show the exterior it first downloads the car's files; leaving the page cancels this.
 */
export function useOpenEditor() {
  const { isSeen, showToast } = pageOverlays()
  const { openCar, cancel } = useCarDownload()
  onHide(cancel)
  onUnmounted(cancel)

  return async (
    kind: LaunchKind,
    car: Car,
    values: Record<string, string | number>,
    { lookup }: { lookup?: boolean } = {},
  ) => {
    // A page that is closing still receives taps while it fades out.
    if (!isSeen()) return
    if (!isEditorIncluded(kind)) return showToast({ title: '即将开放，敬请期待', durationMs: 2000 })
    const open = (paths = {}) =>
      openWebPage(launchAddress(kind, { ...values, ...paths } as LaunchValues<LaunchKind>))
    const keys: readonly string[] = LAUNCH[kind].keys
    if (keys.includes('model_path')) return openCar(car, open, { lookup })
    cancel()
    await open()
  }
}
