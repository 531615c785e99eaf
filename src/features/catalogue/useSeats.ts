/*
 * Loads the seats in three dependent steps: the environment, the product, and the seats requested
 * with that product's id. `env` and `car` are kept so that `open` can launch the editor without
 * asking again. A failed request is recorded in `failure` and repeated on the next visit.
 */
import { ref, shallowRef } from 'vue'
import { usePageLoading } from '@/components/usePageLoading'
import { onShow, pageOverlays } from '@/kit'
import { carLaunchValues } from '@/net/launches'
import {
  type ApiFailure,
  failureReason,
  type FailureReason,
  requireData,
  errorMessage,
} from '@/net/apiResult'
import { ask } from '@/app'
import { type CatalogueEnv, loadCatalogueEnv } from './env'
import { useOpenEditor } from './openEditor'
import type { AviationCar, AviationSeat } from './types'

/** Loads the aviation seats. All of them belong to one product. */
export function useSeats() {
  const { showToast } = pageOverlays()
  const showMessage = (title: string) => showToast({ title, durationMs: 2000 })
  const seats = shallowRef<AviationSeat[]>([])
  const centered = ref(1)
  const failure = ref<FailureReason>()
  const showPageLoading = usePageLoading()
  const openEditor = useOpenEditor()
  let env: CatalogueEnv | undefined
  let car: AviationCar | undefined

  // Recording the failure comes first, because `errorMessage` may give no text and the retry must
  // not depend on a toast.
  function showFailure(answer: ApiFailure) {
    failure.value = failureReason(answer)
    const message = errorMessage(answer)
    if (message) showMessage(message)
  }

  async function load() {
    failure.value = undefined
    const close = showPageLoading()
    try {
      env = await loadCatalogueEnv(() => (failure.value = 'lost'))
      const cars = requireData(await ask('getAviationCars'))
      if (!cars.ok) return showFailure(cars)
      car = cars.data.list?.[0]
      // Having no product is an answer, not a failure, so `failure` isn't set and no retry
      // follows.
      if (!car) return showMessage('未授权车型')
      const seatResult = requireData(await ask('getAviationCommodities', { product_id: car.id }))
      if (!seatResult.ok) return showFailure(seatResult)
      const list = seatResult.data.list ?? []
      if (!list.length) return showMessage('未授权产品')
      // Centres the second seat if there is one: three seats give min(1, 2) = 1, a single seat
      // gives min(1, 0) = 0.
      centered.value = Math.min(1, list.length - 1)
      seats.value = list
    } finally {
      close()
    }
  }
  onShow(() => {
    if (failure.value) void load()
  })

  function open(seat: AviationSeat) {
    if (!env || !car) return
    void openEditor('aviationSeat', car, {
      ...carLaunchValues(car),
      seat_id: seat.id,
      brand_car_title: seat.title,
      ...env.launch,
    })
  }

  return { load, failure, seats, centered, open }
}
