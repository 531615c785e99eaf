/*
 * Runs one item through `layerNameParts` and `layerName` and compares the whole file name for
 * different options.
 */
import { expect, test } from 'vitest'
import { layerNameParts, layerName } from './layerName'

/**
 * A level whose field is null or absent still gets a key in the parts, so `dropEmpty: false` can
 * keep its place.
 */
const item = {
  attr_name2: 'qp',
  attr_name3: 'zt',
  attr_name4: '真皮 A',
  attr_name5: 'hei',
  attr_name7: null,
  attr_name8: 'cm',
}

test.each([
  ['levels are joined in the order of the file names, without the angle', {}, 'zd-a b-plan-qp-zt-真皮 A-hei'],
  [
    'levels are encoded, slugs are not',
    { encode: true, suffix: '.png' },
    'zd-a b-plan-qp-zt-%E7%9C%9F%E7%9A%AE%20A-hei.png',
  ],
  [
    'with `dropEmpty: false` an empty level keeps its place',
    { dropEmpty: false },
    'zd-a b-plan-qp-zt--真皮 A--hei',
  ],
])('%s', (_, options, name) => {
  expect(layerName(['zd', 'a b', 'plan'], layerNameParts(item), options)).toBe(name)
})
