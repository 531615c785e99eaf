interface SortQuery {
  trunkShow?: unknown
  pmShow?: unknown
  footShow?: unknown
}

const FOOT_SORTS = [
  { name: '360jd', title: '360脚垫', cover: 'appimg/v2pb_360jd.jpg', key: 'footShow' },
  { name: 'pmjd', title: '平面脚垫', cover: 'appimg/v2pb_pmjd.jpg', key: 'pmShow' },
  { name: 'wxd', title: '尾箱垫', cover: 'appimg/v2pb_wxd.jpg', key: 'trunkShow' },
] as const

/** Mats are offered unless the opener says 0, trunk mats only when it says 1. */
export const footSorts = (query: SortQuery) =>
  FOOT_SORTS.filter(({ key }) =>
    key === 'trunkShow' ? Number(query[key]) === 1 : query[key] === undefined || Number(query[key]) !== 0,
  )
