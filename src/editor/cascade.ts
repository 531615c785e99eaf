import type { Commit, Task } from './taskRunner'

/**
 * The one way to change a look. What a choice needs is asked for and loaded aside; only then mark, picture, name, list
 * and price change, all at once. Until then, and for good when a request fails or another choice overtakes it, the look
 * is as before, and the tapped tile shows that it is on its way:
 *
 *     const way: Way<{ material: Material; colour: Colour }> = {
 *       offers: {
 *         material: async (task) => own(task.take(await askMaterials(part, task))),
 *         colour: async (task, { material }) => first(task.take(await askColours(chosenOf(material), task))),
 *       },
 *       async wear(task, path) {
 *         const picture = await load(part, path)
 *         return () => Object.assign(part, { path, picture })
 *       },
 *       open: (path) => void (part.path = path),
 *     }
 *     const tapped = tappedIn(() => part.path, 'material', index)
 *     taps.tap('material', index, () => line.run((task) => goDown(task, way, tapped())))
 *
 * A choice without levels below it needs no way: `line.run` takes any task that answers with what puts it on.
 *
 * A car's outside has a way of its own (`features/exterior/dressing`): it wears a product of each type at once, each comes
 * by itself while staff go on to the next, and on the body one lies on the other. A van's plans have one, too: there
 * plans are only looked through, and the van keeps its colour.
 */
export interface Cascade<Levels extends object> {
  /** The levels from the top down, each with what it offers below the choices above; nothing when that can't be had. */
  loadOptions: {
    [Name in keyof Levels]?: (
      task: Task,
      above: Path<Levels>,
    ) => Promise<Level<Levels[Name]> | undefined> | Level<Levels[Name]> | undefined
  }
  /** Loads what the whole path needs. Without an answer the look stays as it is. */
  prepare(task: Task, path: Path<Levels>): Promise<Commit | undefined>
  /** Shows the lists of a path that isn't worn, or not yet: staff go on from there. */
  openLists(path: Path<Levels>): void
}

/** A list, and what is chosen in it: -1 while that is left to staff. */
export interface Level<Item> {
  items: Item[]
  index: number
}
/** Lists that lie open, from the top down. */
export type Path<Levels extends object> = { [Name in keyof Levels]?: Level<Levels[Name]> }

export const chosenOf = <Item>(level: Level<Item> | undefined): Item | undefined => level?.items[level.index]

/** Where what is worn stands in a list that lies open; -1 where the list is another's. */
export const indexIn = <Item>(open: Level<Item> | undefined, applied: Level<Item> | undefined): number =>
  open?.items.indexOf(chosenOf(applied) as Item) ?? -1

/** What is worn, where only its name is known: that entry of a list, if it has it. */
export const named = <Item extends { named: string }>(
  { items }: Level<Item>,
  name: string | undefined,
): Level<Item> => ({ items, index: items.findIndex((entry) => entry.named === name) })

/** What a list shows as on its way: the tapped entry, or one that lies open though nothing below it is worn. */
export const loadingIn = <Item>(
  open: Level<Item> | undefined,
  applied: Level<Item> | undefined,
  tapped: number,
) => (tapped < 0 && open && open.index !== indexIn(open, applied) ? open.index : tapped)

/** The path as far as a tapped entry; what follows it has to be asked for. */
export function chooseIn<Levels extends object>(path: Path<Levels>, at: keyof Levels, index: number) {
  const names = Object.keys(path) as (keyof Levels)[]
  const above = Object.fromEntries(names.slice(0, names.indexOf(at)).map((name) => [name, path[name]]))
  return { ...above, [at]: { items: path[at]?.items ?? [], index } } as Path<Levels>
}

const keyOf = (thing: unknown) => {
  const { id, title } = (thing ?? {}) as { id?: unknown; title?: unknown }
  return id ?? title ?? thing
}
/**
 * The path to what was tapped, for when its turn comes. A tap carries the thing, not its place: where another list lies
 * open by then, the same thing is looked up in that, and without it there is no path.
 */
export function tappedIn<Levels extends object>(
  openLists: () => Path<Levels>,
  at: keyof Levels,
  index: number,
) {
  const thing = keyOf(openLists()[at]?.items[index])
  return (): Path<Levels> | undefined => {
    const path = openLists()
    const place = path[at]?.items.findIndex((item) => keyOf(item) === thing) ?? -1
    return place < 0 ? undefined : chooseIn(path, at, place)
  }
}

/**
 * Fills the levels below a choice and puts the whole on; a list in which nothing is chosen is asked for again. One that
 * has come stays open whatever follows: where its first entry can't be had, the others can.
 */
export async function resolveCascade<Levels extends object>(
  task: Task,
  { loadOptions, prepare, openLists }: Cascade<Levels>,
  above: Path<Levels> | undefined,
): Promise<Commit | undefined> {
  if (!above) return undefined
  const path = { ...above }
  let last: keyof Levels | undefined
  const openLast = () => {
    if (last === undefined) return undefined
    path[last] = { items: path[last]!.items, index: -1 }
    return () => openLists(path)
  }
  for (const name of Object.keys(loadOptions) as (keyof Levels)[]) {
    if (path[name] && path[name].index >= 0) continue
    const offered = await loadOptions[name]!(task, path)
    if (!task.isCurrent()) return undefined
    if (!offered) return openLast()
    path[name] = offered
    last = name
    if (offered.index < 0) return openLast()
  }
  return (await prepare(task, path)) ?? openLast()
}
