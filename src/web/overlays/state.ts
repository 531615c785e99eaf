import { reactive } from 'vue'
import type { PromptSettings } from '@/components/Prompt.vue'

/**
 * Variants of the loading overlay. "plain": over the visible page; "dark": hides the page; "progress": progress of work on
 * layers; "model": a car model is loading.
 */
export type LoadingVariant = 'plain' | 'dark' | 'progress' | 'model'

export interface Loading {
  id: number
  title: string
  /** Text with the percentage. Empty: hidden. */
  percent: string
  /** Cancels the task. Undefined if staff can't cancel it. */
  cancel?: () => void
}

export const emptyPrompt = (): PromptSettings => ({
  title: '',
  content: '',
  input: {},
  enter_text: '确定',
  cancel_text: '取消',
})

export const overlays = reactive({
  /** Open overlays by variant. Only the last one of each variant is visible. */
  loadings: { plain: [], dark: [], progress: [], model: [] } as Record<LoadingVariant, Loading[]>,
  /** Progress of the bars, 0 to 100. A text without a number doesn't change it. */
  percentages: { progress: 0, model: 0 },
  /** Background for loading car models. Set by the first call and kept. */
  modelPicture: undefined as string | false | undefined,
  /** Leaves the page. Offered if a loading overlay stays open for long. */
  leave: undefined as (() => unknown) | undefined,
  modal: undefined as PromptSettings | undefined,
  toast: { text: '', isShown: false },
  /** Message with "重试", for example for missing pictures. */
  retry: undefined as { text: string; isBusy: boolean; again: () => Promise<void> } | undefined,
  /** True while the message is hidden, because something else covers the picture that it is about. */
  isRetryHidden: false,
})

export function hideModal() {
  overlays.modal = undefined
}
