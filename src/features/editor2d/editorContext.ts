import type { Task } from '@/editor/taskRunner'
import type { Taps } from '@/editor/taps'
import type { EditorUi } from '@/editor/ui'
import type { ApiResult } from '@/net/apiResult'
import type { Category, Plan, Scheme, Shape } from './types'

type Limits = Pick<Task, 'signal'>

/** What every editor on still pictures asks the server. */
export interface PlanApi {
  shapes(limits: Limits): Promise<ApiResult<Shape[]>>
  categories(shape: Shape, limits: Limits): Promise<ApiResult<Category[]>>
  /** Where categories come without their plans: those of the one that is opened. */
  plans?(category: Category, limits: Limits): Promise<ApiResult<Plan[]>>
  schemes(shape: Shape, plan: Plan, limits: Limits): Promise<ApiResult<Scheme[]>>
}

/** In what the choice of car and plan differs from product to product. */
export interface PlanProduct {
  /** The front and back row are pictures of their own, and wear the same. */
  hasRows: boolean
  /** Another shape: the list is asked for again, or the colour that is put on is named. */
  shapeTap: 'fetch' | 'name' | 'show'
  /** Categories without plans are left out. */
  hidesEmptyCategories: boolean
  /** What has come of a car or a scheme is shown, and the road goes on; else it stays away until it is whole. */
  showsWhatCame?: boolean
  /** How long staff can read that a colour, its parts or its picture are missing. */
  missingMs: number
  texts: {
    noShapes?: string
    noCategories?: string
    noPlans: string
    noSchemes?: string
    /** Nothing is put on yet. */
    noLook?: string
  }
}

/** What can be tapped: car, plans, then what a part is made of. */
type Tappable =
  | 'shape'
  | 'stock'
  | 'category'
  | 'plan'
  | 'scheme'
  | 'line'
  | 'group'
  | 'part'
  | 'option'
  | 'texture'
  | 'system'
  | 'color'

/** What every part of such an editor works with. */
export interface PlanContext {
  product: PlanProduct
  /** The second one opens the first category even when it is empty. */
  generation: 1 | 2
  server: PlanApi
  ui: EditorUi
  taps: Taps<Tappable>
  /** The path of a picture's saved copy; false when it can't be had, which staff have been told. */
  saved(path: string): Promise<string | false>
  /** The picture has changed: what was made of the look before is no longer its own. */
  onLook(): void
}
