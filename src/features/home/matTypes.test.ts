/*
 * Checks that floor mats are offered by default, trunk mats only on request, and text works like
 * numbers.
 */
import { expect, test } from 'vitest'
import { matTypes } from './matTypes'

test.each([
  [{}, ['360jd', 'pmjd']],
  [{ trunkShow: '1' }, ['360jd', 'pmjd', 'wxd']],
  [{ trunkShow: 1, pmShow: '0', footShow: '' }, ['wxd']],
  [{ trunkShow: '0', pmShow: '1' }, ['360jd', 'pmjd']],
])('%j offers %j', (query, names) => {
  expect(matTypes(query).map(({ name }) => name)).toEqual(names)
})
