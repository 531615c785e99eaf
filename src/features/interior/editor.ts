import { computed, reactive } from 'vue'
import { useTaps } from '@/editor/taps'
import { createTaskRunner } from '@/editor/taskRunner'
import { LEAVING } from '@/editor/ui'
import { inTable, settings } from '@/settings'
import type { InteriorContext } from './editorContext'
import { useDiyLook } from './diyLook'
import { type Menu, usePageState } from './pageState'
import { usePlanLists } from './planLists'
import { useInventoryShare } from './planListShare'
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

/** The interior editor without its looks: everything that staff can do, and what there is to show. */
export function useInteriorEditor(options: Omit<InteriorContext, 'paths'>) {
  const editorContext: InteriorContext = { ...options, paths: carPaths(options.host) }
  const { host, ui, edition } = editorContext
  const frame = usePageState()
  const taps = useTaps()
  const look = useInteriorLook()
  const panorama = usePanorama(editorContext)
  /** Whatever changes the picture: one thing at a time, the last choice wins. */
  const taskRunner = createTaskRunner(ui)
  const prices = useInteriorPrices({
    ...editorContext,
    productId: host.productId,
    priced: editorContext.edition.prices,
  })
  const tree = usePlanTree(editorContext, { frame, taps, look, panorama, prices, taskRunner })
  const zones = useZones(editorContext, { frame, taps, look, panorama, tree, taskRunner })
  const dressing = useDiyLook(editorContext, { look, panorama, tree })
  const parts = useInteriorParts(editorContext, {
    frame,
    taps,
    look,
    prices,
    tree,
    zones,
    dressing,
    taskRunner,
  })
  const tools = useTools(editorContext, { frame, taps, panorama, dressing, taskRunner })
  const myPlans = useMyPlans(editorContext, { frame, look, panorama, tree, taskRunner })
  const archive = useLookArchive({ ...editorContext, account: host.account })
  const sharing = useShare(editorContext, {
    frame,
    look,
    panorama,
    prices,
    tree,
    zones,
    myPlans,
    tools,
    archive,
  })
  const savePanel = useSavePanel(editorContext, { frame, panorama, tree, zones, dressing, share: sharing })
  const listPreview = useListPreview(editorContext, sharing)
  const inventory = usePlanLists(editorContext.ask, createTaskRunner(ui, { isEndedByBack: true }))
  const sharePlanList = useInventoryShare(editorContext, { frame, inventory, tree, zones, share: sharing })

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

  /** Staff have made a look that goes as soon as another one is shown. */
  const isAtStake = () => frame.menu === 'zones' && zones.isUnsaved

  /** Parts go on with the zones' colours; in the other menus another look takes their place. */
  async function mayOpen(menu: Menu) {
    if (menu === 'parts' || !isAtStake()) return true
    const content = '离开后当前定制效果将消失，是否离开'
    return ui.confirm({ title: `离开${zonesTitle}`, content, enter: '离开' })
  }

  async function openMenu(menu: Menu) {
    // What is on screen still belongs to the plan before.
    if (tree.isPlanLoading) return
    // A scheme tapped just before is the one to go on with.
    await taps.flush()
    if (!(await mayOpen(menu))) return
    const before = frame.menu
    frame.menu = menu
    frame.isPanelOpen = true
    await taskRunner.run(async (task) => {
      task.showLoading('加载中')
      await panorama.endCompare()
      if (menu === 'plans') {
        look.clear()
        return tree.showScheme(task, tree.schemeIndex)
      }
      if (menu === 'saved') return myPlans.open(task)
      await (menu === 'zones' ? zones : parts).enter(task)
      if (panorama.shown === menu || !task.isCurrent()) return
      // There is nothing to dress, and staff have been told why.
      frame.menu = before
      parts.leave()
      look.items = []
    })
  }

  async function back() {
    if (frame.menu === 'preview') return tools.leavePreview()
    if (frame.menu === 'parts' || (frame.menu === 'zones' && edition.leave.ask === 'zones')) {
      const content = '返回DIY定制效果将消失，是否返回'
      if (await ui.confirm({ title: '返回选择方案', content, enter: '返回' })) await backToPlans()
      return
    }
    const isAsked = edition.leave.ask === true || isAtStake()
    if (!isAsked || (await ui.confirm(LEAVING))) host.leave()
  }

  /** From the parts back to the scheme as it is sold. */
  function backToPlans() {
    taps.cancel()
    return taskRunner.run(async (task) => {
      task.showLoading('加载中')
      await panorama.endCompare()
      frame.menu = 'plans'
      parts.leave()
      look.clear()
      return tree.showScheme(task, tree.schemeIndex, { fromFirstView: true })
    })
  }

  /** Lets all come that was tapped just before. */
  async function settled() {
    await taps.flush()
    await taskRunner.settled()
  }

  /** Whether there is a look to share, with all that was tapped just before. */
  async function isReady() {
    if (tree.isPlanLoading || !(await taps.flush())) return false
    if (frame.menu !== 'plans' || !tree.current || tree.schemes.length > 0) return true
    ui.toast(NO_SCHEMES)
    return false
  }

  async function openInventory() {
    // A scheme tapped just before has an inventory of its own.
    if (tree.isPlanLoading || !(await taps.flush())) return
    await inventory.open({
      plan_id: tree.current?.plan.id,
      color_id: tree.scheme?.id,
      product_car_id: host.productId(),
    })
  }

  /** Some accounts don't want their customers to read colour names. */
  const areColorsNamed = computed(() => {
    const account = host.account()
    return !(
      edition.views.hideTitlesByAccount &&
      account &&
      inTable('colorTitlesHidden', account.factory?.id)
    )
  })
  /** Name of what is on screen, for accounts that show it. */
  const colorTitle = computed(() => {
    if (!areColorsNamed.value) return undefined
    if (frame.menu === 'plans') return tree.isSchemeShown ? tree.scheme?.title : undefined
    if (frame.menu === 'zones') return zones.colorTitle
    if (frame.menu === 'parts') return parts.colorTitle
    return myPlans.color?.title
  })

  const viewpoints = computed(() =>
    frame.menu === 'plans' && tree.viewpoints.length > 1 && !panorama.isComparing ? tree.viewpoints : [],
  )

  /** From the car's plans to a picture. */
  const start = () =>
    taskRunner.run((task) => {
      task.showLoading('加载中')
      return tree.open(task)
    })

  return reactive({
    edition,
    launch: host.launch(),
    /** Whether the car's outside lies behind this page. */
    hasExterior:
      !!host.toExterior ||
      (edition.menus.toExterior &&
        !settings.showroomCars.some(({ product_id }) => product_id === Number(host.productId()))),
    frame,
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
    inventory,
    sharePlanList,
    /** The inventory has an entry of its own in the menu, and only a picture is made of it. */
    hasInventoryEntry: !!host.planList,
    listPreview,
    menus,
    areColorsNamed,
    colorTitle,
    /** What staff can choose among just now. */
    viewpoints,

    start,
    settled,
    openMenu,
    /** A tap on a menu's entry: opens it, or folds its panel away and back. */
    tapMenu(menu: Menu) {
      // The account or the first plan failed to come: there is nothing to fold away.
      if (menu === 'plans' && !tree.current && !tree.isPlanLoading) (host.startAgain ?? start)()
      else if (menu !== frame.menu || (menu === 'saved' && !myPlans.isLoaded)) void openMenu(menu)
      // The panel has made way for the comparison.
      else if (panorama.isComparing) void panorama.endCompare()
      else frame.isPanelOpen = !frame.isPanelOpen
    },
    back,
    toExterior: () => (host.toExterior ? host.toExterior() : void back()),
    openInventory,
    async share(type: ShareType) {
      if (!(await isReady())) return
      if (host.share) return host.share(type)
      // Without a picture there still is a list, but not without a plan.
      if ((type === 0 || !tree.current) && panorama.shown === 'nothing') return ui.toast(NO_PICTURE)
      // A saved colour has a list of its own, whatever plan was open before.
      const hasInventory = frame.menu !== 'saved' && edition.share.kinds.some((kind) => kind === 'inventory')
      return type === 1 && !hasParts.value && hasInventory ? openInventory() : sharing.share(type)
    },
    async openList() {
      if (await isReady()) await listPreview.open()
    },
  })
}
export type InteriorEditor = ReturnType<typeof useInteriorEditor>
