/*
 * Checks how a choice in dependent lists is resolved and how a tapped entry is found again.
 * `createLook` connects fake lists and a fake picture to a real task runner; its look keeps the
 * open lists in `path` and the names that took effect in `applied`. Comparing the two tells lists
 * that merely opened from a choice that was applied. The cases hold back, refuse or replace one
 * step of the loading, and the last two tests swap the open list between the tap and the search.
 */
import { expect, test } from 'vitest'
import { pathTo, selectedItem, resolveCascade, type Path, tappedPath, type Cascade } from './cascade'
import { createTaskRunner } from './taskRunner'
import { testUi } from '../../tests/testUi'

interface Levels {
  material: string
  texture: string
  color: string
}
const start: Path<Levels> = {
  material: { items: ['leather', 'suede', 'carpet'], index: 0 },
  texture: { items: ['plain'], index: 0 },
  color: { items: ['black', 'red'], index: 1 },
}

/** A look with three levels. The names of its textures begin with the name of their material. */
function createLook(
  loadOptions: Partial<Cascade<Levels>['loadOptions']> = {},
  loadPicture: () => Promise<boolean> = async () => true,
) {
  const { ui, toasts } = testUi()
  const taskRunner = createTaskRunner(ui)
  const look = { path: start, applied: 'leather plain red' }
  // A level without a selected entry shows as "-", and a level that is not in the path leaves no
  // trace. "suede -" therefore means that the texture list is open and the color list is gone.
  const names = (path: Path<Levels>) => Object.values(path).map((level) => selectedItem(level) ?? '-')
  const cascade: Cascade<Levels> = {
    loadOptions: {
      // Index 1 makes the second texture the selected one, so choosing suede leads to "suede 2".
      // The name also proves that the loader received the new material and not the applied one.
      texture: (_, { material }) => ({
        items: [`${selectedItem(material)} 1`, `${selectedItem(material)} 2`],
        index: 1,
      }),
      color: () => ({ items: ['blue', 'green'], index: 0 }),
      ...loadOptions,
    },
    // Runs after the lists have loaded. It changes nothing itself: the returned function sets
    // `path` and `applied` in one step, and a missing picture ends in a message without such a
    // function.
    async prepare(task, path) {
      if (!(await loadPicture())) return task.stop('该颜色暂无效果图')
      return () => Object.assign(look, { path, applied: names(path).join(' ') })
    },
    openLists: (path) => void (look.path = path),
  }
  // `pathTo` drops the levels below the chosen one, which makes `resolveCascade` load them again.
  // It reads `look.path` when the task runs, not when `choose` is called.
  const choose = (level: keyof Levels, index: number) =>
    taskRunner.run((task) => resolveCascade(task, cascade, pathTo(look.path, level, index)))
  return { look, toasts, choose, selected: () => names(look.path).join(' ') }
}

test('a choice is applied only after the lists and the picture below it have loaded', async () => {
  let finishPicture = (_: boolean) => {}
  const picture = new Promise<boolean>((resolve) => (finishPicture = resolve))
  const { look, choose, selected } = createLook({}, () => picture)
  const chosen = choose('material', 1)
  // A timer runs after the pending promise callbacks, so the lists have had time to load and only
  // the picture is outstanding. The look must still be the old one at this point.
  await new Promise((resolve) => setTimeout(resolve))
  expect([look.applied, selected()]).toEqual(['leather plain red', 'leather plain red'])
  finishPicture(true)
  expect(await chosen).toBe(true)
  expect([look.applied, selected()]).toEqual(['suede suede 2 blue', 'suede suede 2 blue'])
})

const refused: Cascade<Levels>['loadOptions']['texture'] = async (task) => task.stop('维护中')
// What opens depends on the last list that was loaded, which loses its selection. If the texture
// is refused, none was loaded and the old lists stay. If the color is refused, the texture list
// opens as "-". If the picture is missing, the color list was the last one and opens instead. In
// each case `applied` keeps its old names.
test.each<[string, Partial<Cascade<Levels>['loadOptions']>, boolean, string, string[]]>([
  [
    'the next list is refused, and opens no list',
    { texture: refused },
    true,
    'leather plain red',
    ['维护中'],
  ],
  ['a later list is refused, and opens the lists above', { color: refused }, true, 'suede -', ['维护中']],
  [
    'staff have to choose from the next list, and opens it',
    { texture: () => ({ items: ['a'], index: -1 }) },
    true,
    'suede -',
    [],
  ],
  ['the picture is missing, and opens the colors', {}, false, 'suede suede 2 -', ['该颜色暂无效果图']],
])('a choice leaves the look as it is when %s', async (_, loadOptions, hasPicture, expected, messages) => {
  const { look, toasts, choose, selected } = createLook(loadOptions, async () => hasPicture)
  await choose('material', 1)
  expect([look.applied, selected()]).toEqual(['leather plain red', expected])
  expect(toasts).toEqual(messages)
})

test('a choice that was replaced by a later one is never applied', async () => {
  let respond = () => {}
  const lateResponse = new Promise<void>((resolve) => (respond = resolve))
  const { look, choose } = createLook({
    // Only the suede request waits, so the later choice of carpet can overtake it.
    texture: async (_, { material }) => {
      if (selectedItem(material) === 'suede') await lateResponse
      return { items: ['plain'], index: 0 }
    },
  })
  // Not awaited here, because it can't finish before `respond` is called. Once it resumes,
  // `task.isCurrent()` is false and `resolveCascade` returns no commit function.
  const first = choose('material', 1)
  await choose('material', 2)
  respond()
  await first
  expect(look.applied).toBe('carpet plain blue')
})

test('a tapped entry is searched in the list that is open when the tap is carried out', () => {
  let path: Path<{ plan: { id: number } }> = { plan: { items: [{ id: 7 }, { id: 8 }], index: 0 } }
  // The key of the tapped entry, id 8, is read right here. The lists assigned later are only read
  // when `tapped` is called: id 8 is then at index 0, and in the last list it is missing.
  const tapped = tappedPath(() => path, 'plan', 1)
  path = { plan: { items: [{ id: 8 }, { id: 9 }], index: 1 } }
  expect(tapped()).toEqual({ plan: { items: path.plan!.items, index: 0 } })
  path = { plan: { items: [{ id: 5 }, { id: 6 }], index: 0 } }
  expect(tapped()).toBeUndefined()
})

test('of two entries with the same title and no id, the tapped one is found', () => {
  const items = [{ title: '黑棕' }, { title: '黑棕' }, { title: '米白' }]
  let path: Path<{ scheme: { title: string } }> = { scheme: { items, index: 0 } }
  // The tapped index is tried before the others. A plain search from the start would return 0, the
  // first entry with this title.
  const tapped = tappedPath(() => path, 'scheme', 1)
  expect(tapped()?.scheme?.index).toBe(1)
  // Index 1 now holds another title, so the search goes on through the whole list and finds the
  // entry at 2.
  path = { scheme: { items: [items[2]!, items[2]!, items[0]!], index: 0 } }
  expect(tapped()?.scheme?.index).toBe(2)
})
