import { computed, reactive } from 'vue'
import { useTaps } from '@/editor/taps'
import { taskLine } from '@/editor/taskLine'
import { inTable, settings } from '@/settings'
import type { Desk } from './desk'
import { useDiy } from './diy'
import {
  DiyMenu,
  HueMenu,
  type MainMenu,
  type MenuState,
  MyPlanMenu,
  PlanMenu,
  SynthMenu,
  useFrame,
} from './frame'
import { useInventory } from './inventory'
import { useListPreview } from './listPreview'
import { useLook } from './look'
import { useLookArchive } from './lookArchive'
import { useMyPlans } from './myPlans'
import { NO_PICTURE, usePanorama } from './panorama'
import { carPaths } from './paths'
import { usePlanTree } from './planTree'
import { useInteriorPrices } from './prices'
import { useSavePanel } from './savePanel'
import { type ShareType, useShare } from './share'
import { useTools } from './tools'
import { useZones } from './zones'

/** The interior editor without its looks: everything that staff can do, and what there is to show. */
export function useInteriorEditor(options: Omit<Desk, 'paths'>) {
  const desk: Desk = { ...options, paths: carPaths(options.host) }
  const { host, ui, edition } = desk
  const frame = useFrame()
  const taps = useTaps()
  const look = useLook()
  const panorama = usePanorama(desk, frame)
  /** Whatever changes the picture: one thing at a time, the last choice wins. */
  const line = taskLine(ui)
  const prices = useInteriorPrices(desk)
  const tree = usePlanTree(desk, { frame, taps, look, panorama, prices, line })
  const zones = useZones(desk, { frame, taps, look, panorama, tree, line })
  const diy = useDiy(desk, { frame, taps, look, panorama, prices, tree, zones, line })
  const tools = useTools(desk, { frame, taps, panorama, tree, diy, line })
  const myPlans = useMyPlans(desk, { frame, look, panorama, tree, line })
  const archive = useLookArchive(desk, frame, tree, prices)
  const share = useShare(desk, { frame, look, prices, tree, zones, myPlans, tools, archive })
  const savePanel = useSavePanel(desk, { frame, tree, zones, diy, share, archive })
  const listPreview = useListPreview(desk, { frame, look, zones, archive })
  const inventory = useInventory(desk, { frame, tree, zones, share })

  const isOffered = (when: 'never' | 'is_hue' | 'is_diy' | 'hue') => {
    if (when === 'hue') return !!tree.bestColor[0]?.hue?.length
    return when !== 'never' && Number(tree.current?.plan[when]) === 1
  }
  const isDiy = computed(() => isOffered(edition.menus.diy))
  const [plans, zonesTitle, parts] = edition.menus.titles
  const menus = computed((): { state: MainMenu; title: string; show: boolean }[] => [
    { state: PlanMenu, title: host.launch().vanPlanId ? '最佳配色' : plans, show: true },
    { state: HueMenu, title: zonesTitle, show: isOffered(edition.menus.zones) },
    { state: DiyMenu, title: parts, show: isDiy.value },
    {
      state: MyPlanMenu,
      title: '我的方案',
      show: edition.menus.myPlans === 'is_hue' ? tree.myPlanShow : edition.menus.myPlans === 'always',
    },
  ])
  function setMenuIndex(state: MenuState) {
    // What is on screen still belongs to the plan before, or the menu is just leaving it to a comparison.
    if (tree.isPlanLoading || frame.is_contrast) return
    // A scheme tapped just before is the one to go on with.
    taps.finish()
    const before = frame.menusIndex
    frame.menusIndex = state
    frame.showMenus = true
    return line.run(async (task) => {
      if (state === PlanMenu) return tree.showScheme(task, tree.bestColorIndex)
      if (state === MyPlanMenu) {
        task.busy('加载中')
        return myPlans.getMyPlan(task, 'get')
      }
      await (state === HueMenu ? zones : diy).enter(task)
      if (panorama.shown === (state === HueMenu ? 'zones' : 'parts') || !task.isCurrent()) return
      // There is nothing to dress, and staff have been told why.
      frame.menusIndex = before
      diy.leave()
      look.items = []
    })
  }

  async function back() {
    if (frame.menusIndex === SynthMenu) return tools.leaveSynth()
    if (frame.menusIndex === DiyMenu || (frame.menusIndex === HueMenu && edition.leave.ask === 'zones')) {
      const content = '返回DIY定制效果将消失，是否返回'
      if (await ui.ask({ title: '返回选择方案', content, enter: '返回' })) await backToIndex()
      return
    }
    const content = '退出后当前定制效果将消失，是否退出'
    if (edition.leave.ask !== true || (await ui.ask({ title: '退出', content, enter: '退出' }))) host.leave()
  }

  /** From the parts back to the scheme as it is sold. */
  function backToIndex() {
    taps.cancel()
    return line.run((task) => {
      frame.menusIndex = PlanMenu
      diy.leave()
      return tree.showScheme(task, tree.bestColorIndex, { fromFirstView: true })
    })
  }

  /** Some accounts don't want their customers to read colour names. */
  const isColorTitleShow = computed(() => {
    const account = host.account()
    return !(
      edition.views.hideTitlesByAccount &&
      account &&
      inTable('colorTitlesHidden', account.factory?.id)
    )
  })
  /** Name of what is on screen, for accounts that show it. */
  const colorTitle = computed(() => {
    if (!isColorTitleShow.value) return undefined
    if (frame.menusIndex === PlanMenu) return tree.showPlanColorTitle ? tree.scheme?.title : undefined
    if (frame.menusIndex === HueMenu) return zones.colorTitle
    if (frame.menusIndex === DiyMenu) return diy.colorTitle
    return myPlans.showMyColorTitle ? myPlans.color?.title : undefined
  })

  /** From the car's plans to the first picture. */
  const start = () =>
    line.run(async (task) => {
      task.busy('加载中')
      await tree.getVrPlan(task)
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
    diy,
    tools,
    myPlans,
    archive,
    share,
    savePanel,
    inventory,
    listPreview,
    menus,
    isColorTitleShow,
    colorTitle,

    start,
    setMenuIndex,
    /** A tap on a menu's entry: opens it, or folds its panel away and back. */
    tapMenu(state: MainMenu) {
      // The account or the first plan failed to come: there is nothing to fold away.
      if (state === PlanMenu && !tree.current && !tree.isPlanLoading) (host.startAgain ?? start)()
      else if (state === frame.menusIndex) frame.showMenus = !frame.showMenus
      else void setMenuIndex(state)
    },
    back,
    toExterior: () => (host.toExterior ? host.toExterior() : void back()),
    goShareList(type: ShareType) {
      if (tree.isPlanLoading) return
      taps.cancel()
      if (host.share) return host.share(type)
      if (type === 0 && panorama.shown === 'nothing') return ui.toast(NO_PICTURE)
      const hasInventory = edition.share.kinds.some((kind) => kind === 'inventory')
      return type === 1 && !isDiy.value && hasInventory ? inventory.getPlanList() : share.goShareList(type)
    },
    openList() {
      if (tree.isPlanLoading) return
      // A colour tapped just before belongs to the list.
      taps.finish()
      return listPreview.open()
    },
    /** The page goes: whatever still loads is dropped. */
    end() {
      taps.cancel()
      line.end()
    },
  })
}
export type InteriorEditor = ReturnType<typeof useInteriorEditor>
