import { createApp } from 'vue'
import { takeDoubleTapsAsOne } from './base/doubleTap'
import './base/look.css'
import { KitRoot, startKit } from './kit'
import { pages } from './pages/registry'
import { settings } from './settings'
import { startDevice } from './start'

startDevice()
takeDoubleTapsAsOne()
createApp(KitRoot).mount('#app')
void startKit({ pages, packageKey: settings.packageKey })
