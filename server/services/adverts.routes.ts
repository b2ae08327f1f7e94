import { open, signedIn, text, type Routes } from '../core/api'
import { settings } from '../core/settings'
import { adverts } from './adverts'
import { qrPicture } from './qrCode'

const path = '/hmxAdvertisementManage/hmxAdvertisementManage'

const { feedback, news, mall, service } = settings.links

/** The codes on the contact and feedback pages, by their positions: one for each link that is set. */
const codes = Object.entries({ 1: feedback, 3: news, 4: mall, 6: service }).flatMap(([advertisingPositionId, link]) =>
  link ? { advertisingPositionId, picture: qrPicture(link) } : [],
)

export default {
  'GET /credentialFreeAdvertising/list': open(() => adverts.page({})),
  [`GET ${path}/list`]: signedIn(() => ({ records: codes, total: codes.length, pages: 1 })),
  [`GET ${path}/queryByAdvertisingPosition`]: signedIn(({ data }) =>
    codes.find((code) => code.advertisingPositionId === text(data.advertisingPositionId)),
  ),
} satisfies Routes
