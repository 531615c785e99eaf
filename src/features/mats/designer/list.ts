import { chosenOf } from '@/editor/choices'
import type { EditorList } from '@/features/share/editorLists'
import { listRow } from '@/features/share/listRows'
import type { DesignerPart } from './useDesigner'

/** A bottom is priced by its texture, every other part by its material. */
const priceOf = ({ area, worn }: DesignerPart) =>
  chosenOf(area.named === 'dc' ? worn.texture : worn.material)?.price

/** What the car wears, one row of five cells for each part. */
export function designerList(parts: DesignerPart[], total: number): EditorList {
  const rows = parts.flatMap((part) => {
    const { area, worn, layer } = part
    if (!layer) return []
    const price = priceOf(part)
    const named = {
      attr_name3: area.named,
      attr_title3: area.title,
      attr_title4: chosenOf(worn.material)?.title,
      attr_title5: chosenOf(worn.colour)?.title,
      attr_title7: chosenOf(worn.texture)?.title,
      price: Number(price) > 0 ? price : null,
    }
    const cells = ['texture', 'material', 'colour', 'priceColumn', 'noTextureColumn'] as const
    return [listRow(named, { cells, hasBareLabels: true }, '脚垫')]
  })
  return { line: '脚垫', groups: [{ rows }], ...(total > 0 && { total: `参考价：￥${total}` }) }
}
