import { reactive } from 'vue'
import type { PromptSettings } from '@/components/Prompt.vue'

/**
 * The looks of a full-screen overlay: busy over the visible page, busy over a hidden page, the progress of layer
 * work, and the loading of a car model.
 */
export type LoadingVariant = 'plain' | 'dark' | 'progress' | 'model'

export interface Loading {
  id: number
  title: string
  /** As shown; empty hides it. */
  percent: string
  /** Ends what it stands for, where staff may. */
  end?: () => void
}

export const noModal = (): PromptSettings => ({
  title: '',
  content: '',
  input: {},
  enter_text: '确定',
  cancel_text: '取消',
})

export const overlays = reactive({
  /** Of each look the last one is on screen; those of other tasks wait under it. */
  loadings: { plain: [], dark: [], progress: [], model: [] } as Record<LoadingVariant, Loading[]>,
  /** How far the bars are, 0 to 100. A text without a number leaves them where they are. */
  reached: { progress: 0, model: 0 },
  /** Chosen by the first call of the page and kept. */
  modelPicture: undefined as string | false | undefined,
  /** Leads out of the page; offered over a cover that lasts. */
  leave: undefined as (() => unknown) | undefined,
  modal: undefined as PromptSettings | undefined,
  toast: { text: '', isShown: false },
  /** Something is missing that can be asked for once more. */
  retry: undefined as { text: string; again: () => void } | undefined,
  /** What is missing can't be seen at the moment, since something else lies over it. */
  isRetryHidden: false,
})

export function hideModal() {
  overlays.modal = undefined
}
