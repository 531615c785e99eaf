import { createApp } from 'vue'
import './base/look.css'
import { KitRoot, startKit } from './kit'
import { pages } from './pages/registry'
import { installPlugins } from './plugins'
import { settings } from './settings'
import { startDevice } from './start'

const app = createApp(KitRoot)
installPlugins(app)
startDevice()
app.mount('#app')
void startKit({ pages, packageKey: settings.packageKey })
