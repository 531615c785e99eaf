import { defineTiles } from '../tile'

/** Pages that no menu of an ordinary shop opens. */
export default defineTiles({
  case: {
    isRare: true,
    place: 90,
    title: '改装案例',
    line: '看看别人的车',
    photo: 'uploads/images/cover/scene/1010101_cockpit_800x500.jpg',
    link: '/pages/v2/caseDetails?id=1',
  },
  caseShare: {
    isRare: true,
    place: 91,
    title: '分享案例',
    line: '海报与二维码',
    photo: 'uploads/images/cover/scene/1110101_rear_800x500.jpg',
    link: '/pages/v2/schemeDetails?id=2',
  },
  download: {
    isRare: true,
    place: 92,
    title: '数据下载',
    line: '方案图片存入本机',
    photo: 'uploads/images/cover/scene/1010103_seats_800x500.jpg',
    link: '/pages/v2/plansDownload?type=2&type_id=1',
  },
})
