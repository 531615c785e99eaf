import { defineTiles } from '../tile'

/** Tiles for pages that an ordinary shop's menu doesn't have. */
export default defineTiles({
  case: {
    isRare: true,
    position: 90,
    title: '改装案例',
    subtitle: '看看别人的车',
    photo: 'uploads/images/cover/scene/1010101_cockpit_800x500.jpg',
    link: '/pages/v2/caseDetails?id=1',
  },
  caseShare: {
    isRare: true,
    position: 91,
    title: '分享案例',
    subtitle: '海报与二维码',
    photo: 'uploads/images/cover/scene/1110101_rear_800x500.jpg',
    link: '/pages/v2/schemeDetails?id=2',
  },
  download: {
    isRare: true,
    position: 92,
    title: '数据下载',
    subtitle: '方案图片存入本机',
    photo: 'uploads/images/cover/scene/1010103_seats_800x500.jpg',
    link: '/pages/v2/plansDownload?type=2&type_id=1',
  },
})
