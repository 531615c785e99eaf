/** The app's own picture, relative to the CDN base: shown at launch and beside the sign-in. */
export const START_PICTURE = 'appimg/indexBanner.jpg'
