interface SortQuery {
  trunkShow?: unknown
  pmShow?: unknown
  footShow?: unknown
}

const MAT_TYPES = [
  { name: '360jd', title: '360脚垫', cover: 'appimg/v2pb_360jd.jpg', key: 'footShow' },
  { name: 'pmjd', title: '平面脚垫', cover: 'appimg/v2pb_pmjd.jpg', key: 'pmShow' },
  { name: 'wxd', title: '尾箱垫', cover: 'appimg/v2pb_wxd.jpg', key: 'trunkShow' },
] as const

/** Floor mats are offered unless their query value is 0, trunk mats only if theirs is 1. */
export const matTypes = (query: SortQuery) =>
  MAT_TYPES.filter(({ key }) =>
    key === 'trunkShow' ? Number(query[key]) === 1 : query[key] === undefined || Number(query[key]) !== 0,
  )
