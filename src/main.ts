/*
 * Runs two setup calls before mounting KitRoot into #app, then starts the kit without waiting for
 * it to finish.
 */
import { createApp } from 'vue'
import { ignoreDoubleTaps } from './base/doubleTap'
import './base/theme.css'
import { KitRoot, startKit } from './kit'
import { pages } from './pages/registry'
import { settings } from './settings'
import { startDevice } from './start'

startDevice()
ignoreDoubleTaps()
createApp(KitRoot).mount('#app')
void startKit({ pages, packageKey: settings.packageKey })
