/** Levels of the attribute tree: the values of `need_attr_type`, and the numbers in fields such as `attr_id4`. */
export const ATTR = { view: 2, part: 3, material: 4, color: 5, pattern: 6, texture: 7, angle: 8 } as const
export type AttrLevel = (typeof ATTR)[keyof typeof ATTR]
/** The surface of a part is stored as a material or, for the bottom of a mat, as a texture. */
export type MaterialLevel = typeof ATTR.material | typeof ATTR.texture

const attributeTypes = ['style', 'view', 'body', 'material', 'color', 'pattern', 'texture'] as const

/** Name of an attribute level in requests. Levels count from 1. */
export const typeIdToType = (id: number | string) => attributeTypes[Number(id) - 1]
