import type { UserInfo } from '@/net/types'

/** Where the pictures of one view lie: prefixes of its tiles and of its blurred faces. */
export interface TileView {
  img_path: string
  img_vague: string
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
  handOver(route: string, pairs: [string, string][]): void
  leave(): void
}
