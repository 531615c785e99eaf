import { computed, ref, shallowRef } from 'vue'
import { usePageLoading } from '@/components/usePageLoading'
import { getStorage, getSystemInfoSync, navigateTo, pageOverlays, reLaunch, scanCode } from '@/kit'
import { useListPictures } from '@/app/listPictures'
import { getUserInfo } from '@/app/account'
import { launchAddress } from '@/net/launches'
import { DATA_ERROR, failureReason, type FailureReason, errorMessage } from '@/net/apiResult'
import { ask } from '@/app'
import { openWebPage, readDevice } from '@/app/webPages'
import { type FirmTable, inTable, settings } from '@/settings'
import { openMenuLink } from './menuLink'
import type { AlbumRecord, AppBanner, AppMenuItem, AppTpl } from './types'

export interface HomeOptions {
  /** Home pages of firm editions. The first one whose settings table contains the account's firm is used. */
  routes: readonly { table: FirmTable; home: string }[]
  /** With "listed" the tab of the albums is shown but can't be selected. */
  albums?: 'open' | 'listed'
  scan?: boolean
  update?: boolean
  /** Route of the store center. Without it, the button is hidden. */
  store?: string
  /** For the demonstration home: one picture and one button that opens the demonstration car, in place of the shop's menu. */
  demo?: { banner: string }
}

const TRUNK_MAT = { category: 1, type_id: 13 }
const HOME_PICTURES = 1

/** The home page of an account, with banners, menu tiles and albums from the server. */
export function useHome(options: HomeOptions) {
  const { showToast } = pageOverlays()
  const ready = ref(false)
  /** Why loading failed. It is repeated by a tap on "重试" and when the page is shown again. */
  const failure = ref<FailureReason>()
  const isDemo = ref(false)
  const banners = shallowRef<AppBanner[]>([])
  const tiles = shallowRef<AppMenuItem[]>([])
  /** Undefined until loaded. */
  const albums = shallowRef<AlbumRecord[]>()
  const albumsOffered = ref(!!options.albums)
  const albumFailure = ref<FailureReason>()
  const trunkShow = ref(0)
  /** 1: wide banners above a row of tiles; 2: tall banners with one button per tile. */
  const mode = ref<1 | 2>(1)
  const submenu = shallowRef<AppMenuItem[]>()
  const pictures = useListPictures(HOME_PICTURES)
  const showPageLoading = usePageLoading()

  const system = getSystemInfoSync()
  const isTall = system.windowHeight / 9 > system.windowWidth / 16
  const bannerPath = (banner: AppBanner) => (isTall && banner.image2_url) || banner.image_url

  async function load() {
    failure.value = undefined
    const close = showPageLoading()
    const account = await getUserInfo(() => (failure.value = 'lost'))
    try {
      const edition = options.routes.find(({ table }) => inTable(table, account.factory?.id))
      if (edition) return void reLaunch(edition.home)
      isDemo.value = !options.demo && account.phone === settings.demoPhone
      ready.value = true
      await loadTemplate()
    } catch (error) {
      // The response contains no lists.
      console.warn(error)
      failure.value = 'refused'
      showToast({ title: DATA_ERROR, durationMs: 4000 })
    } finally {
      close()
    }
  }

  async function loadTemplate() {
    const answer = await ask('getAppTpl2', { type: 1 })
    if (!answer.ok) {
      failure.value = failureReason(answer)
      const isNamed = !options.demo || answer.reason !== 'refused'
      const title = isNamed ? errorMessage(answer, '暂无授权') : '暂无授权'
      return title ? showToast({ title, durationMs: 4000 }) : undefined
    }
    if (options.demo) {
      mode.value = 2
      banners.value = [{ image_url: options.demo.banner }]
      tiles.value = [{ title: '', image_path: '', link: '' }]
      pictures.loadPictures([options.demo.banner])
    } else showTemplate(answer.data)
    if (options.albums) void loadAlbums()
  }

  function showTemplate({ column, template, banner }: AppTpl) {
    const hasTrunkMat = column?.some(
      ({ category, type_id }) => category === TRUNK_MAT.category && type_id === TRUNK_MAT.type_id,
    )
    trunkShow.value = hasTrunkMat ? 1 : 0
    mode.value = isDemo.value || template.menu.length < 2 ? 2 : 1
    banners.value = banner
    tiles.value = template.menu
    pictures.loadPictures([...banner.map(bannerPath), ...template.menu.map((tile) => tile.image_path)])
    if (!banner.length) showToast({ title: '没有banner图', durationMs: 2000 })
    if (!template.menu.length) showToast({ title: '没有授权模块', durationMs: 2000 })
  }

  async function loadAlbums() {
    albumFailure.value = undefined
    const answer = await ask('getAlbumList', { type: 0, page: 1 })
    if (!answer.ok) {
      albumFailure.value = failureReason(answer)
      const title = errorMessage(answer)
      return title ? showToast({ title, durationMs: 4000 }) : undefined
    }
    albums.value = (Array.isArray(answer.data) ? answer.data : answer.data?.data) ?? []
    albumsOffered.value = albums.value.length > 0
  }

  function openTile(tile: AppMenuItem) {
    if (options.demo) {
      openDemoCar()
    } else if (isDemo.value) {
      void navigateTo('/pages/v2/swcBrandShow')
    } else if (tile.child?.length) {
      submenu.value = tile.child
    } else {
      submenu.value = undefined
      openMenuLink(tile.link, trunkShow.value)
    }
  }

  function openDemoCar() {
    if (!settings.demoCar) return showToast({ title: '未授权车型', durationMs: 2000 })
    const { safe_left, safe_bottom } = readDevice()
    void openWebPage(launchAddress('showroomDemo', { ...settings.demoCar, safe_left, safe_bottom }))
  }

  /** Scans the code of a plan. It contains the query for the floor mat page, but no route. */
  async function scan() {
    const text = await scanCode()
    if (text) void navigateTo(`/pages/v2/foot?${text}`)
  }

  return {
    load,
    ready,
    failure,
    mode,
    banners,
    tiles,
    albums,
    albumFailure,
    loadAlbums,
    tabs: computed(() => (albumsOffered.value ? ['定制', '画册'] : ['定制'])),
    submenu,
    bannerPicture: (banner: AppBanner) => pictures.pictureOf(bannerPath(banner)),
    tilePicture: (tile: AppMenuItem) => pictures.pictureOf(tile.image_path),
    openTile,
    openAlbum: ({ id, title }: AlbumRecord) => void navigateTo('/pages/v2/booksIframe', { id, title }),
    openStore: () => void (options.store && navigateTo(options.store)),
    scan,
    safeBottom: getStorage<{ bottom?: string }>('safeArea')?.bottom,
  }
}
