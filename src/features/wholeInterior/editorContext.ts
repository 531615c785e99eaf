import type { Ask } from '@/net/ask'
import type { PlanContext, PlanProduct } from '@/features/editor2d/editorContext'

/** Differences between whole interiors and the other products of the 2D editors. */
export const wholeInteriors: PlanProduct = {
  hasRows: true,
  shapeTap: 'show',
  hidesEmptyCategories: true,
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
