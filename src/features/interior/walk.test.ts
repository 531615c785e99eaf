/*
 * Walks through the editor by chance and checks that everything staff can see agrees. Each walk
 * starts in one of four menus and draws on `taps`, which act only where the page would let staff
 * act. `choose` notes in `desk.last` what a tap should bring about, and `truths` later holds the
 * editor's state, the played panorama and the shares handed over against each other. Looks are
 * compared as sorted lines of text, whether they come from a list, from the editor or from picture
 * paths.
 */
import { expect, test } from 'vitest'
import { findHue, findScheme } from '../../../server/shop/plans'
import { itemsOf } from '../../../server/shop/attributes'
import type { UserColor } from '../../../server/endpoints/interior'
import { type Chance, walkByChance } from '../../../tests/chance'
import { testDesk } from '../../../tests/editorDesk'
import type { Sight } from '../../../tests/playedPanorama'
import type { VrShareContent } from '../share/content'
import { editions, type InteriorEdition } from './editions'
import type { Menu } from './frame'
import type { HueGroupItem } from './types'

type Opened = ReturnType<typeof testDesk>
interface Desk extends Opened {
  /** The last tap: what it is for, and what had been said and lost by then. */
  last?: { isThere(): boolean; words: number; lost: number }
}

/**
 * The main edition with two menus added or replaced, so that one walk can reach zones and saved
 * looks. The spreads copy, which leaves `editions.main` as it is for other tests.
 */
const withZones: InteriorEdition = {
  ...editions.main,
  menus: { ...editions.main.menus, zones: 'is_hue', myPlans: 'always' },
}

async function opened(edition: InteriorEdition, chance: Chance, ...menus: Menu[]): Promise<Desk> {
  const desk = testDesk({ chance, edition })
  await desk.editor.start()
  for (const menu of menus) await desk.editor.openMenu(menu)
  return desk
}
/**
 * Fills the saved menu before the walk starts. The first save names the plan, and the loop then
 * saves under two color names, each with card 0. The menu is opened last, after every save has
 * been awaited.
 */
async function withSavedLooks(edition: InteriorEdition, chance: Chance) {
  const desk = await opened(edition, chance, 'zones')
  const { savePanel, openMenu } = desk.editor
  savePanel.open()
  savePanel.names.plan = '张先生'
  await savePanel.save()
  for (const name of ['焦糖', '酒红']) {
    savePanel.isOpen = true
    savePanel.names.color = name
    savePanel.chooseCard(0)
    await savePanel.save()
  }
  await openMenu('saved')
  return desk
}

/** Piece by piece, with material and colour: what a list tells, and what a picture shows. */
const told = (items: readonly Partial<HueGroupItem>[]) =>
  items
    .map((item) =>
      [item.type_named, item.attr_name3, item.attr_name7 || item.attr_name4, item.attr_name5].join(' '),
    )
    .sort()
/**
 * Turns picture paths back into the lines that `told` makes. A path with `share/7/42/` stands for
 * the look stored under 42, so it is looked up and read in turn. One that ends in `12/0/cube_` is
 * scheme 12 at viewpoint 0. Otherwise each layer is read by itself.
 */
function shown({ pictured }: Desk, look: Sight | undefined): string[] {
  const [, share] = /share\/\d+\/(\d+)\//.exec(look?.img_path ?? '') ?? []
  // The cast is sound as long as this function uses nothing of the desk but `pictured`.
  if (share) return shown({ pictured } as Desk, pictured(Number(share))?.look)
  const [, scheme] = /(\d+)\/\d+\/cube_$/.exec(look?.img_path ?? '') ?? []
  if (scheme) return told(itemsOf(findScheme(scheme)!.look))
  return Object.entries(look?.layers ?? {})
    .flatMap(([key, prefix]) => {
      const [, hue] = /hue\/(\d+)\//.exec(prefix) ?? []
      if (hue) return told(itemsOf(findHue(hue)!.look))
      // Takes the last two words between hyphens: `x-leather-red/cube` gives leather and red. With
      // the key `seat_cover` the line becomes `seat cover leather red`, in the word order of
      // `told`. A path of another form has no match and makes the test fail here.
      const [, material, colour] = /([^-]+)-([^-]+)\/cube$/.exec(prefix)!
      return [[...key.split('_'), material, colour].join(' ')]
    })
    .sort()
}
const listed = ({ list_arr }: VrShareContent) => told(list_arr.flatMap(({ child }) => child ?? []))

/** One moment: picture, panorama, list, name and price of a share are those of one look. */
function checkShare(desk: Desk, id: number, content: VrShareContent) {
  // The picture is looked up by the path in the share's own record, not by what is on screen now,
  // because staff may have tapped on since.
  const picture = desk.pictured(String(content.merge_img))!
  expect(picture.compared).toBeUndefined()
  const { img_path } = picture.look!
  // Such a share names its scheme instead of listing items. The scheme's id is the last folder of
  // `image_path`, and its title must be both the color's name and part of the encoded list.
  if (content.type === 'planList') {
    const { title } = findScheme(/(\d+)\/$/.exec(String(content.image_path))![1]!)!
    expect(content.planColor).toBe(title)
    expect(decodeURIComponent(content.planList!)).toContain(title)
  } else expect(listed(content)).toEqual(shown(desk, picture.look))
  // These two types have a panorama of their own, stored under the share's id, and it must show
  // the same look as the poster. For the other types the poster must come from the folder that the
  // share points to.
  if (content.type === 'hueColor' || content.type === 'diyColor')
    expect(desk.pictured(id)?.look).toEqual(picture.look)
  else expect(img_path).toContain(content.image_path)
  // `product/1/3/` gives plan 3. A look made of layers or read from a saved share has no such
  // path, so the id becomes NaN, no plan is found, and name and price go unchecked.
  const [, plan] = /product\/\d+\/(\d+)\//.exec(img_path ?? '') ?? []
  const of = desk.editor.tree.tabs.flatMap(({ child }) =>
    child.flatMap((series) => series.plans.map((p) => ({ ...p, title: `${series.title} ${p.title}` }))),
  )
  const sold = of.find((entry) => entry.id === Number(plan))
  if (sold) expect([content.plan_title, content.price]).toEqual([sold.title, sold.price])
}

/**
 * Only the number counts: if it has grown since a tap, staff have been told something.
 */
const words = ({ toasts, engineToasts, questions }: Desk) =>
  toasts.length + engineToasts.length + questions.length

function truths(desk: Desk) {
  const { editor, seen, shop, last, lost } = desk
  const { frame, tree, panorama, zones, parts, look, myPlans } = editor
  // Once staff have left the page, the editor's state no longer has to match anything.
  if (desk.ui.left.aborted) return
  if (last && !last.isThere()) {
    // What was tapped last stands there, or staff know why not.
    expect(lost.length, 'nothing was lost, and yet it is not there').toBeGreaterThan(last.lost)
    expect(words(desk), 'nobody said that it was lost').toBeGreaterThan(last.words)
  }
  if (panorama.shown !== 'nothing') {
    expect(panorama.isComparing).toBe(seen.compared !== undefined)
    const worn = {
      plans: tree.scheme && told(itemsOf(findScheme(tree.scheme.id)!.look)),
      zones: told(look.worn),
    }
    if (frame.menu === 'plans') {
      expect(seen.look!.img_path).toContain(`/${tree.current!.plan.id}/${tree.scheme!.id}/${tree.viewpoint}/`)
      // The marked plan may be missing from the list on display, as when another tab or series is
      // open. If there is a mark, it must be on the current plan.
      expect([undefined, tree.current!.plan]).toContain(tree.plans[tree.markedPlan])
      expect(worn.plans).toEqual(shown(desk, seen.look))
    } else if (frame.menu === 'saved') {
      if (myPlans.color) expect(seen.look!.img_path).toContain(`/${myPlans.color.share_id}/0/`)
    } else expect(worn.zones).toEqual(shown(desk, seen.look))
    if (frame.menu === 'zones')
      expect(told(zones.chosenColors.flatMap(({ hueGroup }) => hueGroup))).toEqual(worn.zones)
    // A negative index means that no color is marked. Otherwise the names of part, sub-part,
    // material and color, joined by spaces, must equal one whole line of what is worn.
    if (frame.menu === 'parts' && parts.color >= 0) {
      const { subPart, material } = parts.open!.path
      const piece = [
        parts.open!.part,
        subPart!.items[subPart!.index]!,
        material!.items[material!.index]!,
        parts.colors[parts.color]!,
      ]
      expect(worn.zones).toContain(piece.map(({ named }) => named).join(' '))
    }
  }
  // `splice(0)` empties the queue, so each share is checked once.
  for (const { query } of desk.handedOver.splice(0))
    checkShare(desk, Number(query.share_id), JSON.parse(query.content!))
  const colors = shop.collection<UserColor>('userColors').all()
  // A saved color without a share is a save that was not completed, and it must not stay on the
  // server. It may remain only if the request that deletes it was itself lost.
  if (!lost.includes('deleteUserPlanColor')) expect(colors.filter(({ share_id }) => !share_id)).toEqual([])
}

type Pick = (from: number) => number

/** Taps an entry of a list. Once all has settled it stands there, or staff know why not. */
function choose<Thing>(
  desk: Desk,
  pick: Pick,
  list: readonly Thing[],
  tap: (index: number) => unknown,
  isThere?: (thing: Thing) => boolean,
) {
  const index = pick(list.length)
  // The entry is kept before the tap, since the tap may replace the list. An empty list gives
  // undefined, and nothing is tapped.
  const thing = list[index]
  if (thing === undefined) return
  // Without `isThere` the expectation of the previous tap is dropped too, because this tap may
  // rightly undo it. The counts must be taken before `tap` runs, or a message caused by it would
  // not count as new.
  desk.last = isThere && { isThere: () => isThere(thing), words: words(desk), lost: desk.lost.length }
  return tap(index)
}

/** What can be tapped beside the picture, menu by menu. */
const lists: Record<string, Record<string, (desk: Desk, pick: Pick) => unknown>> = {
  plans: {
    thing: (d, pick) => {
      const { tree } = d.editor
      return choose(d, pick, tree.plans, tree.choosePlan, (plan) => tree.current?.plan === plan)
    },
    tab: (d, pick) => choose(d, pick, d.editor.tree.tabs, d.editor.tree.chooseTab),
    series: (d, pick) => choose(d, pick, d.editor.tree.series, d.editor.tree.chooseSeries),
    viewpoint: (d, pick) => {
      const { tree, panorama } = d.editor
      // An empty list stands for buttons that can't be tapped at the moment. The entries are the
      // indexes themselves, so the view can be compared with `tree.viewpoint` directly.
      const views = tree.isPlanLoading || panorama.isComparing ? [] : tree.viewpoints.keys()
      return choose(d, pick, [...views], tree.chooseViewpoint, (view) => tree.viewpoint === view)
    },
    colour: (d, pick) => {
      const { tree } = d.editor
      const schemes = tree.isPlanLoading ? [] : tree.schemes
      return choose(d, pick, schemes, tree.chooseScheme, (scheme) => tree.scheme === scheme)
    },
  },
  zones: {
    thing: (d, pick) => choose(d, pick, d.editor.zones.list, d.editor.zones.choose),
    system: (d, pick) => choose(d, pick, d.editor.zones.systems, d.editor.zones.chooseSystem),
    colour: (d, pick) => {
      const { zones } = d.editor
      return choose(d, pick, zones.colors, zones.chooseColor, (color) => zones.chosenColors.includes(color))
    },
  },
  parts: {
    thing: (d, pick) => {
      const { parts } = d.editor
      return choose(d, pick, parts.list, parts.choosePart, (part) => parts.open?.part === part)
    },
    series: (d, pick) => {
      const { parts } = d.editor
      // A part that was tapped just before has sub-parts of its own.
      const part = parts.open?.part
      // True as soon as another part is open than at the time of the tap, because the tapped
      // sub-part then no longer applies.
      const isOpen = ({ id }: { id: number }) =>
        parts.open?.part !== part || parts.subParts.items[parts.subParts.index]?.id === id
      return choose(d, pick, parts.subParts.items, parts.chooseSubPart, isOpen)
    },
    tab: (d, pick) => choose(d, pick, d.editor.parts.materials.items, d.editor.parts.chooseMaterial),
    system: (d, pick) => choose(d, pick, d.editor.parts.systems, d.editor.parts.chooseSystem),
    viewpoint: ({ editor: { parts } }) => parts.lastColor.isShown && parts.useLastColor(),
    colour: (d, pick) => {
      const { parts } = d.editor
      const isWorn = ({ id }: { id: number }) => parts.colors[parts.color]?.id === id
      return choose(d, pick, parts.colors, parts.chooseColor, isWorn)
    },
  },
  saved: {
    thing: (d, pick) => choose(d, pick, d.editor.myPlans.plans, d.editor.myPlans.choosePlan),
    tab: (d, pick) => choose(d, pick, d.editor.myPlans.groups, d.editor.myPlans.chooseGroup),
    colour: (d, pick) => {
      const { myPlans } = d.editor
      return choose(d, pick, myPlans.colors, myPlans.chooseColor, (color) => myPlans.color === color)
    },
  },
}
/**
 * The menu is read when the tap happens, not when the table is built. A menu without an entry of
 * this name, such as the preview, ignores the tap.
 */
const inList = (name: string) => (desk: Desk, pick: Pick) =>
  isFree(desk) ? lists[desk.editor.frame.menu]?.[name]?.(desk, pick) : undefined

/** Dialogs and panels leave the rest of the page to staff. */
const isFree = ({ editor: { inventory, savePanel, listPreview, prices }, ui }: Desk) =>
  !ui.left.aborted &&
  !inventory.isOpen &&
  !savePanel.isOpen &&
  !listPreview.parts.length &&
  prices.plans.editing === undefined

/**
 * The colors appear twice: index 5 keeps the name 'colour' and index 6 becomes 'another colour'.
 * Under the same name the second entry would replace the first.
 */
const taps: Record<string, (desk: Desk, pick: Pick) => unknown> = {
  ...Object.fromEntries(
    ['thing', 'tab', 'series', 'viewpoint', 'system', 'colour', 'colour'].map((name, i) => [
      i > 5 ? 'another colour' : name,
      inList(name),
    ]),
  ),
  menu(desk, pick) {
    const { menus, frame, tree, panorama, openMenu } = desk.editor
    // The parts menu, the preview and the compare view offer no way to other menus, so the walk
    // must not switch from there.
    const isOffered = frame.menu !== 'parts' && frame.menu !== 'preview' && !panorama.isComparing
    if (!isFree(desk) || !isOffered || tree.isPlanLoading) return
    const others = menus.flatMap(({ menu, show }) => (show && menu !== frame.menu ? menu : []))
    return choose(
      desk,
      pick,
      others,
      (at) => openMenu(others[at]!),
      (menu) => frame.menu === menu,
    )
  },
  compare(desk) {
    const { frame, tree, tools } = desk.editor
    // `desk.last` stays as it is: what was tapped before must still be there after comparing.
    if (isFree(desk) && frame.menu !== 'preview' && !tree.isPlanLoading) return tools.toggleCompare()
  },
  preview(desk) {
    const { frame, tools, panorama } = desk.editor
    if (!isFree(desk) || frame.menu !== 'parts' || panorama.isComparing) return
    desk.last = undefined
    return tools.preview('6k')
  },
  share(desk, pick) {
    const { editor } = desk
    if (desk.ui.left.aborted || editor.tree.isPlanLoading) return
    // This must come before the next check, because an open inventory makes `isFree` false.
    if (editor.inventory.isOpen) return editor.handInventory(pick(2) ? 1 : 2)
    if (isFree(desk)) return editor.share(pick(2) ? 1 : 0)
  },
  save(desk, pick) {
    const { frame, savePanel } = desk.editor
    // The first tap only opens the panel. Later taps carry on from whatever step it is at, so
    // other taps can come between the steps.
    if (isFree(desk) && (frame.menu === 'zones' || frame.menu === 'preview')) return savePanel.open()
    if (desk.ui.left.aborted || !savePanel.isOpen) return
    Object.assign(savePanel.names, { plan: '李先生', color: '夜色' })
    if (savePanel.step === 'choosePlan') return savePanel.choosePlan(pick(savePanel.plans.length))
    if (savePanel.step === 'color') savePanel.chosenCards = [0, -1]
    // Three of the four numbers save, and 0 changes the tab instead.
    return pick(4) ? savePanel.save() : savePanel.chooseTab(pick(2) ? 'newPlan' : 'plans')
  },
}

test.each(Object.entries({ 'with zones': withZones }))(
  'whatever staff tap %s, mark, picture, name, list and price tell the same look, and so does each share',
  (_, edition) =>
    walkByChance<Desk>({
      starts: {
        plans: (chance) => opened(edition, chance),
        zones: (chance) => opened(edition, chance, 'zones'),
        parts: (chance) => opened(edition, chance, 'parts'),
        saved: (chance) => withSavedLooks(edition, chance),
      },
      taps,
      keys: {
        back(desk) {
          if (desk.ui.left.aborted) return
          // Going back may undo the last tap, so it is no longer expected to stand.
          desk.last = undefined
          desk.pressBack()
        },
      },
      leave: ({ leave }) => leave(),
      look: ({ editor: { frame, tree, look, myPlans }, seen }) => [
        frame.menu,
        tree.markedPlan,
        tree.schemeIndex,
        tree.viewpoint,
        look.worn,
        myPlans.colorIndex,
        seen,
      ],
      truths,
    }),
)
