import { createApp } from 'vue'
import './base/look.css'
import { KitRoot, startKit } from './kit'
import { pages } from './pages/registry'
import { settings } from './settings'
import { startDevice } from './start'

startDevice()
createApp(KitRoot).mount('#app')
void startKit({ pages, packageKey: settings.packageKey })
