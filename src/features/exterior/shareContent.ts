/*
 * Gathers the current look, color mix, scene and prices into the record that a share stores. It
 * starts from a template chosen by the edition, fills in the visible accessories, and then lays
 * the film, livery and other values over it. It only reads its sources, so the result reflects the
 * moment of the call.
 */
import { PartTypeId } from '@/engine/model/partTypes'
import { type ExteriorShareContent, exteriorShareContent } from '@/features/share/content'
import type { ColorMix } from './colorMix'
import type { ExteriorContext } from './editorContext'
import { type Look, priceEntries, appliedFilm } from './look'
import type { PriceList } from './prices'
import { materialFileOf } from './products'
import type { Scenes } from './scenes'
import { PART_SLOTS } from './slots'
import type { ExteriorCarProduct } from './types'

export interface ShareSource {
  look: Look
  colorMix: ColorMix
  scenes: Scenes
  prices: PriceList
  car(): ExteriorCarProduct | undefined
}

/** Builds the content of a share from the current look. */
export function buildExteriorShare(
  { edition, host }: Pick<ExteriorContext, 'edition' | 'host'>,
  { look, colorMix, scenes, prices, car }: ShareSource,
): ExteriorShareContent {
  const { columnAuth = '3d', namedAfter, indexes, priceList } = edition.shareContent
  const content = exteriorShareContent(columnAuth, {
    scenes: edition.scenes.isShared,
    priceList,
  })
  // `Object.entries` gives the type ids as strings, hence `Number`. A type without a visible
  // product keeps the template's value.
  for (const [type, { field }] of Object.entries(PART_SLOTS)) {
    const applied = look.visibleProduct(Number(type))
    if (!applied) continue
    content[field] = applied.product
    // Unless the edition wants all indexes, one is written only where the template has that key,
    // such as `hub_color_index` for `hub`.
    if (indexes === 'all' || `${field}_color_index` in content) content[`${field}_color_index`] = applied.card
  }
  const film = appliedFilm(look)
  const livery = look.applied.get(PartTypeId.Livery)
  // Later entries replace template values of the same name. The title is the livery's only if the
  // edition names shares after it and one is applied; otherwise the film's, or false without
  // either.
  return {
    ...content,
    product: car() ?? false,
    brand_car_title: host.launch().title || false,
    plan_title: ((namedAfter === 'livery' && livery) || film)?.product.title ?? false,
    ...(film && {
      share_planColor_arr: film.cards,
      share_planColor_index: film.card,
      plan_json_path: materialFileOf(edition, film.product, film.cards[film.card]) || false,
    }),
    painting: livery?.product ?? false,
    userInfo: host.account(),
    ...(edition.scenes.isShared && { scenes: scenes.config }),
    scenes_index: scenes.index,
    diy_color: look.pickedColor,
    is_diyMode: colorMix.painted.size > 0,
    diyMode_arr: [...colorMix.painted].map(([name, diyModeData]) => ({ name, diyModeData })),
    diyMode_model_path: colorMix.bodyPath,
    ...(priceList && {
      list_title: priceEntries(look),
      ...prices.shareContent,
      // Tells price lists to leave out the film below the livery.
      is_tz: !!livery,
    }),
  }
}
