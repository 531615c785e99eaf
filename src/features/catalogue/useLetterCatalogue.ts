import { computed, onUnmounted, ref, shallowRef } from 'vue'
import { latest } from '@/base/latest'
import { createTapDebounce } from '@/base/tapDebounce'
import { usePageLoading } from '@/components/usePageLoading'
import { onHide, onShow, pageOverlays } from '@/kit'
import { cdnAddress } from '@/net/address'
import { carValues, launchAddress } from '@/net/launches'
import {
  BAD_DATA,
  type ApiFailure,
  failureReason,
  type FailureReason,
  type ApiResult,
  requireData,
  errorMessage,
} from '@/net/apiResult'
import { ask } from '@/app'
import { inTable, settings } from '@/settings'
import { useListPictures } from '@/app/listPictures'
import { loadCatalogueEnv, type CatalogueEnv } from './env'
import { useOpenEditor } from './openEditor'
import { firstSelection, letterColumn, type ColumnEntry, type LetterPlace } from './letterColumn'
import type { LetterEdition } from './letterEditions'
import { openHost } from '@/app/webPages'
import type { CatalogueProduct, MpvPlan, MpvProduct } from './types'

const SELECT_MS = 400
const SERIES_MS = 500
const CAR_COVERS = 3

/** Brands under their letters, and what stands before them, on the left; cars or plans on the right. */
export function useLetterCatalogue(edition: LetterEdition) {
  const { showToast } = pageOverlays()
  const showMessage = (title: string, durationMs = 2000) => showToast({ title, durationMs })
  const saySorry = (answer: ApiFailure) => {
    const word = errorMessage(answer)
    if (word) showMessage(word, 3000)
  }
  const launch = useOpenEditor()
  const entries = shallowRef<ColumnEntry[]>([])
  const places = shallowRef<LetterPlace[]>([])
  /** Marked at once by a tap; `shown` follows when its content does. */
  const selected = ref(-1)
  const shown = shallowRef<ColumnEntry>()
  /** Why there is nothing to show. Staff may ask again, and the next visit does. */
  const failure = ref<FailureReason>()
  const isEmpty = ref(false)
  const curatedPage = ref(0)
  const covers = useListPictures(CAR_COVERS)
  const showPageLoading = usePageLoading()
  const taps = createTapDebounce(SELECT_MS)
  let env: CatalogueEnv | undefined

  const vans = shallowRef<MpvProduct[]>([])
  const vanIndex = ref(0)
  const plans = shallowRef<MpvPlan[]>([])
  const vanChoice = latest()
  const vanState = ref<'waiting' | 'settled' | 'refused' | 'lost'>('settled')
  onShow(() => {
    if (failure.value) void load()
  })
  const opening = latest()
  onHide(() => opening.end())
  onUnmounted(() => {
    opening.end()
    taps.cancel()
    vanChoice.end()
  })

  async function load() {
    failure.value = undefined
    const close = showPageLoading()
    try {
      if (!edition.asksAtLaunch) env = await loadCatalogueEnv(() => (failure.value = 'lost'))
      if (edition.hasVansOnly) {
        entries.value = [{ kind: 'vans', title: '商务车方案', letter: '#' }]
        selected.value = 0
        return show(entries.value[0]!)
      }
      const answer = requireData(await ask(edition.source))
      if (!answer.ok) {
        failure.value = failureReason(answer)
        return saySorry(answer)
      }
      const column = letterColumn(edition.before?.(answer.data), answer.data.letters)
      entries.value = column.entries
      places.value = column.places
      isEmpty.value = !column.entries.length
      const first = edition.startsWith?.(answer.data) ?? firstSelection(column.entries)
      if (column.entries[first]) {
        selected.value = first
        show(column.entries[first])
      }
    } catch (error) {
      // An answer without its lists.
      console.warn(error)
      failure.value = 'refused'
      showMessage(BAD_DATA)
    } finally {
      close()
    }
  }

  /** A hot series waits a little longer: staff tap through them to reach the brands below. */
  function select(index: number) {
    const entry = entries.value[index]
    if (!entry) return
    selected.value = index
    vanChoice.end()
    taps.tap(() => show(entry), entry.kind === 'series' ? SELECT_MS + SERIES_MS : SELECT_MS)
  }

  function show(entry: ColumnEntry) {
    shown.value = entry
    if (entry.kind === 'vans') return void loadVans()
    const cars = entry.kind === 'series' ? entry.series.list : entry.brand.cars
    if (entry.kind === 'series' && !cars.length) showMessage('该类型下暂无车型')
    if (entry.kind === 'brand' || !entry.pages) covers.cacheAll(cars.map((product) => product.cover_path))
  }

  const isOffered = ({ id }: CatalogueProduct) =>
    !edition.hasShowcase ||
    !settings.showcaseProducts.includes(id) ||
    inTable('showcase', env?.account.factory?.id)

  const cars = computed<CatalogueProduct[]>(() => {
    const entry = shown.value
    if (entry?.kind === 'brand') return entry.brand.cars.filter(isOffered)
    return entry?.kind === 'series' ? entry.series.list : []
  })

  /** What the newest question about vans brings; nothing when it was overtaken, refused or not answered. */
  async function askForVans<T>(question: (choice: { signal: AbortSignal }) => Promise<ApiResult<T>>) {
    const { isCurrent, signal } = vanChoice.next()
    vanState.value = 'waiting'
    const answer = requireData(await question({ signal }))
    if (!isCurrent()) return
    vanState.value = answer.ok ? 'settled' : failureReason(answer)
    if (answer.ok) return answer.data
    saySorry(answer)
  }

  async function loadVans() {
    const answer = await askForVans((choice) => ask('getMpvProductCars', undefined, choice))
    if (!answer) return
    vans.value = answer.list ?? []
    plans.value = []
    if (!vans.value.length) return showMessage('暂无授权方案', 3000)
    await selectVan(Math.min(vanIndex.value, vans.value.length - 1))
  }

  async function selectVan(index: number) {
    const van = vans.value[index]
    if (!van) return
    vanIndex.value = index
    plans.value = []
    const answer = await askForVans((choice) => ask('getMpvPlans', { id: van.id }, choice))
    if (!answer) return
    plans.value = ('list' in answer && answer.list) || []
    if (!plans.value.length) showMessage('暂无授权方案', 3000)
  }

  /** What the account is by now. Another tap takes the place of this one, and leaving the page ends both. */
  async function loadEnvAtLaunch() {
    const { isCurrent } = opening.next()
    const close = showPageLoading()
    const known = await loadCatalogueEnv()
    close()
    return isCurrent() ? known : undefined
  }

  async function openCar(product: CatalogueProduct) {
    if (edition.hasShowcase && product.id === settings.showcaseTour)
      return void openHost(cdnAddress('Box/index.html'))
    if (product.lock === 1) return edition.namesLocked ? undefined : showMessage('该车型未上线')
    const entry = shown.value
    const known = edition.asksAtLaunch ? await loadEnvAtLaunch() : env
    if (!known || !entry) return
    const brand = entry.kind === 'brand' ? entry.brand : undefined
    void launch(edition.opens, product, {
      ...carValues({
        ...product,
        brand_named: brand?.named ?? product.brand_named,
        brand_title: brand?.title ?? product.brand_title,
        car_title: product.title,
      }),
      ...known.launch,
    })
  }

  function openPlan(plan: MpvPlan) {
    const van = vans.value[vanIndex.value]
    if (!env || !van) return
    void openHost(
      launchAddress('vanPlan', {
        ...carValues({ ...van, brand_title: van.title, car_named: plan.named, car_title: plan.title }),
        mpvPlan_id: plan.id,
        ...env.launch,
      }),
    )
  }

  return {
    load,
    failure,
    isEmpty,
    entries,
    places,
    selected,
    shown,
    select,
    cars,
    coverOf: (product: CatalogueProduct) => covers.pictureOf(product.cover_path),
    curatedPage,
    vans,
    vanIndex,
    vanState,
    loadVans,
    selectVan,
    plans,
    openCar,
    openPlan,
  }
}
