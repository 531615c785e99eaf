/** Path on the CDN of the picture on launch page and sign-in page. */
export const START_PICTURE = 'appimg/indexBanner.jpg'
