import { hasInjectionContext, inject, type Component, type InjectionKey, shallowReactive } from 'vue'
import type { BackHook } from '@/base/backKey'
import type { PageAnimation, PageQuery } from './types'

export interface RegisteredPage {
  /** Route without a leading "/", such as "pages/v2/index". */
  path: string
  load: () => Promise<Component>
  /** True for the few pages that scroll. All others fit on one screen. */
  scrolls?: boolean
  /** The back key on this page closes the app. */
  isQuit?: boolean
}

export interface OpenPage {
  id: number
  settings: RegisteredPage
  component: Component
  query: PageQuery
  animation: PageAnimation
  shown: boolean
  showHooks: Set<() => void>
  hideHooks: Set<() => void>
  backHooks: Set<BackHook>
}

/** From bottom to top. Covered pages stay mounted. */
export const stack = shallowReactive<OpenPage[]>([])

export const openPageKey: InjectionKey<OpenPage> = Symbol('open page')

/** Returns the page of the calling component. Outside of a component's `setup` it is the top page. */
export const currentPage = (): OpenPage | undefined =>
  (hasInjectionContext() ? inject(openPageKey, undefined) : undefined) ?? stack.at(-1)
