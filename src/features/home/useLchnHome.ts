import { computed, ref, shallowRef } from 'vue'
import { usePageLoading } from '@/components/usePageLoading'
import { type CatalogueEnv, loadCatalogueEnv } from '@/features/catalogue/env'
import { useOpenEditor } from '@/features/catalogue/openEditor'
import type { LchnBrand } from '@/features/catalogue/types'
import { onShow, pageOverlays } from '@/kit'
import { carLaunchValues } from '@/net/launches'
import { failureReason, requireData, errorMessage } from '@/net/apiResult'
import type { Failure } from '@/editor/ui'
import { ask } from '@/app'

const NO_CARS = '未授权车型'

/** The home page of the lchn edition, which shows one car at a time, sorted by maker. */
export function useLchnHome() {
  const { showToast } = pageOverlays()
  const brands = shallowRef<LchnBrand[]>([])
  const brandIndex = ref(0)
  const productIndex = ref(0)
  const env = shallowRef<CatalogueEnv>()
  const failure = ref<Failure>()
  const showPageLoading = usePageLoading()
  const openEditor = useOpenEditor()

  const brand = computed(() => brands.value[brandIndex.value])
  const products = computed(() => brand.value?.product ?? [])
  const product = computed(() => products.value[productIndex.value])

  async function load() {
    const isRetry = !!failure.value
    failure.value = undefined
    const close = showPageLoading()
    try {
      env.value = await loadCatalogueEnv(() => (failure.value = { reason: 'lost' }))
      const answer = requireData(await ask('getLchnCars'))
      if (answer.ok) {
        brands.value = answer.data.list ?? []
        if (brands.value.length) return
        failure.value = { emptyMessage: NO_CARS }
        // After a retry the page looks the same as before. The toast shows that the server has responded.
        if (isRetry) showToast({ title: NO_CARS, durationMs: 2000 })
        return
      }
      failure.value = { reason: failureReason(answer) }
      const title = errorMessage(answer)
      if (title) showToast({ title, durationMs: 2000 })
    } finally {
      close()
    }
  }
  onShow(() => {
    if (failure.value) void load()
  })

  function chooseBrand(index: number) {
    brandIndex.value = index
    productIndex.value = 0
  }

  function open() {
    if (!env.value || !brand.value || !product.value) return
    const { named: brand_named, title: brand_title } = brand.value
    void openEditor('lchn', product.value, {
      ...carLaunchValues({ ...product.value, brand_named, brand_title }),
      ...env.value.launch,
    })
  }

  return {
    load,
    failure,
    phone: computed(() => env.value?.account.phone ?? ''),
    brands,
    brandIndex,
    chooseBrand,
    products,
    productIndex,
    product,
    open,
  }
}
