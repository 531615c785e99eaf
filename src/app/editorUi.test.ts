// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { type BackHook, backHooksKey } from '@/base/backKey'
import type { EditorUi } from '@/editor/ui'

vi.mock('@/kit', () => ({ pageOverlays: () => ({ showLoading: () => () => {} }) }))
import { useEditorUi } from './editorUi'

/** An editor on a page, and the device's back key; false when nothing took the press. */
function open() {
  const hooks = new Set<BackHook>()
  let ui!: EditorUi
  createApp({ setup: () => ((ui = useEditorUi()), () => null) })
    .provide(backHooksKey, (hook) => {
      hooks.add(hook)
      return () => void hooks.delete(hook)
    })
    .mount(document.createElement('div'))
  return { ui, pressBackKey: () => [...hooks].reverse().some((hook) => hook()) }
}

test('the back key ends what is loading, the latest first, where that may be ended', () => {
  const { ui, pressBackKey } = open()
  const ended: string[] = []
  const load = (name: string) => {
    const close = ui.showLoading('加载中', 'plain', () => {
      ended.push(name)
      close()
    })
  }
  load('first')
  load('second')
  ui.showLoading('保存中')
  expect([pressBackKey(), pressBackKey(), pressBackKey()]).toEqual([true, true, false])
  expect(ended).toEqual(['second', 'first'])
})
