import { selectedItem } from '@/editor/cascade'
import type { EditorList } from '@/features/share/editorLists'
import { listRow } from '@/features/share/listRows'
import type { DesignerPart } from './useDesigner'

/** The price of a bottom depends on its texture, that of all other parts on their material. */
const priceOf = ({ area, applied }: DesignerPart) =>
  selectedItem(area.named === 'dc' ? applied.texture : applied.material)?.price

/** The list of the mat, with one row of five cells for each part. */
export function designerList(parts: DesignerPart[], total: number): EditorList {
  const rows = parts.flatMap((part) => {
    const { area, applied, layer } = part
    if (!layer) return []
    const price = priceOf(part)
    const named = {
      attr_name3: area.named,
      attr_title3: area.title,
      attr_title4: selectedItem(applied.material)?.title,
      attr_title5: selectedItem(applied.color)?.title,
      attr_title7: selectedItem(applied.texture)?.title,
      price: Number(price) > 0 ? price : null,
    }
    const cells = ['texture', 'material', 'color', 'priceColumn', 'noTextureColumn'] as const
    return [listRow(named, { cells, hasBareLabels: true }, '脚垫')]
  })
  return { line: '脚垫', groups: [{ rows }], ...(total > 0 && { total: `参考价：￥${total}` }) }
}
