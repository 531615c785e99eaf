/*
 * Walks at random through the plan, zone and part menus and checks that the picture names, the
 * shared record and the editor's state describe the same look. A start prepares a desk, the taps
 * table tells walkByChance what can be tapped and what is worn, and truths compares the results.
 * The expected pictures are built from the state or the shared list, by the kind of look.
 */
import { expect, test, vi } from 'vitest'

// Vitest hoists this call above the imports, so the modules imported below get the pictures module
// from the tests folder.
vi.mock('@/features/stills/pictures', () => import('../../../tests/stillPictures'))

import { chosenOf } from '@/editor/choices'
import type { HueGroupItem } from '@/features/interior/types'
import type { PartGroup } from '@/features/share/content'
import { type Chance, walkByChance } from '../../../tests/chance'
import { packageDesk, scheme } from '../../../tests/packageDesk'
import { oneOf, planTaps, staff } from '../../../tests/stillDesk'
import type { PackageScheme } from './types'

/**
 * Returns a function, because the walk supplies its own source of chance for the desk.
 */
const open = (menu: 'plans' | 'zones' | 'parts') => async (chance: Chance) => {
  const desk = packageDesk({ chance })
  const { editor, names, share, answers } = desk
  // Two schemes give the walk another one to change to.
  answers.getShopColors = () => [scheme(1), scheme(2)]
  await desk.start()
  const menus = {
    cars: () => {},
    plans: editor.enterPlans,
    zones: editor.enterZones,
    parts: editor.enterParts,
  }
  await desk.tap<unknown>(menus[menu])
  // Parts, options and colours can't be tapped until a line is open, so this start opens the first
  // one.
  if (menu === 'parts') await desk.tap(() => editor.parts.setLine(editor.parts.lines![0]!))
  const look = () => [names(), share('<p>'), share()]
  return { ...desk, look, staff: staff({ ...desk, menus, menu, look }) }
}
type Desk = Awaited<ReturnType<ReturnType<typeof open>>>

/** The layers of parts that a list tells of, the lowest first. */
function partPictures(lines: (PartGroup | string)[], product: string) {
  // Other lines and bare codes yield no names. For product a-b, a zd part in view hp gives a name
  // starting with yx-zd-mvp-a-b-hp.
  const of = (named: string, view = 'qp') =>
    lines.flatMap((line) =>
      typeof line === 'string' || line.named !== named
        ? []
        : (line.child as unknown as HueGroupItem[]).map(
            (item) =>
              `yx-${named}-mvp-${product}-${view}-${item.attr_name3}-${item.attr_name4}-${encodeURIComponent(item.attr_name5!)}.png`,
          ),
    )
  // The zd parts appear twice, their hp pictures beneath their qp ones. A wxd line adds no picture
  // here.
  return [...of('mb'), ...of('ybt'), ...of('bt'), ...of('jd'), ...of('zd', 'hp'), ...of('zd')]
}

/**
 * Things without a name, such as the string 'all', give undefined.
 */
const namesOf = (things: Set<unknown>) => [...things].map((thing) => (thing as { named?: string }).named)

test('whatever staff tap, a whole interior’s mark, picture, name and list tell the same look', () =>
  walkByChance<Desk>({
    starts: { plans: open('plans'), zones: open('zones'), parts: open('parts') },
    leave: ({ ui }) => ui.end(),
    taps: {
      ...planTaps,
      stock: oneOf('cars', ({ car }) => ({
        things: car.shape!.interior,
        tap: car.showStock,
        worn: () => car.stock,
      })),
      zone: oneOf('zones', ({ zones }) => ({
        things: zones.list ?? [],
        tap: zones.setZone,
        worn: () => zones.current,
      })),
      zoneColour: oneOf('zones', ({ zones }) => ({
        things: zones.current?.data ?? [],
        tap: zones.setColour,
        // Read again at each call, because painting replaces the zone object along with its pick.
        worn: () => zones.current!.data[zones.current!.pick],
      })),
      line: oneOf('parts', ({ parts }) => ({
        things: parts.line ? [] : (parts.lines ?? []),
        // The walk taps by position while setLine takes the line itself. Lines are offered only
        // while none is open; allLines covers the opposite case.
        tap: (at) => parts.setLine(parts.lines![at]!),
        worn: () => parts.line,
      })),
      allLines: oneOf('parts', ({ parts }) => ({
        things: parts.line ? ['all'] : [],
        tap: parts.leaveLine,
        worn: () => (parts.line ? undefined : 'all'),
      })),
      part: oneOf('parts', ({ parts }) => ({
        things: parts.line ? parts.parts : [],
        tap: (at) => parts.setPart(parts.parts[at]!),
        worn: () => parts.current,
      })),
      option: oneOf('parts', ({ parts }) => {
        const part = parts.current
        const things = part?.path.option?.items ?? []
        return {
          things,
          tap: parts.setOption,
          worn: () => things.find(({ id }) => id === part!.item.attr_id4),
        }
      }),
      system: oneOf('parts', ({ parts }) => {
        const part = parts.current
        return {
          things: part?.path.system?.items ?? [],
          tap: parts.setSystem,
          worn: () => chosenOf(part!.path.system),
        }
      }),
      colour: oneOf('parts', ({ parts }) => {
        const part = parts.current
        const things = parts.colours
        return {
          things,
          tap: parts.setColour,
          // An item carries its colour by name, so the worn one is found by attr_name5 rather than
          // by an index.
          worn: () => things.find(({ named }) => named === part!.item.attr_name5),
        }
      }),
    },
    look: ({ look }) => look(),
    truths({ editor, names, staff, share }) {
      staff.check()
      const { car, plans, zones, kind } = editor
      const record = share('<p>')
      if (typeof record === 'string') {
        // A string instead of a record is accepted only while no plan is marked and the look is a
        // plain plan. The checks below need a record.
        expect([plans.markedPlan, kind]).toEqual([-1, 'plan'])
        return
      }
      const { id } = plans.scheme as PackageScheme
      expect(record).toMatchObject({
        type: kind,
        product_id: car.shape!.id,
        plan_id: plans.plan!.id,
        color_title: editor.colour,
      })
      const stock = car.stockIndex
      // Functions, so that only the current kind is worked out; the hue entry would throw on a
      // zone without a colour or images.
      const pictures = {
        plan: () => `in${id} top${id} carSeats${stock} seats${id}`.split(' '),
        hue: () => zones.colours.map((colour) => colour!.productHueImage![0]!.image_path),
        diy: () => partPictures(share().list_arr, `${car.shape!.named}-${plans.plan!.named}`),
      }
      // Order counts as well as content. For a plan with scheme 2 and stock 1 the names are car1
      // in2 top2 carSeats1 seats2.
      expect(names().split(' ')).toEqual([`car${stock}`, ...pictures[kind]()])
      // Nobody wears what wasn't tapped.
      const own = zones.colours.flatMap((colour) => colour!.hueGroup)
      // Allowed colours are those of the zones' own items plus the names of everything tapped so
      // far.
      const known = new Set([...own.map((item) => item.attr_name5), ...namesOf(staff.tapped)])
      const worn = editor.parts.lines?.flatMap(({ parts }) => parts.map(({ item }) => item.attr_name5)) ?? []
      // Comparing the leftovers with an empty list makes a failure show the unexpected colours.
      expect(worn.filter((colour) => !known.has(colour))).toEqual([])
      if (kind === 'hue') expect(editor.colour).toBe(zones.colours.map((colour) => colour!.title).join(' + '))
    },
  }))
