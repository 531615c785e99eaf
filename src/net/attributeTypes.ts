const attributeTypes = ['style', 'view', 'body', 'material', 'color', 'pattern', 'texture'] as const

/** The name of an attribute's level, as requests write it; levels count from 1. */
export const typeIdToType = (id: number | string) => attributeTypes[Number(id) - 1]
