/*
 * Checks how `goDown` follows a choice through dependent offers and how `tappedIn` finds a tapped
 * entry again. `open` builds a look and runs its choices in a real task line. `worn` changes when
 * a choice is put on, whereas `path` also changes when lists are merely opened, so the tests
 * compare both. Promises that a test settles itself decide which answer comes first.
 */
import { expect, test } from 'vitest'
import { chooseIn, chosenOf, goDown, type Path, tappedIn, type Way } from './choices'
import { taskLine } from './taskLine'
import { testUi } from '../../tests/testUi'

interface Levels {
  material: string
  texture: string
  colour: string
}
const start: Path<Levels> = {
  material: { items: ['leather', 'suede', 'carpet'], index: 0 },
  texture: { items: ['plain'], index: 0 },
  colour: { items: ['black', 'red'], index: 1 },
}

/** Textures and colours are named by what they belong to. */
function open(more: Partial<Way<Levels>['offers']> = {}, picture: () => Promise<boolean> = async () => true) {
  const { ui, toasts } = testUi()
  const line = taskLine(ui)
  const look = { path: start, worn: 'leather plain red' }
  // Writes "-" for a level without a chosen entry. Levels that the path lacks are left out, which
  // is how the tests see that a list below has been dropped.
  const names = (path: Path<Levels>) => Object.values(path).map((level) => chosenOf(level) ?? '-')
  const way: Way<Levels> = {
    offers: {
      // The second texture is preselected and carries the name of its material. Choosing suede
      // thus ends in "suede suede 2 blue", where "suede 2" is the texture.
      texture: (_, { material }) => ({
        items: [`${chosenOf(material)} 1`, `${chosenOf(material)} 2`],
        index: 1,
      }),
      colour: () => ({ items: ['blue', 'green'], index: 0 }),
      ...more,
    },
    // Stands for the last step, the picture. Path and worn names change together in the returned
    // function, so neither can be seen without the other.
    async wear(task, path) {
      if (!(await picture())) return task.stop('该颜色暂无效果图')
      return () => Object.assign(look, { path, worn: names(path).join(' ') })
    },
    // Opening lists leaves `worn` alone. This lets the table below expect new marks next to the
    // old worn names.
    open: (path) => void (look.path = path),
  }
  // The path is built inside the task, so a choice starts from the lists that are open when its
  // task runs.
  const choose = (at: keyof Levels, index: number) =>
    line.run((task) => goDown(task, way, chooseIn(look.path, at, index)))
  return { look, toasts, choose, marks: () => names(look.path).join(' ') }
}

test('a choice is put on once all below it has come', async () => {
  let arrive = (_: boolean) => {}
  const picture = new Promise<boolean>((resolve) => (arrive = resolve))
  const { look, choose, marks } = open({}, () => picture)
  const chosen = choose('material', 1)
  // Gives the promise callbacks time to run until just the picture is awaited. Without this pause
  // the check would also pass if the look changed too early, as soon as the offers had come.
  await new Promise((resolve) => setTimeout(resolve))
  expect([look.worn, marks()]).toEqual(['leather plain red', 'leather plain red'])
  arrive(true)
  expect(await chosen).toBe(true)
  expect([look.worn, marks()]).toEqual(['suede suede 2 blue', 'suede suede 2 blue'])
})

const refused: Way<Levels>['offers']['texture'] = async (task) => task.stop('维护中')
// The last three values are whether there is a picture, the expected marks and the expected
// messages. When a later step fails, the last list that came lies open without a choice: textures
// give "suede -", colours give "suede suede 2 -". A level that is left to staff looks the same but
// shows no message, since nothing failed.
test.each<[string, Partial<Way<Levels>['offers']>, boolean, string, string[]]>([
  ['the next list is refused: nothing opens', { texture: refused }, true, 'leather plain red', ['维护中']],
  ['a later list is refused: those before lie open', { colour: refused }, true, 'suede -', ['维护中']],
  ['a level is left to staff', { texture: () => ({ items: ['a'], index: -1 }) }, true, 'suede -', []],
  ['the picture is missing: the colours lie open', {}, false, 'suede suede 2 -', ['该颜色暂无效果图']],
])('the look stays as it is where %s', async (_, offers, hasPicture, marks, told) => {
  const opened = open(offers, async () => hasPicture)
  await opened.choose('material', 1)
  expect([opened.look.worn, opened.marks()]).toEqual(['leather plain red', marks])
  expect(opened.toasts).toEqual(told)
})

test('a choice that was overtaken opens nothing and puts nothing on', async () => {
  let answer = () => {}
  const late = new Promise<void>((resolve) => (answer = resolve))
  const { look, choose } = open({
    texture: async (_, { material }) => {
      // Holds back the answer for suede alone; carpet gets its textures at once.
      if (chosenOf(material) === 'suede') await late
      return { items: ['plain'], index: 0 }
    },
  })
  const first = choose('material', 1)
  await choose('material', 2)
  // The answer for the first choice comes after the second one was put on. Awaiting `first`
  // afterwards makes sure that a wrong late change would have happened before the check.
  answer()
  await first
  expect(look.worn).toBe('carpet plain blue')
})

test('what was tapped is looked up in the list that lies open when its turn comes', () => {
  let path: Path<{ plan: { id: number } }> = { plan: { items: [{ id: 7 }, { id: 8 }], index: 0 } }
  // Remembers the plan with id 8, not the position 1. In the next list that plan is at position 0,
  // although position 1 holds a different one, and in the last list there is nothing to find.
  const tapped = tappedIn(() => path, 'plan', 1)
  path = { plan: { items: [{ id: 8 }, { id: 9 }], index: 1 } }
  expect(tapped()).toEqual({ plan: { items: path.plan!.items, index: 0 } })
  path = { plan: { items: [{ id: 5 }, { id: 6 }], index: 0 } }
  expect(tapped()).toBeUndefined()
})
