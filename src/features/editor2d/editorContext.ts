import type { Task } from '@/editor/taskRunner'
import type { Taps } from '@/editor/taps'
import type { EditorUi } from '@/editor/ui'
import type { ApiResult } from '@/net/apiResult'
import type { Category, OriginalColor, Plan, Scheme, Shape } from './types'

type RequestOptions = Pick<Task, 'signal'>

/** Requests that every 2D editor sends. */
export interface PlanApi {
  shapes(options: RequestOptions): Promise<ApiResult<Shape[]>>
  categories(shape: Shape, options: RequestOptions): Promise<ApiResult<Category[]>>
  /** Loads the plans of a category. Only needed if `categories` returns them without plans. */
  plans?(category: Category, options: RequestOptions): Promise<ApiResult<Plan[]>>
  schemes(shape: Shape, plan: Plan, options: RequestOptions): Promise<ApiResult<Scheme[]>>
}

/** Differences between the products when staff choose a car and a plan. */
export interface PlanProduct {
  /** The front and back row have separate pictures, but always the same plan and colors. */
  hasRows: boolean
  /**
   * A tap on a shape always shows it. "fetch" reloads the list of shapes first; "name" also shows the name of the
   * color.
   */
  shapeTap: 'fetch' | 'name' | 'show'
  /** Hides categories without plans. */
  hidesEmptyCategories: boolean
  /**
   * When a car or scheme is shown although some of its pictures could not be loaded: always, or only if the CDN doesn't have
   * them. By default the previous one stays.
   */
  allowsMissingImages?: 'always' | 'notOnCdn'
  /** Returns the addresses of the car's own pictures that lie over the plans of a category. */
  originalsOver?(category: Category | undefined, originalColor: OriginalColor | undefined): string[]
  /** How long the message is shown that a color, its parts or its picture are missing. */
  missingMessageMs: number
  texts: {
    noShapes?: string
    noCategories?: string
    noPlans: string
    noSchemes?: string
    /** Shown if no plan is applied yet. */
    noLook?: string
  }
}

/** Lists whose entries can be tapped: car, plans, then the options of a part. */
type Tappable =
  | 'shape'
  | 'originalColor'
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

/** Dependencies that all parts of a 2D editor share. */
export interface PlanContext {
  product: PlanProduct
  /** Generation 1 opens the first category that has plans; generation 2 opens the first one, even if it is empty. */
  generation: 1 | 2
  api: PlanApi
  ui: EditorUi
  taps: Taps<Tappable>
  /**
   * Loads a picture and returns the path of the saved copy, or false if that failed. An error message has been shown then,
   * unless the signal was aborted. With `isOptional`, returns an empty text if the CDN doesn't have the picture.
   */
  downloadImage(path: string, options: RequestOptions & { isOptional?: boolean }): Promise<string | false>
  /** Called when the look changes. Share codes and lists of the previous look are invalid then. */
  onLookChange(): void
}
