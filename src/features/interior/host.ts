import type { CameraPose } from '@/engine/core/view'
import type { UserInfo } from '@/net/types'
import type { VrProduct } from './types'

/** Where the pictures of one view lie: prefixes of its tiles and of its blurred faces. */
export interface TileView {
  img_path: string
  img_vague: string
}

/** From where a picture is taken. */
export interface PicturePlace {
  pose: CameraPose
  /** The viewpoint that the pose is meant for; without one the picture is taken from where staff look. */
  view?: number
}

/** What the surrounding page supplies: which car, which account, and where a finished look goes. */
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
  /** Asks for the account and the plans once more; without it, for the plans alone. */
  startAgain?(): void
  /** Where the car's product becomes known with its first plan. */
  onProductLoaded?(product: VrProduct | undefined): void
  /** Where the car's outside is on the same page. */
  toExterior?(): void
  /** Where the list of a plan has an entry of its own, and is handed over without being stored: whose it is, and its picture. */
  planList?: PicturePlace & { productId: string }
  /** Where a look is shared together with another one. */
  share?(type: 0 | 1): void
}

/**
 * Where staff cut panoramas, a marked view may be cut or shown uncut: true when it was, and its tiles stay away.
 * `isChosen`: staff or a walk marked it; otherwise the page shows it by itself.
 */
export type InterceptView = (isChosen: boolean) => boolean
