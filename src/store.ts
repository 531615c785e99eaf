import { getSystemInfoSync } from './kit'
import { settings } from './settings'

const { screenHeight, statusBarHeight } = getSystemInfoSync()

/** What never changes while the app runs. Heights are in px. */
export const store = {
  common: {
    url: settings.url,
    host: settings.host,
    statusBarHeight,
    windowHeight: screenHeight,
    /** The screen less a top bar of 132 to 1600. */
    contentHeight: screenHeight - (screenHeight / 1600) * 132,
  },
} as const
