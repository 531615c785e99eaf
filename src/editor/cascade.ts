import type { Commit, Task } from './taskRunner'

/**
 * Describes dependent lists, such as material and color: how to load the list below a choice, and how to apply the
 * result. Everything that a choice needs is loaded first; then selection, picture, name, list and price change
 * together. If a request fails or another choice replaces this one, the look stays as it is.
 *
 *     const cascade: Cascade<{ material: Material; color: Color }> = {
 *       loadOptions: {
 *         material: async (task) => selectOriginal(task.dataOrStop(await loadMaterials(part, task))),
 *         color: async (task, { material }) =>
 *           selectFirst(task.dataOrStop(await loadColors(selectedItem(material), task))),
 *       },
 *       async prepare(task, path) {
 *         const picture = await loadPicture(part, path)
 *         return () => Object.assign(part, { path, picture })
 *       },
 *       openLists: (path) => void (part.path = path),
 *     }
 *     const tapped = tappedPath(() => part.path, 'material', index)
 *     taps.tap('material', index, () => taskRunner.run((task) => resolveCascade(task, cascade, tapped())))
 *
 * A choice without lists below it needs no cascade: pass `taskRunner.run` a task that returns the commit function.
 *
 * Two editors don't use this. In `features/exterior/productActions`, products of several types load at the same time
 * and can lie on top of each other. In `features/vanPlans`, staff only look through the plans, and the van keeps its
 * color.
 */
export interface Cascade<Levels extends object> {
  /**
   * One function for each level, from the top down. It loads the list below `above`, or returns undefined if that
   * fails.
   */
  loadOptions: {
    [Name in keyof Levels]?: (
      task: Task,
      above: Path<Levels>,
    ) => Promise<Level<Levels[Name]> | undefined> | Level<Levels[Name]> | undefined
  }
  /** Loads what the whole path needs. If it returns undefined, the look stays as it is. */
  prepare(task: Task, path: Path<Levels>): Promise<Commit | undefined>
  /** Shows the lists of a path that isn't applied, so that staff can choose from them. */
  openLists(path: Path<Levels>): void
}

/** A list and the index of its selected entry, or -1 if staff have to choose one. */
export interface Level<Item> {
  items: Item[]
  index: number
}
/** The open lists, from the top down. */
export type Path<Levels extends object> = { [Name in keyof Levels]?: Level<Levels[Name]> }

export const selectedItem = <Item>(level: Level<Item> | undefined): Item | undefined =>
  level?.items[level.index]

/** Index of the applied entry in an open list, or -1 if the list doesn't contain it. */
export const appliedIndexIn = <Item>(
  open: Level<Item> | undefined,
  applied: Level<Item> | undefined,
): number => open?.items.indexOf(selectedItem(applied) as Item) ?? -1

/** Selects the entry with this name, or none if the list doesn't contain it. */
export const selectByName = <Item extends { named: string }>(
  { items }: Level<Item>,
  name: string | undefined,
): Level<Item> => ({ items, index: items.findIndex((entry) => entry.named === name) })

/** Index of the entry that a list shows as loading: the tapped one, or an open one that isn't applied. */
export const loadingIndexIn = <Item>(
  open: Level<Item> | undefined,
  applied: Level<Item> | undefined,
  tapped: number,
) => (tapped < 0 && open && open.index !== appliedIndexIn(open, applied) ? open.index : tapped)

/** The path down to an entry, which becomes selected. The levels below it still have to be loaded. */
export function pathTo<Levels extends object>(path: Path<Levels>, level: keyof Levels, index: number) {
  const names = Object.keys(path) as (keyof Levels)[]
  const above = Object.fromEntries(names.slice(0, names.indexOf(level)).map((name) => [name, path[name]]))
  return { ...above, [level]: { items: path[level]?.items ?? [], index } } as Path<Levels>
}

const keyOf = (item: unknown) => {
  const { id, title } = (item ?? {}) as { id?: unknown; title?: unknown }
  return id ?? title ?? item
}
/**
 * Remembers the tapped entry. Returns a function that finds its path when the tap is carried out: another list may be
 * open by then, so the entry is searched in that one. Returns undefined if the list doesn't contain it. Entries without
 * an id can have the same title, so the one at the tapped index comes first.
 */
export function tappedPath<Levels extends object>(
  openPath: () => Path<Levels>,
  level: keyof Levels,
  index: number,
) {
  const tappedKey = keyOf(openPath()[level]?.items[index])
  return (): Path<Levels> | undefined => {
    const path = openPath()
    const items = path[level]?.items ?? []
    const current = [index, ...items.keys()].find((at) => at in items && keyOf(items[at]) === tappedKey)
    return current === undefined ? undefined : pathTo(path, level, current)
  }
}

/**
 * Loads the levels below a choice and returns the function that applies the whole path. Levels without a selected entry
 * are loaded again. If a later level fails, the returned function opens the lists that were loaded, so that staff can
 * choose another entry.
 */
export async function resolveCascade<Levels extends object>(
  task: Task,
  { loadOptions, prepare, openLists }: Cascade<Levels>,
  above: Path<Levels> | undefined,
): Promise<Commit | undefined> {
  if (!above) return undefined
  const path = { ...above }
  let lastLoaded: keyof Levels | undefined
  const openLoaded = () => {
    if (lastLoaded === undefined) return undefined
    path[lastLoaded] = { items: path[lastLoaded]!.items, index: -1 }
    return () => openLists(path)
  }
  for (const name of Object.keys(loadOptions) as (keyof Levels)[]) {
    if (path[name] && path[name].index >= 0) continue
    const level = await loadOptions[name]!(task, path)
    if (!task.isCurrent()) return undefined
    if (!level) return openLoaded()
    path[name] = level
    lastLoaded = name
    if (level.index < 0) return openLoaded()
  }
  return (await prepare(task, path)) ?? openLoaded()
}
