import type { Ask } from '@/net/ask'
import type { PlanContext, PlanProduct } from '@/features/editor2d/editorContext'
import { cdnAddress } from '@/net/address'
import type { PackageCategory, PackageOriginalColor } from './types'

export const isThreePiece = (category: PackageCategory | undefined) =>
  !!category && (category.title === '三件套' || category.id === 96)

/** Differences between whole interiors and the other products of the 2D editors. */
export const wholeInteriors: PlanProduct = {
  hasRows: true,
  shapeTap: 'show',
  hidesEmptyCategories: true,
  allowsMissingImages: 'notOnCdn',
  originalsOver(category: PackageCategory | undefined, originalColor: PackageOriginalColor | undefined) {
    const cover = isThreePiece(category) && originalColor?.view?.[0]?.image_cover_path
    return cover ? [cdnAddress(cover)] : []
  },
  missingMessageMs: 4000,
  texts: {
    noShapes: '暂无车型数据',
    noCategories: '暂无分类数据',
    noPlans: '该分类暂无方案数据',
    noLook: '请先选择方案',
  },
}

/** Dependencies that all parts of the editor share. */
export interface PackageContext extends PlanContext {
  ask: Ask
}
