/*
 * Taps at random through the seat panorama and the flat seat page while responses may fail, and
 * checks that both stay consistent. `open` wires the two composables to one harness object, whose
 * `isFlat` flag tells which page is open. `onPage` derives the possible taps from the current
 * state, and `invariants` compares the selected entries with the addresses of the pictures. Runs
 * start either in the panorama or, through `openFlat`, on the flat page.
 */
import { expect, test } from 'vitest'
import { carOf } from '../../../server/shop/cars'
import { type RandomResponses, runFuzzTest } from '../../../tests/fuzz'
import { createPanoramaHarness } from '../../../tests/editorHarness'
import { useFlatSeats } from './useFlatSeats'
import { useSeatPanorama } from './useSeatPanorama'

async function open(chance: RandomResponses) {
  const harness = createPanoramaHarness({ chance })
  const { panorama } = harness
  const { record } = carOf(111)!
  const launch = { ...record, product_id: '111', product_named: record.named, seat_id: '1' }
  const seats = useSeatPanorama({
    ...harness,
    launch,
    loadAccount: () => Promise.resolve(true),
    panorama: {
      build: async (layers) => (await panorama.startLayers({ layers })) === 'shown',
      swap: async (...swap) => (await panorama.swapLayers(...swap)) === 'shown',
      show: () => {},
      fillGaps: () => Promise.resolve(),
    },
  })
  const flat = useFlatSeats({
    ...harness,
    launch,
    bases: () => seats.bases,
    // Changes the shared object, so that `onPage` and `invariants` see the page close. `opened` is
    // only initialized further down, so this must not be called while `useFlatSeats` is still
    // running.
    close: () => void (opened.isFlat = false),
    load: (addresses) =>
      Promise.all(
        addresses.map(async (address) => {
          // The random source decides whether a picture loads. Addresses that fail are noted in
          // `harness.lost`.
          const isLoaded = await chance.answer(() => true)
          if (!isLoaded) harness.lost.push(address)
          return isLoaded
        }),
      ),
  })
  const opened = { ...harness, seats, flat, isFlat: false }
  await seats.start()
  return opened
}
type Harness = Awaited<ReturnType<typeof open>>
async function openFlat(chance: RandomResponses) {
  const harness = await open(chance)
  // Needs the look that `seats.start()` leaves behind, which is why `open` waits for the start.
  await harness.flat.open(harness.seats.look!)
  harness.isFlat = true
  return harness
}

type Act = (harness: Harness, pick: (from: number) => number) => unknown
function onPage(harness: Harness): Record<string, Act> {
  const { seats, flat, isFlat, ui } = harness
  // A closed page offers no taps.
  if (ui.pageClosed.aborted) return {}
  const { entry } = harness.tapCheck
  if (!isFlat) {
    const level = (name: 'series' | 'plan' | 'scheme') =>
      entry<unknown>(
        seats.path[name]?.items,
        (at) => seats.set(name, at),
        (_, at) => seats.markOf(name) === at,
      )
    return {
      interior: entry(seats.interiors, seats.setInterior, (_, at) => seats.interior === at),
      series: level('series'),
      plan: level('plan'),
      scheme: level('scheme'),
      flat() {
        if (!seats.look) return
        // Set before the flat page has loaded, so that further taps can already hit it meanwhile.
        harness.isFlat = true
        return flat.open(seats.look)
      },
    }
  }
  const level = (name: 'row' | 'angle' | 'part' | 'material') =>
    entry(
      flat.path[name]?.items,
      (at) => flat.set(name, at),
      (_, at) => flat.markOf(name) === at,
    )
  return {
    row: level('row'),
    angle: level('angle'),
    part: level('part'),
    material: level('material'),
    color: entry(flat.path.color?.items, flat.setColor, (_, at) => flat.markOf('color') === at),
    close: () => void (harness.isFlat = false),
  }
}

function invariants(harness: Harness) {
  const { seats, flat, state, tapCheck, isFlat } = harness
  if (harness.ui.pageClosed.aborted) return
  tapCheck.check()
  const { plan, scheme } = seats.look!
  const { layers } = state.look!
  // The layers of both rows must come from the selected plan and scheme: row 1 of plan 5 and
  // scheme 7 needs "/111/5/7/1/" in its address.
  for (const row of [0, 1])
    expect(layers[`plan_imgs${row}`]).toContain(`/111/${plan.id}/${scheme.id}/${row}/`)
  expect(layers.seat_interior).toContain(`/interior/${seats.interiors[seats.interior]!.id}/`)
  if (isFlat) expect(flat.pictures.length || flat.failure, 'neither a picture nor a retry').toBeTruthy()
  // The open lists may belong to a row that isn't shown yet.
  if (!isFlat || !flat.pictures.length || flat.markOf('angle') < 0) return

  // Gives undefined if nothing is marked, as index -1 finds no entry.
  const chosen = (level: 'row' | 'angle' | 'part' | 'material' | 'color') =>
    flat.path[level]?.items[flat.markOf(level)]?.named
  // The last part of an address is the file name, percent-encoded, so it is decoded before it is
  // compared with the names of the entries.
  const names = flat.pictures.map((address) => decodeURIComponent(address.split('/').at(-1)!))
  const [row, angle] = [chosen('row')!, chosen('angle')!]
  const choices = scheme.colorGroup!.filter(
    (choice) => choice.attr_name2 === row && choice.attr_name8 === angle,
  )
  // The first picture is left out of the comparison. The others must match the choices for this
  // row and angle in number and order: three choices require four pictures.
  expect(names.slice(1)).toEqual(
    choices.map(
      (choice) =>
        expect.stringContaining(
          [plan.named, row, angle, choice.attr_name3, choice.attr_name4, choice.attr_name5].join('-'),
        ) as string,
    ),
  )
  // Looks up the choice by part alone, then expects its material and color to be the selected
  // ones. If no choice has that part, a selected color fails the check.
  const currentChoice = choices.find((choice) => choice.attr_name3 === chosen('part'))
  if (chosen('color'))
    expect([chosen('material'), chosen('color')]).toEqual([
      currentChoice?.attr_name4,
      currentChoice?.attr_name5,
    ])
}

test('after random taps, selected entries and pictures show the same seat, in the panorama and flat', () =>
  runFuzzTest<Harness>({
    starts: { panorama: open, flat: openFlat },
    taps: onPage,
    keys: {
      back({ tapCheck, loadings }) {
        // Forgets the tap before cancelling the first loading that can be cancelled. Without such
        // a loading, nothing is cancelled.
        tapCheck.forget()
        loadings.find(({ cancel }) => cancel)?.cancel!()
      },
    },
    leave: ({ ui }) => ui.dispose(),
    look: ({ seats, flat, state }) => [state.look, seats.look, flat.pictures],
    invariants,
  }))
