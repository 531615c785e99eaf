import { computed, onUnmounted, ref, shallowRef } from 'vue'
import { usePageLoading } from '@/components/usePageLoading'
import { navigateTo, onShow, pageOverlays } from '@/kit'
import { cdnAddress } from '@/net/address'
import { carValues } from '@/net/launches'
import { BAD_DATA, type FailureReason } from '@/net/apiResult'
import { settings } from '@/settings'
import { type CatalogueEnv, loadCatalogueEnv } from './env'
import { useOpenEditor } from './openEditor'
import { openHost } from '@/app/webPages'
import type { Strip, StripCard, StripTab } from './strips'

/** A strip of picture cards: a tap opens a card out, a second one opens its car. */
export function useCardStrip(strip: Strip) {
  const { showToast } = pageOverlays()
  const showMessage = (title: string) => showToast({ title, durationMs: 2000 })
  const tabs = shallowRef<StripTab[]>([])
  const tab = ref(0)
  const opened = ref(0)
  const failure = ref<FailureReason>()
  const isLoaded = ref(false)
  const showPageLoading = usePageLoading()
  const launch = useOpenEditor()
  let env: CatalogueEnv | undefined
  let isOpen = true
  onUnmounted(() => (isOpen = false))

  async function load() {
    failure.value = undefined
    const close = showPageLoading()
    try {
      env = await loadCatalogueEnv(() => (failure.value = 'lost'))
      const content = await strip.load(env)
      if (!isOpen) return
      if ('tabs' in content) {
        tabs.value = content.tabs
        if (content.tabs.length) setTab(0)
        isLoaded.value = true
      } else failure.value = 'word' in content ? 'refused' : 'lost'
      if ('word' in content && content.word) showMessage(content.word)
    } catch (error) {
      // An answer without its lists.
      console.warn(error)
      failure.value = 'refused'
      showMessage(BAD_DATA)
    } finally {
      close()
    }
  }
  onShow(() => {
    if (failure.value) void load()
  })

  function setTab(index: number) {
    const { route } = tabs.value[index]!
    if (route) return void navigateTo(route)
    tab.value = index
    if (!strip.keepsCard) opened.value = 0
  }

  function tapCard(index: number, card: StripCard) {
    if (index !== opened.value) opened.value = index
    else if (env) openCard(card, env)
  }

  function openCard({ product, isLocked, picture }: StripCard, known: CatalogueEnv) {
    const hasTour = isLocked !== undefined && product.id === settings.showcaseTour
    if (hasTour) return void openHost(cdnAddress('Box/index.html'))
    if (isLocked) return showMessage('该车型未上线')
    const direct = settings.showroomCars.find(({ product_id }) => product_id === product.id)
    if (direct && (strip.showroom === 'all' || (strip.showroom && product.id === settings.showroomVan)))
      return void launch('showroom', product, { ...direct, ...known.launch })
    const car_title = strip.carTitle ? product.title : product.car_title
    void launch(
      strip.opens(known),
      product,
      {
        ...carValues({ ...product, car_title }),
        ...known.launch,
        bar_img: picture && cdnAddress(picture),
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
