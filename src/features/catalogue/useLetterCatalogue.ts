/*
 * Drives a catalogue with a column of letters, brands, series or vans, and the cars or plans of
 * the chosen entry. `load` fills the column and shows a first entry; `select` highlights a tapped
 * entry at once and lets `show` follow after a delay. `show` either sets the source of `cars` and
 * requests covers, or starts the chain `loadVans`, `selectVan`, plans. Two `latest` guards drop
 * outdated answers, one for van requests and one for opening a car.
 */
import { computed, onUnmounted, ref, shallowRef } from 'vue'
import { latest } from '@/base/latest'
import { createTapDebounce } from '@/base/tapDebounce'
import { usePageLoading } from '@/components/usePageLoading'
import { onHide, onShow, pageOverlays } from '@/kit'
import { cdnAddress } from '@/net/address'
import { carLaunchValues, launchAddress } from '@/net/launches'
import {
  DATA_ERROR,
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
import { firstSelection, letterColumn, type ColumnEntry, type LetterPosition } from './letterColumn'
import type { LetterEdition } from './letterEditions'
import { openWebPage } from '@/app/webPages'
import type { CatalogueProduct, MpvPlan, MpvProduct } from './types'

/**
 * A brand is shown after 400 ms, a hot series after 400 + 500 = 900 ms.
 */
const SELECT_DELAY_MS = 400
const EXTRA_SERIES_MS = 500
const CAR_COVERS_CACHE = 3

/** State of a catalogue with brands on the left, and cars or plans on the right. */
export function useLetterCatalogue(edition: LetterEdition) {
  const { showToast } = pageOverlays()
  const showMessage = (title: string, durationMs = 2000) => showToast({ title, durationMs })
  const showError = (answer: ApiFailure) => {
    const message = errorMessage(answer)
    if (message) showMessage(message, 3000)
  }
  const openEditor = useOpenEditor()
  const entries = shallowRef<ColumnEntry[]>([])
  // Stays empty for editions with vans only, since `load` returns before building the column.
  const positions = shallowRef<LetterPosition[]>([])
  /** Index of the highlighted entry. `shown` follows after a delay. */
  const selected = ref(-1)
  const shown = shallowRef<ColumnEntry>()
  /** Why loading failed. Staff can try again, and the next visit does so automatically. */
  const failure = ref<FailureReason>()
  const isEmpty = ref(false)
  const curatedPage = ref(0)
  const listPictures = useListPictures(CAR_COVERS_CACHE)
  const showPageLoading = usePageLoading()
  const selectDebounce = createTapDebounce(SELECT_DELAY_MS)
  // Remains undefined if the edition loads the account on opening; `openCar` then fetches a fresh
  // one for each tap.
  let env: CatalogueEnv | undefined

  const vans = shallowRef<MpvProduct[]>([])
  const vanIndex = ref(0)
  const plans = shallowRef<MpvPlan[]>([])
  // Shared by the requests for vans and for plans, so starting either one aborts the other.
  const vanChoice = latest()
  const vanState = ref<'loading' | 'loaded' | 'refused' | 'lost'>('loaded')
  onShow(() => {
    if (failure.value) void load()
  })
  const opening = latest()
  // An account that arrives after the page was hidden must not open an editor over another page.
  onHide(() => opening.cancel())
  onUnmounted(() => {
    opening.cancel()
    selectDebounce.cancel()
    vanChoice.cancel()
  })

  async function load() {
    failure.value = undefined
    const close = showPageLoading()
    try {
      // The callback records 'lost' in `failure`, and success further down doesn't clear it, so
      // the next visit loads again.
      if (!edition.loadsAccountOnOpen) env = await loadCatalogueEnv(() => (failure.value = 'lost'))
      if (edition.hasVansOnly) {
        entries.value = [{ kind: 'vans', title: '商务车方案', letter: '#' }]
        // Shown directly without the delay of `select`, because no further taps are to be expected
        // during loading.
        selected.value = 0
        return show(entries.value[0]!)
      }
      const answer = requireData(await ask(edition.source))
      if (!answer.ok) {
        failure.value = failureReason(answer)
        return showError(answer)
      }
      const column = letterColumn(edition.leadingEntries?.(answer.data), answer.data.letters)
      entries.value = column.entries
      positions.value = column.positions
      isEmpty.value = !column.entries.length
      // `??` keeps an edition's index of 0; `firstSelection` is used only if the edition gives
      // none.
      const first = edition.initialIndex?.(answer.data) ?? firstSelection(column.entries)
      if (column.entries[first]) {
        selected.value = first
        show(column.entries[first])
      }
    } catch (error) {
      // The response lacks its lists.
      console.warn(error)
      failure.value = 'refused'
      showMessage(DATA_ERROR)
    } finally {
      close()
    }
  }

  /** Hot series are shown after a longer delay, because staff tap through them to reach the brands below. */
  function select(index: number) {
    const entry = entries.value[index]
    if (!entry) return
    selected.value = index
    // Cancelled at the tap, not when the delay ends, so that a late answer about vans can't change
    // the state or show a toast meanwhile.
    vanChoice.cancel()
    selectDebounce.tap(
      () => show(entry),
      entry.kind === 'series' ? SELECT_DELAY_MS + EXTRA_SERIES_MS : SELECT_DELAY_MS,
    )
  }

  function show(entry: ColumnEntry) {
    shown.value = entry
    if (entry.kind === 'vans') return void loadVans()
    const cars = (entry.kind === 'series' ? entry.series.list : entry.brand.cars) ?? []
    if (entry.kind === 'series' && !cars.length) showMessage('该类型下暂无车型')
    // Skips the covers of a series that has `pages`; brands and other series request theirs.
    if (entry.kind === 'brand' || !entry.pages)
      listPictures.loadPictures(cars.map((product) => product.cover_path))
  }

  // Hides a car only if three things hold: the edition has a showcase, the car is one of its
  // products, and the firm isn't in the 'showcase' table.
  const isOffered = ({ id }: CatalogueProduct) =>
    !edition.hasShowcase ||
    !settings.showcaseProducts.includes(id) ||
    inTable('showcase', env?.account.factory?.id)

  // Brand cars pass `isOffered`, while the list of a hot series is shown as the server sent it. A
  // 'vans' entry gives an empty list.
  const cars = computed<CatalogueProduct[]>(() => {
    const entry = shown.value
    if (entry?.kind === 'brand') return entry.brand.cars.filter(isOffered)
    return (entry?.kind === 'series' && entry.series.list) || []
  })

  /** Requests vans or their plans and aborts the request before. Returns undefined if it fails or is aborted. */
  async function loadVanData<T>(request: (choice: { signal: AbortSignal }) => Promise<ApiResult<T>>) {
    const { isCurrent, signal } = vanChoice.next()
    vanState.value = 'loading'
    const answer = requireData(await request({ signal }))
    // An outdated answer returns before touching `vanState`, which by now may belong to a newer
    // request.
    if (!isCurrent()) return
    vanState.value = answer.ok ? 'loaded' : failureReason(answer)
    if (answer.ok) return answer.data
    showError(answer)
  }

  async function loadVans() {
    const answer = await loadVanData((choice) => ask('getMpvProductCars', undefined, choice))
    if (!answer) return
    vans.value = answer.list ?? []
    plans.value = []
    if (!vans.value.length) return showMessage('暂无授权方案', 3000)
    // Keeps the earlier choice across reloads but clamps it: index 3 with two vans becomes min(3,
    // 1) = 1.
    await selectVan(Math.min(vanIndex.value, vans.value.length - 1))
  }

  async function selectVan(index: number) {
    const van = vans.value[index]
    if (!van) return
    vanIndex.value = index
    // Cleared before the request, so the plans of the previous van don't stand under the new one
    // while loading or after a failure.
    plans.value = []
    const answer = await loadVanData((choice) => ask('getMpvPlans', { id: van.id }, choice))
    if (!answer) return
    // The response type also allows a plain array, which has no `list` key and would give no
    // plans. This request sends no `view_type`, so it expects the object.
    plans.value = ('list' in answer && answer.list) || []
    if (!plans.value.length) showMessage('暂无授权方案', 3000)
  }

  /** Loads the current account. Returns undefined if staff tapped another car or left the page meanwhile. */
  async function loadEnvOnOpen() {
    const { isCurrent } = opening.next()
    const close = showPageLoading()
    const currentEnv = await loadCatalogueEnv()
    // Closes its own loading display before the check, so an outdated tap doesn't leave one open.
    close()
    return isCurrent() ? currentEnv : undefined
  }

  async function openCar(product: CatalogueProduct) {
    if (edition.hasShowcase && product.id === settings.showcaseTour)
      return void openWebPage(cdnAddress('Box/index.html'))
    // Editions that mark locked cars in the title ignore the tap silently; others explain it with
    // a toast.
    if (product.lock === 1) return edition.showsLockedInTitle ? undefined : showMessage('该车型未上线')
    // Read before the await, so the brand is the one shown at the tap even if staff select another
    // entry while the account loads.
    const entry = shown.value
    const currentEnv = edition.loadsAccountOnOpen ? await loadEnvOnOpen() : env
    if (!currentEnv || !entry) return
    // For a brand entry, its names replace those of the product; cars of a hot series keep their
    // own.
    const brand = entry.kind === 'brand' ? entry.brand : undefined
    void openEditor(edition.launchKind, product, {
      ...carLaunchValues({
        ...product,
        brand_named: brand?.named ?? product.brand_named,
        brand_title: brand?.title ?? product.brand_title,
        car_title: product.title,
      }),
      ...currentEnv.launch,
    })
  }

  // Uses the environment from `load`, so it does nothing until that exists. The van supplies the
  // brand and year, the plan takes the place of the car's name and title.
  function openPlan(plan: MpvPlan) {
    const van = vans.value[vanIndex.value]
    if (!env || !van) return
    void openWebPage(
      launchAddress('vanPlan', {
        ...carLaunchValues({ ...van, brand_title: van.title, car_named: plan.named, car_title: plan.title }),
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
    positions,
    selected,
    shown,
    select,
    cars,
    coverOf: (product: CatalogueProduct) => listPictures.pictureOf(product.cover_path),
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
