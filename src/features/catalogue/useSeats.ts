import { ref, shallowRef } from 'vue'
import { usePageLoading } from '@/components/usePageLoading'
import { onShow, pageOverlays } from '@/kit'
import { carValues } from '@/net/launches'
import { type Failed, failureReason, type FailureReason, whole, wordOf } from '@/net/reply'
import { ask } from '@/app'
import { type CatalogueEnv, loadCatalogueEnv } from './env'
import { useLaunch } from './launch'
import type { AviationCar, AviationSeat } from './types'

/** Aviation seats, all of them made for one product. */
export function useSeats() {
  const { showToast } = pageOverlays()
  const say = (title: string) => showToast({ title, durationMs: 2000 })
  const seats = shallowRef<AviationSeat[]>([])
  const centred = ref(1)
  const failure = ref<FailureReason>()
  const showPageLoading = usePageLoading()
  const launch = useLaunch()
  let env: CatalogueEnv | undefined
  let car: AviationCar | undefined

  function fail(answer: Failed) {
    failure.value = failureReason(answer)
    const word = wordOf(answer)
    if (word) say(word)
  }

  async function load() {
    failure.value = undefined
    const close = showPageLoading()
    try {
      env = await loadCatalogueEnv(() => (failure.value = 'lost'))
      const cars = whole(await ask('getAviationCars'))
      if (!cars.ok) return fail(cars)
      car = cars.data.list?.[0]
      if (!car) return say('未授权车型')
      const offer = whole(await ask('getAviationCommodities', { product_id: car.id }))
      if (!offer.ok) return fail(offer)
      const list = offer.data.list ?? []
      if (!list.length) return say('未授权产品')
      centred.value = Math.min(1, list.length - 1)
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
    void launch('aviationSeat', car, {
      ...carValues(car),
      seat_id: seat.id,
      brand_car_title: seat.title,
      ...env.launch,
    })
  }

  return { load, failure, seats, centred, open }
}
