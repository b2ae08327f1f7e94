import { open, signedIn, text, type Routes } from '../core/api'
import { settings } from '../core/settings'
import { adverts } from './adverts'
import { qrPicture } from './qrCode'

const path = '/hmxAdvertisementManage/hmxAdvertisementManage'

const { feedback, news, mall, service } = settings.links

/** The QR codes on the contact and feedback pages, each with its position. Links without a setting have none. */
const qrCodes = Object.entries({ 1: feedback, 3: news, 4: mall, 6: service }).flatMap(
  ([advertisingPositionId, link]) => (link ? { advertisingPositionId, picture: qrPicture(link) } : []),
)

export default {
  'GET /credentialFreeAdvertising/list': open(() => adverts.page({})),
  [`GET ${path}/list`]: signedIn(() => ({ records: qrCodes, total: qrCodes.length, pages: 1 })),
  [`GET ${path}/queryByAdvertisingPosition`]: signedIn(({ data }) =>
    qrCodes.find((qrCode) => qrCode.advertisingPositionId === text(data.advertisingPositionId)),
  ),
} satisfies Routes
