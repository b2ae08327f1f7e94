/*
 * Gives the sample shop a store address and a visit history, and one account book an
 * advertisement.
 */
import { setParameter } from '../access/books'
import { timeOf } from '../core/time'
import { adverts } from '../services/adverts'
import { noteVisit } from '../services/shop'

const visitors = ['陈师傅', '水电老周', '小何装修', '王工', '物业小李', '阿强', '木工老赵']
const visits = 40
const hour = 3600_000

export function sampleShop(): void {
  setParameter('store', 'https://shop.example/qinghe')
  for (let visit = 0; visit < visits; visit++) {
    // The gaps grow with the square: visit 0 is now, visit 1 about 32 minutes ago, visit 39 almost
    // 34 days ago. Steps of 3 through 7 names reach them all.
    const time = timeOf(Date.now() - visit ** 2 * 0.53 * hour)
    noteVisit(visitors[(visit * 3) % visitors.length], time)
  }
}

/** An advertisement that is only shown in the sample account book. */
export function sampleAdvert(accountBookId: string): void {
  const [picture, skipPicture] = ['/static/images/advert.png', '/static/images/advert-steps.png']
  adverts.add({ accountBookId, showType: 3, showTime: 3, picture, skipType: 2, skipPicture })
}
