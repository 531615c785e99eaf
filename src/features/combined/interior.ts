/*
 * Opens the interior within the combined editor and decides which half the canvas shows. `enter`
 * finds the interior's product id, creates the interior editor and loads its tree; `isShown` and
 * `hasPanorama` then make `syncCanvas` switch the engine. `createEngine` has to run before `enter`
 * builds the editor, and sharing does nothing until `setExteriorEditor` was called. The id, the
 * product name and the share object live in closure variables that `host` and the share read
 * through functions, so they see values that are set later.
 */
import { computed, reactive, shallowRef, watch } from 'vue'
import { createTaskRunner } from '@/editor/taskRunner'
import { type CombinedEngine, createCombinedEngine } from '@/engine/model/combinedEngine'
import type { CarEngineOptions } from '@/engine/model/carEngine'
import type { ExteriorEditor } from '@/features/exterior/editor'
import type { InteriorEdition } from '@/features/interior/editions'
import { type InteriorEditor, useInteriorEditor } from '@/features/interior/editor'
import type { InteriorHost } from '@/features/interior/host'
import { errorMessage } from '@/net/apiResult'
import { ask, postArchive } from '@/web/api'
import type { EditorPage } from '@/web/editorPage'
import type { CombinedEdition } from './editions'
import { useCombinedShare } from './share'

const NO_INTERIOR = '该车型暂无内饰'

/**
 * Copies the edition and its `tools`, so the edition passed in keeps its own `service` setting.
 */
const withoutService = (edition: InteriorEdition): InteriorEdition => ({
  ...edition,
  tools: { ...edition.tools, service: false },
})

/** The interior half of the combined editor: opens and closes the interior, and shares both halves together. */
export function useCombinedInterior(edition: CombinedEdition, page: EditorPage) {
  const { text, ui } = page
  const engine = shallowRef<CombinedEngine>()
  const editor = shallowRef<InteriorEditor>()
  const isShown = shallowRef(false)
  const taskRunner = createTaskRunner(ui, { isCancelledByBackKey: true })
  let share: ReturnType<typeof useCombinedShare> | undefined
  let exterior: ExteriorEditor | undefined
  let interiorId = ''
  let productNamed = ''
  let wasEntered = false

  /** True if the panorama shows something. Until then the canvas shows the exterior. */
  const hasPanorama = computed(() => !!editor.value && editor.value.panorama.shown !== 'nothing')

  /** Shows exterior or interior on the canvas, matching the open editor. */
  async function syncCanvas() {
    if (!engine.value) return
    if (!isShown.value) return engine.value.showExterior()
    // The interior is wanted but has no picture yet. The exterior stays visible, and the watch
    // calls this again when `hasPanorama` changes.
    if (!hasPanorama.value) return
    // The animation belongs to the first entry. The flag is set before the await, so a second call
    // during the animation, for example from the watch, isn't animated again.
    const isAnimated = !wasEntered
    wasEntered = true
    await engine.value.showInterior({ isAnimated })
  }
  watch([isShown, hasPanorama], syncCanvas)

  const host: InteriorHost = {
    // A function, because `interiorId` is empty until `enter` has its answer.
    productId: () => interiorId,
    productNamed: () => productNamed,
    slugs: { brand_named: text('brand_named'), car_named: text('car_named'), year_named: text('year_named') },
    account: page.account,
    launch: () => ({
      title: page.titleOf('brand_car_title'),
      is8k: '0',
      isIos: text('isIos') === '1',
      isFactory: text('is_factory') === '1',
      vanPlanId: false,
    }),
    openAppPage: page.openAppPage,
    leave: page.leave,
    onProductLoaded: (product) => (productNamed = product?.named ?? ''),
    toExterior: () => (isShown.value = false),
    ...(edition.lists.hasPlanList && {
      planList: { productId: text('product_id'), view: edition.lists.view, pose: edition.lists.pose },
    }),
    share: (type) => void share?.goShare(type),
  }

  return reactive({
    page,
    editor,
    isShown,
    hasPanorama,
    createEngine(options: CarEngineOptions) {
      engine.value = createCombinedEngine(edition.exterior.engine, options)
      // The combined engine's `dispose` replaces the one spread from `car`, so the caller that
      // disposes the car engine ends the combined engine.
      return { ...engine.value.car, dispose: engine.value.dispose }
    },
    /** Connects the exterior editor, which sharing needs. */
    setExteriorEditor(exteriorEditor: ExteriorEditor) {
      exterior = exteriorEditor
      share = useCombinedShare({
        lists: edition.lists,
        ask,
        ui,
        exterior: exteriorEditor,
        // While the panorama is empty, the share gets no interior and contains the exterior alone.
        interior: () => (hasPanorama.value ? editor.value : undefined),
        side: () => (isShown.value ? 'inside' : 'outside'),
        async show(side) {
          isShown.value = side === 'inside'
          // The watch would switch the canvas later and nobody could await it. The share takes its
          // pictures after this promise, so the switch is awaited here.
          await syncCanvas()
        },
        firstView: edition.interior.views.first ?? 0,
        productId: text('product_id'),
        interiorId: () => interiorId,
        account: page.account,
        openAppPage: page.openAppPage,
      })
    },
    share: (type: 0 | 1) => void share?.goShare(type),
    setPictureShift: (px: number) => void engine.value?.interior.setPictureShift(px),
    /** Opens the interior. The first time it is loaded; later it is as staff left it. */
    enter: () =>
      taskRunner.run(async (task) => {
        // Already loaded, so there is neither a request nor a loading message, and the interior
        // keeps its scheme and view.
        if (hasPanorama.value) return () => (isShown.value = true)
        task.showLoading('加载中')
        // A retry after a failed or cancelled opening asks again as long as the tree has no
        // current entry.
        if (!editor.value?.tree.current) {
          const answer = await ask('findRelation', { product_car_id: text('product_id') }, task)
          if (!task.isCurrent()) return
          if (!answer.ok) return task.stop(errorMessage(answer, NO_INTERIOR))
          if (!answer.data?.product_car_id) return task.stop(NO_INTERIOR)
          interiorId = String(answer.data.product_car_id)
        }
        // A retry reuses the editor of the first attempt, including the edition that was chosen
        // for it then.
        editor.value ??= useInteriorEditor({
          engine: engine.value!.interior,
          host,
          ui,
          edition: exterior?.allowed.films ? edition.interior : withoutService(edition.interior),
          ask,
          sendLook: (...look) => postArchive('receiveShareZip', ...look),
        })
        const { tree, panorama } = editor.value
        let isLoaded = false
        // If staff cancel the loading, return to the exterior and share no interior.
        task.signal.addEventListener('abort', () => {
          // An abort after loading must not clear a finished panorama, and a closed page has
          // nothing left to restore.
          if (isLoaded || ui.pageClosed.aborted) return
          panorama.clear()
          isShown.value = false
        })
        isShown.value = true
        await tree.open(task)
        isLoaded = true
      }),
  })
}
export type CombinedInterior = ReturnType<typeof useCombinedInterior>

/**
 * Declaration merging adds `findRelation` to the shared API types, which gives `ask` its parameter
 * and answer types.
 */
declare module '@/net/apiTypes' {
  interface ApiData {
    /** Returns the product id of the car's interior, or null if there is none. */
    findRelation: { product_car_id?: number | string } | null
  }
  interface ApiParams {
    findRelation: Fields<'product_car_id'>
  }
}
