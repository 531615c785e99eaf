import type { Ask } from '@/net/ask'
import type { PlanContext, PlanProduct } from '@/features/editor2d/editorContext'

/** In what whole interiors differ from the other products that are dressed on still pictures. */
export const wholeInteriors: PlanProduct = {
  hasRows: true,
  shapeTap: 'show',
  hidesEmptyCategories: true,
  missingMs: 4000,
  texts: {
    noShapes: '暂无车型数据',
    noCategories: '暂无分类数据',
    noPlans: '该分类暂无方案数据',
    noLook: '请先选择方案',
  },
}

/** What every part of the editor works with. */
export interface PackageContext extends PlanContext {
  ask: Ask
}
