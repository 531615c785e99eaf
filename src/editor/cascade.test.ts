import { expect, test } from 'vitest'
import { chooseIn, chosenOf, resolveCascade, type Path, tappedIn, type Cascade } from './cascade'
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

/** Textures and colours are named by what they belong to. */
function open(
  more: Partial<Cascade<Levels>['loadOptions']> = {},
  picture: () => Promise<boolean> = async () => true,
) {
  const { ui, toasts } = testUi()
  const taskRunner = createTaskRunner(ui)
  const look = { path: start, applied: 'leather plain red' }
  const names = (path: Path<Levels>) => Object.values(path).map((level) => chosenOf(level) ?? '-')
  const way: Cascade<Levels> = {
    loadOptions: {
      texture: (_, { material }) => ({
        items: [`${chosenOf(material)} 1`, `${chosenOf(material)} 2`],
        index: 1,
      }),
      color: () => ({ items: ['blue', 'green'], index: 0 }),
      ...more,
    },
    async prepare(task, path) {
      if (!(await picture())) return task.stop('该颜色暂无效果图')
      return () => Object.assign(look, { path, applied: names(path).join(' ') })
    },
    openLists: (path) => void (look.path = path),
  }
  const choose = (at: keyof Levels, index: number) =>
    taskRunner.run((task) => resolveCascade(task, way, chooseIn(look.path, at, index)))
  return { look, toasts, choose, marks: () => names(look.path).join(' ') }
}

test('a choice is put on once all below it has come', async () => {
  let arrive = (_: boolean) => {}
  const picture = new Promise<boolean>((resolve) => (arrive = resolve))
  const { look, choose, marks } = open({}, () => picture)
  const chosen = choose('material', 1)
  await new Promise((resolve) => setTimeout(resolve))
  expect([look.applied, marks()]).toEqual(['leather plain red', 'leather plain red'])
  arrive(true)
  expect(await chosen).toBe(true)
  expect([look.applied, marks()]).toEqual(['suede suede 2 blue', 'suede suede 2 blue'])
})

const refused: Cascade<Levels>['loadOptions']['texture'] = async (task) => task.stop('维护中')
test.each<[string, Partial<Cascade<Levels>['loadOptions']>, boolean, string, string[]]>([
  ['the next list is refused: nothing opens', { texture: refused }, true, 'leather plain red', ['维护中']],
  ['a later list is refused: those before lie open', { color: refused }, true, 'suede -', ['维护中']],
  ['a level is left to staff', { texture: () => ({ items: ['a'], index: -1 }) }, true, 'suede -', []],
  ['the picture is missing: the colours lie open', {}, false, 'suede suede 2 -', ['该颜色暂无效果图']],
])('the look stays as it is where %s', async (_, offers, hasPicture, marks, told) => {
  const opened = open(offers, async () => hasPicture)
  await opened.choose('material', 1)
  expect([opened.look.applied, opened.marks()]).toEqual(['leather plain red', marks])
  expect(opened.toasts).toEqual(told)
})

test('a choice that was overtaken opens nothing and puts nothing on', async () => {
  let answer = () => {}
  const late = new Promise<void>((resolve) => (answer = resolve))
  const { look, choose } = open({
    texture: async (_, { material }) => {
      if (chosenOf(material) === 'suede') await late
      return { items: ['plain'], index: 0 }
    },
  })
  const first = choose('material', 1)
  await choose('material', 2)
  answer()
  await first
  expect(look.applied).toBe('carpet plain blue')
})

test('what was tapped is looked up in the list that lies open when its turn comes', () => {
  let path: Path<{ plan: { id: number } }> = { plan: { items: [{ id: 7 }, { id: 8 }], index: 0 } }
  const tapped = tappedIn(() => path, 'plan', 1)
  path = { plan: { items: [{ id: 8 }, { id: 9 }], index: 1 } }
  expect(tapped()).toEqual({ plan: { items: path.plan!.items, index: 0 } })
  path = { plan: { items: [{ id: 5 }, { id: 6 }], index: 0 } }
  expect(tapped()).toBeUndefined()
})
