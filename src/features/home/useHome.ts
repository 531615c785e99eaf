import { computed, ref, shallowRef } from 'vue'
import { usePageLoading } from '@/components/usePageLoading'
import { getStorage, getSystemInfoSync, navigateTo, pageOverlays, reLaunch, scanCode } from '@/kit'
import { useListPictures } from '@/app/listPictures'
import { getUserInfo } from '@/app/account'
import { launchAddress } from '@/net/launches'
import { BAD_DATA, failureReason, type FailureReason, errorMessage } from '@/net/apiResult'
import { ask } from '@/app'
import { openHost, readDevice } from '@/app/webPages'
import { type AccountTable, inTable, settings } from '@/settings'
import { openMenuLink } from './menuLink'
import type { AlbumRecord, AppBanner, AppMenuItem, AppTpl } from './types'

export interface HomeOptions {
  /** Accounts that have a home of their own, by settings table; the first match wins. */
  routes: readonly { table: AccountTable; home: string }[]
  /** Listed albums have a tab that can't be chosen. */
  albums?: 'open' | 'listed'
  scan?: boolean
  update?: boolean
  /** The store centre; a home without one shows no way there. */
  store?: string
  /** In place of the shop's own banners and tiles: one picture, and one button for the demonstration's interior. */
  demo?: { banner: string }
}

const TRUNK_MAT = { category: 1, type_id: 13 }
const HOME_PICTURES = 1

/** What an account's home shows: banners, feature tiles and albums, as the server's template has them. */
export function useHome(options: HomeOptions) {
  const { showToast } = pageOverlays()
  const ready = ref(false)
  /** Why there is nothing to show. Staff may ask again, and the next visit does. */
  const failure = ref<FailureReason>()
  const isDemo = ref(false)
  const banners = shallowRef<AppBanner[]>([])
  const tiles = shallowRef<AppMenuItem[]>([])
  /** Undefined until the server has told them. */
  const albums = shallowRef<AlbumRecord[]>()
  const albumsOffered = ref(!!options.albums)
  const albumFailure = ref<FailureReason>()
  const trunkShow = ref(0)
  /** 1: wide banners over a strip of tiles; 2: tall banners with one button for each tile. */
  const mode = ref<1 | 2>(1)
  const submenu = shallowRef<AppMenuItem[]>()
  const covers = useListPictures(HOME_PICTURES)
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
      // An answer without its lists.
      console.warn(error)
      failure.value = 'refused'
      showToast({ title: BAD_DATA, durationMs: 4000 })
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
      covers.cacheAll([options.demo.banner])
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
    covers.cacheAll([...banner.map(bannerPath), ...template.menu.map((tile) => tile.image_path)])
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
    void openHost(launchAddress('showroomDemo', { ...settings.demoCar, safe_left, safe_bottom }))
  }

  /** A plan's code holds the query of the floor-mat page; it never names the page itself. */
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
    bannerCover: (banner: AppBanner) => covers.pictureOf(bannerPath(banner)),
    tileCover: (tile: AppMenuItem) => covers.pictureOf(tile.image_path),
    openTile,
    openAlbum: ({ id, title }: AlbumRecord) => void navigateTo('/pages/v2/booksIframe', { id, title }),
    openStore: () => void (options.store && navigateTo(options.store)),
    scan,
    safeBottom: getStorage<{ bottom?: string }>('safeArea')?.bottom,
  }
}
