import { createApp, type App as VueApp } from 'vue'
import App from './App.vue'
import './base/look.css'
import { startPages } from './kit'
import { pages } from './pages/registry'
import { startDevice } from './start'

const plugins = import.meta.glob<{ installPlugins: (app: VueApp) => void }>('./plugins/index.ts', {
  eager: true,
})

const app = createApp(App)
for (const { installPlugins } of Object.values(plugins)) installPlugins(app)
startDevice()
app.mount('#app')
void startPages(pages, pages[0]!.path)
