import { computed, ref, shallowRef } from 'vue'
import { usePageLoading } from '@/components/usePageLoading'
import { type CatalogueEnv, loadCatalogueEnv } from '@/features/catalogue/env'
import { useOpenEditor } from '@/features/catalogue/openEditor'
import type { LchnBrand } from '@/features/catalogue/types'
import { onShow, pageOverlays } from '@/kit'
import { carLaunchValues } from '@/net/launches'
import { failureReason, type FailureReason, requireData, errorMessage } from '@/net/apiResult'
import { ask } from '@/app'

/** The home page of the lchn edition, which shows one car at a time, sorted by maker. */
export function useLchnHome() {
  const { showToast } = pageOverlays()
  const brands = shallowRef<LchnBrand[]>([])
  const brandIndex = ref(0)
  const productIndex = ref(0)
  const env = shallowRef<CatalogueEnv>()
  const failure = ref<FailureReason>()
  const showPageLoading = usePageLoading()
  const launch = useOpenEditor()

  const brand = computed(() => brands.value[brandIndex.value])
  const products = computed(() => brand.value?.product ?? [])
  const product = computed(() => products.value[productIndex.value])

  async function load() {
    failure.value = undefined
    const close = showPageLoading()
    try {
      env.value = await loadCatalogueEnv(() => (failure.value = 'lost'))
      const answer = requireData(await ask('getLchnCars'))
      if (answer.ok) {
        brands.value = answer.data.list ?? []
        if (!brands.value.length) showToast({ title: '未授权车型', durationMs: 2000 })
        return
      }
      failure.value = failureReason(answer)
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
    void launch('lchn', product.value, {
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
