import { getSystemInfoSync } from './kit'
import { settings } from './settings'

const { screenHeight, statusBarHeight } = getSystemInfoSync()

/** Values that don't change while the app runs. Heights are in px. */
export const store = {
  common: {
    url: settings.url,
    host: settings.host,
    statusBarHeight,
    windowHeight: screenHeight,
    /** Height of the screen without the top bar, which takes 132/1600 of it. */
    contentHeight: screenHeight - (screenHeight / 1600) * 132,
  },
} as const
