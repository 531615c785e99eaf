/*
 * Taps at random through the whole interior editor and checks that what is marked, drawn, named
 * and shared still describes one look. A harness is opened for each starting menu, and the tap
 * table tells for its entries what can be tapped and how to read back what is applied. The
 * invariants then rebuild the expected picture names from the editor's state and the shared
 * record, and compare them with the names shown.
 */
import { expect, test, vi } from 'vitest'

// Vitest hoists this call above the imports, so the editor code gets the fake pictures although
// its imports follow.
vi.mock('@/features/editor2d/pictures', () => import('../../../tests/fakeImages'))

import { selectedItem } from '@/editor/cascade'
import type { HueGroupItem } from '@/features/interior/types'
import type { PartGroup } from '@/features/share/content'
import { type RandomResponses, runFuzzTest } from '../../../tests/fuzz'
import { createPackageHarness, scheme } from '../../../tests/packageHarness'
import { oneOf, planTaps, createTapCheck } from '../../../tests/editor2dHarness'
import type { PackageScheme } from './types'

/**
 * Curried: the menu is chosen when the test is declared, and the harness is built when the
 * returned function gets its random responses.
 */
const open = (menu: 'plans' | 'zones' | 'parts') => async (chance: RandomResponses) => {
  const harness = createPackageHarness({ chance })
  const { editor, names, share, answers } = harness
  answers.getShopColors = () => [scheme(1), scheme(2)]
  await harness.start()
  const menus = {
    cars: () => {},
    plans: editor.enterPlans,
    zones: editor.enterZones,
    parts: editor.enterParts,
  }
  await harness.tap<unknown>(menus[menu])
  // Part, option, system and color taps need an open line, so this menu starts inside the first
  // one.
  if (menu === 'parts') await harness.tap(() => editor.parts.setLine(editor.parts.lines![0]!))
  // The look is read in three ways: picture names, the share with a plan list, and the share that
  // lists the parts instead.
  const look = () => [names(), share('<p>'), share()]
  return { ...harness, look, tapCheck: createTapCheck({ ...harness, menus, menu, look }) }
}
type Harness = Awaited<ReturnType<ReturnType<typeof open>>>

/** File names of the listed parts, the lowest layer first. */
function partPictures(lines: (PartGroup | string)[], product: string) {
  // Group titles in the list can be plain strings and are skipped. Color names are encoded as in
  // the image addresses, so "A B" becomes "A%20B".
  const of = (named: string, view = 'qp') =>
    lines.flatMap((line) =>
      typeof line === 'string' || line.named !== named
        ? []
        : (line.child as unknown as HueGroupItem[]).map(
            (item) =>
              `yx-${named}-mvp-${product}-${view}-${item.attr_name3}-${item.attr_name4}-${encodeURIComponent(item.attr_name5!)}.png`,
          ),
    )
  // Same order as in `packagePartLayers`: panels, then mats, then seats. The back row (`hp`) comes
  // before the front row, which is drawn over it.
  return [...of('mb'), ...of('ybt'), ...of('bt'), ...of('jd'), ...of('zd', 'hp'), ...of('zd')]
}

const namesOf = (things: Set<unknown>) => [...things].map((thing) => (thing as { named?: string }).named)

test('after random taps, the marked entry, picture, name and list of a whole interior belong to the same look', () =>
  runFuzzTest<Harness>({
    starts: { plans: open('plans'), zones: open('zones'), parts: open('parts') },
    leave: ({ ui }) => ui.dispose(),
    taps: {
      ...planTaps,
      originalColor: oneOf('cars', ({ car }) => ({
        things: car.shape!.interior,
        tap: car.showOriginalColor,
        applied: () => car.originalColor,
      })),
      zone: oneOf('zones', ({ zones }) => ({
        things: zones.list ?? [],
        tap: zones.setZone,
        applied: () => zones.current,
      })),
      zoneColor: oneOf('zones', ({ zones }) => ({
        things: zones.current?.data ?? [],
        tap: zones.setColor,
        applied: () => zones.current!.data[zones.current!.colorIndex],
      })),
      line: oneOf('parts', ({ parts }) => ({
        things: parts.line ? [] : (parts.lines ?? []),
        tap: (at) => parts.setLine(parts.lines![at]!),
        applied: () => parts.line,
      })),
      allLines: oneOf('parts', ({ parts }) => ({
        things: parts.line ? ['all'] : [],
        tap: parts.leaveLine,
        // Undefined while a line is open; the full list counts as applied once the line has been
        // left.
        applied: () => (parts.line ? undefined : 'all'),
      })),
      part: oneOf('parts', ({ parts }) => ({
        things: parts.line ? parts.parts : [],
        tap: (at) => parts.setPart(parts.parts[at]!),
        applied: () => parts.current,
      })),
      option: oneOf('parts', ({ parts }) => {
        const part = parts.current
        const things = part?.path.option?.items ?? []
        return {
          things,
          tap: parts.setOption,
          // The option is looked up by the id stored in the part's item, so the mark is compared
          // with what the part really wears.
          applied: () => things.find(({ id }) => id === part!.item.attr_id4),
        }
      }),
      system: oneOf('parts', ({ parts }) => {
        const part = parts.current
        return {
          things: part?.path.system?.items ?? [],
          tap: parts.setSystem,
          applied: () => selectedItem(part!.path.system),
        }
      }),
      color: oneOf('parts', ({ parts }) => {
        const part = parts.current
        const things = parts.colors
        return {
          things,
          tap: parts.setColor,
          applied: () => things.find(({ named }) => named === part!.item.attr_name5),
        }
      }),
    },
    look: ({ look }) => look(),
    invariants({ editor, names, tapCheck, share }) {
      tapCheck.check()
      const { car, plans, zones, kind } = editor
      const record = share('<p>')
      if (typeof record === 'string') {
        // A string instead of a record means that there is nothing to share, so no plan may be
        // marked and the kind must be back at "plan".
        expect([plans.markedPlan, kind]).toEqual([-1, 'plan'])
        return
      }
      const { id } = plans.scheme as PackageScheme
      expect(record).toMatchObject({
        type: kind,
        product_id: car.shape!.id,
        plan_id: plans.plan!.id,
        color_title: editor.color,
      })
      const originalColor = car.originalColorIndex
      const pictures = {
        // With scheme 2 and original color 0 this gives in2, top2, carSeats0 and seats2, the
        // lowest first.
        plan: () => `in${id} top${id} carSeats${originalColor} seats${id}`.split(' '),
        hue: () => zones.colors.map((color) => color!.productHueImage![0]!.image_path),
        diy: () => partPictures(share().list_arr, `${car.shape!.named}-${plans.plan!.named}`),
      }
      const shown = names().split(' ')
      // The CDN may lack pictures of the car and its scheme. They are left out then.
      const photo = `car${originalColor}`
      const optional = [photo, ...pictures.plan()]
      // Drops a name only if it is both optional and not shown. A missing zone or part picture
      // stays in the list and fails the comparison.
      const expected = [photo, ...pictures[kind]()].filter(
        (name) => shown.includes(name!) || !optional.includes(name!),
      )
      // Compares whole arrays, so a wrong order, a leftover picture of an earlier look or a
      // duplicate fails too.
      expect(shown).toEqual(expected)
      // Only colors of the zones and tapped colors are applied.
      const own = zones.colors.flatMap((color) => color!.hueGroup ?? [])
      const known = new Set([...own.map((item) => item.attr_name5), ...namesOf(tapCheck.tapped)])
      const applied =
        editor.parts.lines?.flatMap(({ parts }) => parts.map(({ item }) => item.attr_name5)) ?? []
      // Comparing with an empty array makes a failure print the colors that came from nowhere.
      expect(applied.filter((color) => !known.has(color))).toEqual([])
      // Two zones titled Red and Black must give "Red + Black", in the order of the zones.
      if (kind === 'hue') expect(editor.color).toBe(zones.colors.map((color) => color!.title).join(' + '))
    },
  }))
