import { computed, reactive } from 'vue'
import { useTaps } from '@/editor/taps'
import { createTaskRunner } from '@/editor/taskRunner'
import { LEAVE_CONFIRMATION } from '@/editor/ui'
import { inTable, settings } from '@/settings'
import type { InteriorContext } from './editorContext'
import { useDiyLook } from './diyLook'
import { type Menu, usePageState } from './pageState'
import { usePlanLists } from './planLists'
import { usePlanListShare } from './planListShare'
import { useListPreview } from './listPreview'
import { useInteriorLook } from './look'
import { useLookArchive } from './lookArchive'
import { useMyPlans } from './myPlans'
import { NO_PICTURE, usePanorama } from './panorama'
import { useInteriorParts } from './parts'
import { carPaths } from './paths'
import { NO_SCHEMES, usePlanTree } from './planTree'
import { useInteriorPrices } from './prices'
import { useSavePanel } from './savePanel'
import { type ShareType, useShare } from './share'
import { useTools } from './tools'
import { useZones } from './zones'

/** State and actions of the interior editor, without its markup. */
export function useInteriorEditor(options: Omit<InteriorContext, 'paths'>) {
  const editorContext: InteriorContext = { ...options, paths: carPaths(options.host) }
  const { host, ui, edition } = editorContext
  const pageState = usePageState()
  const taps = useTaps()
  const look = useInteriorLook()
  const panorama = usePanorama(editorContext)
  /** Runs everything that changes the picture. A new task aborts the previous one. */
  const taskRunner = createTaskRunner(ui)
  const prices = useInteriorPrices({
    ...editorContext,
    productId: host.productId,
    editionPrices: editorContext.edition.prices,
  })
  const tree = usePlanTree(editorContext, { pageState, taps, look, panorama, prices, taskRunner })
  const zones = useZones(editorContext, { pageState, taps, look, panorama, tree, taskRunner })
  const diyLook = useDiyLook(editorContext, { look, panorama, tree })
  const parts = useInteriorParts(editorContext, {
    pageState,
    taps,
    look,
    prices,
    tree,
    zones,
    diyLook,
    taskRunner,
  })
  const tools = useTools(editorContext, { pageState, taps, panorama, diyLook, taskRunner })
  const myPlans = useMyPlans(editorContext, { pageState, look, panorama, tree, taskRunner })
  const archive = useLookArchive({ ...editorContext, account: host.account })
  const sharing = useShare(editorContext, {
    pageState,
    look,
    panorama,
    prices,
    tree,
    zones,
    myPlans,
    tools,
    archive,
  })
  const savePanel = useSavePanel(editorContext, { pageState, panorama, tree, zones, diyLook, share: sharing })
  const listPreview = useListPreview(editorContext, sharing)
  const planLists = usePlanLists(editorContext.ask, createTaskRunner(ui, { isCancelledByBackKey: true }))
  const sharePlanList = usePlanListShare(editorContext, { pageState, planLists, tree, zones, share: sharing })

  const isOffered = (when: 'never' | 'is_hue' | 'is_diy' | 'hue') => {
    if (when === 'hue') return !!tree.schemes[0]?.hue?.length
    return when !== 'never' && Number(tree.current?.plan[when]) === 1
  }
  const hasParts = computed(() => isOffered(edition.menus.diy))
  const [plansTitle, zonesTitle, partsTitle] = edition.menus.titles
  const menus = computed((): { menu: Menu; title: string; show: boolean }[] => [
    { menu: 'plans', title: host.launch().vanPlanId ? '最佳配色' : plansTitle, show: true },
    { menu: 'zones', title: zonesTitle, show: isOffered(edition.menus.zones) },
    { menu: 'parts', title: partsTitle, show: hasParts.value },
    {
      menu: 'saved',
      title: '我的方案',
      show: edition.menus.myPlans === 'is_hue' ? tree.hasSavedLooks : edition.menus.myPlans === 'always',
    },
  ])

  /** Whether staff changed zone colors that are lost when another look is shown. */
  const hasUnsavedColors = () => pageState.menu === 'zones' && zones.isUnsaved

  /** Asks for confirmation if unsaved zone colors would be lost. The parts menu keeps them. Returns false if declined. */
  async function mayOpen(menu: Menu) {
    if (menu === 'parts' || !hasUnsavedColors()) return true
    const content = '离开后当前定制效果将消失，是否离开'
    return ui.confirm({ title: `离开${zonesTitle}`, content, enter: '离开' })
  }

  async function openMenu(menu: Menu) {
    // Picture and lists still belong to the previous plan.
    if (tree.isPlanLoading) return
    // Apply a scheme that was tapped just before, because the new menu starts from it.
    await taps.flush()
    if (!(await mayOpen(menu))) return
    const previousMenu = pageState.menu
    pageState.menu = menu
    pageState.isPanelOpen = true
    const isLayered = menu === 'zones' || menu === 'parts'
    // The scheme can be shown again if staff cancel. Recolored zones or a saved look would be lost.
    const run = isLayered && previousMenu === 'plans' ? taskRunner.runCancellable : taskRunner.run
    await run(async (task) => {
      task.showLoading('加载中')
      await panorama.endCompare()
      if (menu === 'plans') {
        look.clear()
        return tree.showScheme(task, tree.schemeIndex)
      }
      if (menu === 'saved') return myPlans.open(task)
      await (menu === 'zones' ? zones : parts).enter(task)
    })
    if (!isLayered || panorama.shown === menu || taskRunner.isRunning) return
    // Nothing could be shown, and a message has said why, or staff cancelled: return to the previous menu.
    pageState.menu = previousMenu
    parts.leave()
    look.items = []
    if (!panorama.isLoadingLayers()) return
    await taskRunner.run((task) => {
      task.showLoading('加载中')
      return tree.showScheme(task, tree.schemeIndex, { view: tree.viewpoint })
    })
  }

  async function back() {
    if (pageState.menu === 'preview') return tools.leavePreview()
    if (pageState.menu === 'parts' || (pageState.menu === 'zones' && edition.leave.ask === 'zones')) {
      const content = '返回DIY定制效果将消失，是否返回'
      if (await ui.confirm({ title: '返回选择方案', content, enter: '返回' })) await backToPlans()
      return
    }
    const isAsked = edition.leave.ask === true || hasUnsavedColors()
    if (!isAsked || (await ui.confirm(LEAVE_CONFIRMATION))) host.leave()
  }

  /** Returns to the plans menu and shows the scheme without staff's changes. */
  function backToPlans() {
    taps.cancel()
    return taskRunner.run(async (task) => {
      task.showLoading('加载中')
      await panorama.endCompare()
      pageState.menu = 'plans'
      parts.leave()
      look.clear()
      return tree.showScheme(task, tree.schemeIndex, { fromFirstView: true })
    })
  }

  /** Waits until pending taps and the tasks that they start have finished. */
  async function settled() {
    await taps.flush()
    await taskRunner.settled()
  }

  /** Applies pending taps. Returns false if there is no look to share then. */
  async function isReady() {
    if (tree.isPlanLoading || !(await taps.flush())) return false
    if (pageState.menu !== 'plans' || !tree.current || tree.schemes.length > 0) return true
    ui.toast(NO_SCHEMES)
    return false
  }

  async function openPlanLists() {
    // Each scheme has its own lists, so apply a pending tap first.
    if (tree.isPlanLoading || !(await taps.flush())) return
    await planLists.open({
      plan_id: tree.current?.plan.id,
      color_id: tree.scheme?.id,
      product_car_id: host.planList?.productId ?? host.productId(),
    })
  }

  /** False for firms that hide color names from customers. */
  const areColorsNamed = computed(() => {
    const account = host.account()
    return !(edition.views.hideTitlesByFirm && account && inTable('colorTitlesHidden', account.factory?.id))
  })
  /** Name of the color on screen. Undefined if the firm hides color names. */
  const colorTitle = computed(() => {
    if (!areColorsNamed.value) return undefined
    if (pageState.menu === 'plans') return tree.isSchemeShown ? tree.scheme?.title : undefined
    if (pageState.menu === 'zones') return zones.colorTitle
    if (pageState.menu === 'parts') return parts.colorTitle
    return myPlans.color?.title
  })

  const viewpoints = computed(() =>
    pageState.menu === 'plans' && tree.viewpoints.length > 1 && !panorama.isComparing ? tree.viewpoints : [],
  )

  /** Loads the car's plans and shows the first picture. */
  const start = () =>
    taskRunner.run((task) => {
      task.showLoading('加载中')
      return tree.open(task)
    })

  return reactive({
    edition,
    launch: host.launch(),
    /** Whether the menu has an entry that leads to the car's exterior. */
    hasExterior:
      !!host.toExterior ||
      (edition.menus.toExterior &&
        !settings.showroomCars.some(({ product_id }) => product_id === Number(host.productId()))),
    pageState,
    taps,
    look,
    panorama,
    prices,
    tree,
    zones,
    parts,
    tools,
    myPlans,
    archive,
    sharing,
    savePanel,
    planLists,
    sharePlanList,
    /** Whether the menu has an entry for the plan's lists. Staff can then only make a picture of a list. */
    hasPlanListEntry: !!host.planList,
    listPreview,
    menus,
    areColorsNamed,
    colorTitle,
    /** Titles of the viewpoints that staff can choose now. */
    viewpoints,

    start,
    settled,
    openMenu,
    /** Opens a menu. If it is open already, shows or hides its panel. */
    tapMenu(menu: Menu) {
      // The account or the first plan could not be loaded: try again.
      if (menu === 'plans' && !tree.current && !tree.isPlanLoading) (host.startAgain ?? start)()
      else if (menu !== pageState.menu || (menu === 'saved' && !myPlans.isLoaded)) void openMenu(menu)
      // The compare view hides the panel.
      else if (panorama.isComparing) void panorama.endCompare()
      else pageState.isPanelOpen = !pageState.isPanelOpen
    },
    /** Goes back by one step. A plan that is loading counts as one; no overlay covers the page during its first requests. */
    back: async () => {
      if (!tree.cancelPlan()) await back()
    },
    toExterior: () => (host.toExterior ? host.toExterior() : void back()),
    openPlanLists,
    async share(type: ShareType) {
      if (!(await isReady())) return
      if (host.share) return host.share(type)
      // A list needs a plan, but no picture.
      if ((type === 0 || !tree.current) && panorama.shown === 'nothing') return ui.toast(NO_PICTURE)
      // A saved color has its own list. The shop's lists belong to the plan that was open before.
      const hasPlanLists =
        pageState.menu !== 'saved' && edition.share.kinds.some((kind) => kind === 'planLists')
      return type === 1 && !hasParts.value && hasPlanLists ? openPlanLists() : sharing.share(type)
    },
    async openList() {
      if (await isReady()) await listPreview.open()
    },
  })
}
export type InteriorEditor = ReturnType<typeof useInteriorEditor>
