import { computed, reactive, shallowRef, watch } from 'vue'
import { createTaskRunner } from '@/editor/taskRunner'
import { type CombinedEngine, createCombinedEngine } from '@/engine/model/combinedEngine'
import type { CarPlace } from '@/engine/model/carEngine'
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

const withoutService = (edition: InteriorEdition): InteriorEdition => ({
  ...edition,
  tools: { ...edition.tools, service: false },
})

/** The inside of the car that the exterior editor shows: the way in, the way out, and one share for both. */
export function useCombinedInterior(edition: CombinedEdition, page: EditorPage) {
  const { text, ui } = page
  const engine = shallowRef<CombinedEngine>()
  const interior = shallowRef<InteriorEditor>()
  const isShown = shallowRef(false)
  const taskRunner = createTaskRunner(ui, { isEndedByBack: true })
  let share: ReturnType<typeof useCombinedShare> | undefined
  let exterior: ExteriorEditor | undefined
  let interiorId = ''
  let productNamed = ''
  let hasFlown = false

  /** There is something to see: until then the canvas keeps the car. */
  const hasPanorama = computed(() => !!interior.value && interior.value.panorama.shown !== 'nothing')

  /** Brings the canvas to what staff see around it. */
  async function follow() {
    if (!engine.value) return
    if (!isShown.value) return engine.value.goOut()
    if (!hasPanorama.value) return
    const flies = !hasFlown
    hasFlown = true
    await engine.value.goIn({ flies })
  }
  watch([isShown, hasPanorama], follow)

  const host: InteriorHost = {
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
    ...(edition.lists.ofPlan && {
      planList: { productId: text('product_id'), view: edition.lists.view, pose: edition.lists.pose },
    }),
    share: (type) => void share?.goShare(type),
  }

  return reactive({
    page,
    interior,
    isShown,
    createEngine(place: CarPlace) {
      engine.value = createCombinedEngine(edition.exterior.engine, place)
      return { ...engine.value.car, dispose: engine.value.dispose }
    },
    /** The exterior editor stands: from now on there is something to share. */
    setExteriorEditor(editor: ExteriorEditor) {
      exterior = editor
      share = useCombinedShare({
        lists: edition.lists,
        ask,
        ui,
        exterior: editor,
        interior: () => (hasPanorama.value ? interior.value : undefined),
        side: () => (isShown.value ? 'inside' : 'outside'),
        async show(side) {
          isShown.value = side === 'inside'
          await follow()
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
    /** The first time the car's interior is looked up; later it is as staff left it. */
    enter: () =>
      taskRunner.run(async (task) => {
        if (hasPanorama.value) return () => (isShown.value = true)
        task.showLoading('加载中')
        if (!interior.value?.tree.current) {
          const answer = await ask('findRelation', { product_car_id: text('product_id') }, task)
          if (!task.isCurrent()) return
          if (!answer.ok) return task.stop(errorMessage(answer, NO_INTERIOR))
          if (!answer.data?.product_car_id) return task.stop(NO_INTERIOR)
          interiorId = String(answer.data.product_car_id)
        }
        interior.value ??= useInteriorEditor({
          engine: engine.value!.interior,
          host,
          ui,
          edition: exterior?.may.films ? edition.interior : withoutService(edition.interior),
          ask,
          sendLook: (...look) => postArchive('receiveShareZip', ...look),
        })
        const { tree, panorama } = interior.value
        let isThere = false
        // Whoever doesn't wait for it stays outside, and shares no inside.
        task.signal.addEventListener('abort', () => {
          if (isThere || ui.pageClosed.aborted) return
          panorama.clear()
          isShown.value = false
        })
        isShown.value = true
        await tree.open(task)
        isThere = true
      }),
  })
}
export type CombinedInterior = ReturnType<typeof useCombinedInterior>

declare module '@/net/apiTypes' {
  interface ApiData {
    /** The same car's interior; nothing where it has none. */
    findRelation: { product_car_id?: number | string } | null
  }
  interface ApiParams {
    findRelation: Fields<'product_car_id'>
  }
}
