// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { type BackHook, backHooksKey } from '@/base/backKey'
import type { EditorUi } from '@/editor/ui'

// `showLoading` is enough here: the modal and toast functions are undefined, but this test doesn't
// call them.
vi.mock('@/kit', () => ({ pageOverlays: () => ({ showLoading: () => () => {} }) }))
import { useEditorUi } from './editorUi'

/** Mounts a page with an editor. `pressBackKey` returns false if no hook handled the press. */
function openEditor() {
  const hooks = new Set<BackHook>()
  let ui!: EditorUi
  createApp({ setup: () => ((ui = useEditorUi()), () => null) })
    .provide(backHooksKey, (hook) => {
      hooks.add(hook)
      return () => void hooks.delete(hook)
    })
    .mount(document.createElement('div'))
  // Asks the hook added last first, and stops at the first one that returns true.
  return { ui, pressBackKey: () => [...hooks].reverse().some((hook) => hook()) }
}

test('the back key cancels loading overlays, the latest first, and skips those that cannot be cancelled', () => {
  const { ui, pressBackKey } = openEditor()
  const cancelled: string[] = []
  const load = (name: string) => {
    const close = ui.showLoading('加载中', 'plain', () => {
      cancelled.push(name)
      close()
    })
  }
  load('first')
  load('second')
  ui.showLoading('保存中')
  // Each cancel calls `close`, which takes its overlay off the list, so the second press reaches
  // 'first'. The saving overlay has no cancel function and never joins the list, so the third
  // press isn't handled.
  expect([pressBackKey(), pressBackKey(), pressBackKey()]).toEqual([true, true, false])
  expect(cancelled).toEqual(['second', 'first'])
})
