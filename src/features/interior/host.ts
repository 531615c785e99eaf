import type { CameraPose } from '@/engine/core/view'
import type { UserInfo } from '@/net/types'
import type { VrProduct } from './types'

/** Path prefixes of one view's pictures: tiles and low-resolution faces. */
export interface TileView {
  img_path: string
  img_vague: string
}

/** Camera pose and viewpoint of a snapshot. */
export interface SnapshotPosition {
  pose: CameraPose
  /** Index of the viewpoint. Without it, the snapshot shows the current one. */
  view?: number
}

/** What the page around the editor provides: the car, the account, and functions that open other pages. */
export interface InteriorHost {
  productId(): string
  productNamed(): string
  slugs: { brand_named: string; car_named: string; year_named: string }
  account(): UserInfo | false
  launch(): {
    title: string
    is8k: string
    isIos: boolean
    isFactory: boolean
    vanPlanId: string | false
  }
  openAppPage(route: string, query: [string, string][]): void
  leave(): void
  /** Loads the account and the plans again. If it is missing, the editor loads only the plans again. */
  startAgain?(): void
  /** Called with the car's product each time that a plan has loaded. */
  onProductLoaded?(product: VrProduct | undefined): void
  /** Shows the car's exterior, if that is on the same page. */
  toExterior?(): void
  /**
   * Set if the menu has its own entry for the plan's lists. A list is then shared without being stored. Contains the
   * product that the lists belong to, and the position for their snapshots.
   */
  planList?: SnapshotPosition & { productId: string }
  /** Set if the page shares this look together with another one. Replaces the editor's own sharing. */
  share?(type: 0 | 1): void
}

/**
 * Hook of the cutting pages, called when a view is selected. It may cut the view or show it uncut. It returns true
 * then, and the editor doesn't load the view's tiles. `isChosen` is true if staff or the batch cutting selected the
 * view, and false if the page shows it by itself.
 */
export type InterceptView = (isChosen: boolean) => boolean
