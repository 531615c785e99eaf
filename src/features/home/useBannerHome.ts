import { computed, ref, shallowRef } from 'vue'
import { usePageLoading } from '@/components/usePageLoading'
import { useListPictures } from '@/app/listPictures'
import { useOpenEditor } from '@/features/catalogue/openEditor'
import type { CatalogueProduct } from '@/features/catalogue/types'
import { lockOrientation, onShow, pageOverlays } from '@/kit'
import { cdnAddress } from '@/net/address'
import { carLaunchValues } from '@/net/launches'
import { failureReason, requireData, errorMessage } from '@/net/apiResult'
import type { Failure } from '@/editor/ui'
import { ask } from '@/app'
import { readDevice } from '@/app/webPages'
import { type BannerHome, picturesOf } from './bannerHomes'

const HOME_PICTURES = 1
const NO_CARS = '暂未授权车型'

interface Banner {
  car: CatalogueProduct
  /** Path on the CDN. */
  picture: string
}

export function useBannerHome(home: BannerHome) {
  const { showToast } = pageOverlays()
  const cars = shallowRef<CatalogueProduct[]>([])
  const failure = ref<Failure>()
  const pictures = useListPictures(HOME_PICTURES)
  const showPageLoading = usePageLoading()
  const openEditor = useOpenEditor()

  const banners = computed<Banner[]>(() => {
    const [first] = cars.value
    if (home.pictures === 'cars') return cars.value.map((car) => ({ car, picture: picturesOf(car)[0]! }))
    return first ? picturesOf(first).map((picture) => ({ car: first, picture })) : []
  })

  async function load() {
    const isRetry = !!failure.value
    failure.value = undefined
    void lockOrientation('landscape-primary')
    const close = showPageLoading()
    const answer = requireData(await ask('getCars').finally(close))
    if (!answer.ok) {
      failure.value = { reason: failureReason(answer) }
      const title = errorMessage(answer, '获取车型失败')
      return title ? showToast({ title, durationMs: 2000 }) : undefined
    }
    cars.value = answer.data.list ?? []
    if (!cars.value.length) {
      failure.value = { emptyMessage: NO_CARS }
      // After a retry the page looks the same as before. The toast shows that the server has responded.
      return isRetry ? showToast({ title: NO_CARS, durationMs: 2000 }) : undefined
    }
    if (home.pictures === 'cars') pictures.loadPictures(banners.value.map(({ picture }) => picture))
  }
  onShow(() => {
    if (failure.value) void load()
  })

  function open({ car, picture }: Banner) {
    void openEditor(
      home.opens,
      car,
      {
        ...carLaunchValues(car),
        brand_car_title: home.nameOf(car),
        bar_img: cdnAddress(picture),
        ...readDevice(),
      },
      { lookup: true },
    )
  }

  return {
    load,
    failure,
    banners,
    /** Pictures of several cars are loaded through the file cache, those of a single car directly from the CDN. */
    pictureOf: ({ picture }: Banner) => (home.pictures === 'cars' ? pictures.pictureOf(picture) : picture),
    open,
  }
}
