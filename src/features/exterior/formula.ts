/*
 * Keeps the state of the formula panel: locked, asking for the password, or showing text. open()
 * asks for the password while locked and otherwise loads at once; load() sends password and color
 * id, and the answer sets the flags.
 */
import { reactive } from 'vue'
import { createTaskRunner } from '@/editor/taskRunner'
import type { ExteriorContext } from './editorContext'
import type { ColorCard } from './types'

/** Loads the mixing formula of a paint. The server checks the password, which is only kept in memory. */
export function useFormula({ ask, ui }: ExteriorContext, colorCard: () => ColorCard | undefined) {
  const taskRunner = createTaskRunner(ui, { isCancelledByBackKey: true })
  // Outlives close(), so a later open() can load another color's formula without asking again.
  let password = ''
  const formula = reactive({
    isLocked: true,
    isAsking: false,
    /** HTML from the server. The component that shows it sanitizes it. */
    text: undefined as string | undefined,
    open: () => (formula.isLocked ? void (formula.isAsking = true) : load()),
    unlock(typed: string) {
      password = typed
      return load()
    },
    close() {
      // Cancelled first, so that an answer still on its way can't fill in the text again.
      taskRunner.cancel()
      formula.isAsking = false
      formula.text = undefined
    },
  })
  const load = () =>
    taskRunner.run(async (task) => {
      const card = colorCard()
      if (!card) return
      task.showLoading('加载中')
      const answer = await ask('getFormula', { password, color_id: card.id }, task)
      if (!task.isCurrent()) return
      if (answer.ok) {
        if (!answer.data?.formula) task.stop('该颜色暂未上传配方')
        // An accepted request without a formula still unlocks, with '' as text.
        Object.assign(formula, { text: answer.data?.formula ?? '', isAsking: false, isLocked: false })
        return
      }
      task.dataOrStop(answer)
      // The exact message decides; other failures leave both flags as they are.
      if (answer.msg === '操作密码错误') formula.isLocked = formula.isAsking = true
      if (answer.msg === '配色不存在') formula.isLocked = formula.isAsking = false
    })
  return formula
}
export type Formula = ReturnType<typeof useFormula>
