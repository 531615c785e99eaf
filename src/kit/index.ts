export type * from './types'
export type { RegisteredPage } from './stack'
export { default as KitRoot } from './KitRoot.vue'
export { canShow } from './webView/address'
export { default as WebView } from './webView/WebView.vue'
export {
  currentRoute,
  isLowestPage,
  navigateBack,
  navigateTo,
  onBackPress,
  onHide,
  onShow,
  quitOnSecondPress,
  reLaunch,
  redirectTo,
  usePageQuery,
} from './pages'
export { startKit } from './start'
export { clearStorage, getStorage, bulkReady, bulkKeys, removeStorage, setBulk, setStorage } from './storage'
export { downloadFile, request, uploadFile } from './request'
export { getSavedFileInfo, removeSavedFile, saveFile } from './files'
export {
  appOverlays,
  hideLoading,
  hideToast,
  type Overlays,
  pageOverlays,
  showLoading,
  showModal,
  showToast,
} from './overlays'
export {
  getSystemInfo,
  getSystemInfoSync,
  lockOrientation,
  onNetworkStatusChange,
  openURL,
  quit,
  restart,
  setFullscreen,
} from './device'
export { hasInstaller, installPackage, openInstaller } from './packages'
export { getPosition } from './position'
export { chooseImage } from './chooseImage'
export { scanCode } from './scanner/scanCode'
