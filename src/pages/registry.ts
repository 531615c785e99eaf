import type { Component } from 'vue'
import type { RegisteredPage } from '@/kit'
import LaunchPage from './index/init.vue'

const scrollingPages = ['pages/v2/share', 'pages/common/interface']

/** Pages load when they open. Only the launch page is part of the main script, because each start shows it. */
const pageLoaders = import.meta.glob<Component>(['./**/*.vue', '!./index/init.vue'], { import: 'default' })

/** The app starts with the first one. */
export const pages: RegisteredPage[] = [
  { path: 'pages/index/init', load: async () => LaunchPage, isQuit: true },
  ...Object.entries(pageLoaders).map(([file, load]) => {
    const path = file.replace('./', 'pages/').replace('.vue', '')
    return { path, load, scrolls: scrollingPages.includes(path) }
  }),
]
