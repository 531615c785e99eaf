import { navigateTo } from '@/kit'

/** Shows a web page full screen over the page that opens it. */
export const openHost = (url: string) => navigateTo('/pages/v2/webView', { url })
