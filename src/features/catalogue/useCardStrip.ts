/*
 * Turns a `Strip` into reactive page state and opens the editor for a tapped card. `load` fetches
 * the environment first, since both the strip's loader and the later launch need it, then fills
 * the tabs and selects the first. `setTab` and `tapCard` work on those tabs, and `openCard`
 * decides between the tour, a message, the showroom and the editor. A recorded failure makes the
 * next visit load again.
 */
import { computed, onUnmounted, ref, shallowRef } from 'vue'
import { usePageLoading } from '@/components/usePageLoading'
import { navigateTo, onShow, pageOverlays } from '@/kit'
import { cdnAddress } from '@/net/address'
import { carLaunchValues } from '@/net/launches'
import { DATA_ERROR, type FailureReason } from '@/net/apiResult'
import { settings } from '@/settings'
import { type CatalogueEnv, loadCatalogueEnv } from './env'
import { useOpenEditor } from './openEditor'
import { openWebPage } from '@/app/webPages'
import type { Strip, StripCard, StripTab } from './strips'

/** State of a strip of cards. The first tap on a card expands it, the second opens the editor of its car. */
export function useCardStrip(strip: Strip) {
  const { showToast } = pageOverlays()
  const showMessage = (title: string) => showToast({ title, durationMs: 2000 })
  const tabs = shallowRef<StripTab[]>([])
  const tab = ref(0)
  // Starts at 0, so the first card is already expanded and one tap opens its car.
  const opened = ref(0)
  const failure = ref<FailureReason>()
  const isLoaded = ref(false)
  const showPageLoading = usePageLoading()
  const openEditor = useOpenEditor()
  let env: CatalogueEnv | undefined
  let isOpen = true
  onUnmounted(() => (isOpen = false))

  async function load() {
    failure.value = undefined
    const close = showPageLoading()
    try {
      env = await loadCatalogueEnv(() => (failure.value = 'lost'))
      const content = await strip.load(env)
      // The page may be gone after the awaits; `finally` still closes the loading display.
      if (!isOpen) return
      if ('tabs' in content) {
        // Has to be set before `setTab`, which reads the tab from here without a check. The length
        // test covers the empty list.
        tabs.value = content.tabs
        if (content.tabs.length) setTab(0)
        isLoaded.value = true
      } else failure.value = 'message' in content ? 'refused' : 'lost'
      if ('message' in content && content.message) showMessage(content.message)
    } catch (error) {
      // The response lacks its lists.
      console.warn(error)
      failure.value = 'refused'
      showMessage(DATA_ERROR)
    } finally {
      close()
    }
  }
  onShow(() => {
    if (failure.value) void load()
  })

  function setTab(index: number) {
    const { route } = tabs.value[index]!
    // `tab` stays unchanged, so the previous cards are still selected when staff come back.
    if (route) return void navigateTo(route)
    tab.value = index
    if (!strip.keepsOpenedCard) opened.value = 0
  }

  function tapCard(index: number, card: StripCard) {
    if (index !== opened.value) opened.value = index
    else if (env) openCard(card, env)
  }

  function openCard({ product, isLocked, picture }: StripCard, currentEnv: CatalogueEnv) {
    const hasTour = isLocked !== undefined && product.id === settings.showcaseTour
    // Comes before the lock check, so the tour opens even for a locked car.
    if (hasTour) return void openWebPage(cdnAddress('Box/index.html'))
    if (isLocked) return showMessage('该车型未上线')
    const showroomCar = settings.showroomCars.find(({ product_id }) => product_id === product.id)
    // With 'van', a showroom car qualifies only if it is also `settings.showroomVan`; others
    // continue to the normal editor.
    if (showroomCar && (strip.showroom === 'all' || (strip.showroom && product.id === settings.showroomVan)))
      return void openEditor('showroom', product, { ...showroomCar, ...currentEnv.launch })
    const car_title = strip.carTitle ? product.title : product.car_title
    void openEditor(
      strip.launchKind(currentEnv),
      product,
      {
        ...carLaunchValues({ ...product, car_title }),
        ...currentEnv.launch,
        bar_img: cdnAddress(picture),
      },
      { lookup: strip.lookup },
    )
  }

  const cards = computed(() => tabs.value[tab.value]?.cards ?? [])
  return {
    tabs,
    tab,
    opened,
    failure,
    cards,
    isEmpty: computed(() => isLoaded.value && !cards.value.length),
    load,
    setTab,
    tapCard,
  }
}
