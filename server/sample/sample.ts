import { randomBytes } from 'node:crypto'
import { getJp } from '@rules/pinyin'
import { books, createBook, currentBook, membership } from '../access/books'
import { transaction, withinBook } from '../core/database'
import { daysAgo } from '../core/time'
import { addCloudPrinter } from '../services/cloudPrinters'
import { notices } from '../services/notices'
import { openBook } from '../records/openings'
import { sampleAttributes } from './attributes'
import { sampleBarcodeLibrary } from './barcodeLibrary'
import { sampleBills, sampleDays } from './days'
import { sampleCarriers } from './carriers'
import { goodsNames, sampleGoods } from './goods'
import { sampleMoneyAccounts } from './moneyAccounts'
import { sampleOpenings } from './openings'
import { samplePartnerCodes } from './partnerCodes'
import { partnerNames, samplePartners } from './partners'
import { sampleAdvert, sampleShop } from './shop'
import { sampleStaff } from './staff'
import { sampleWarehouses } from './warehouses'
import { sampleWarnings } from './warnings'
import { settings } from '../core/settings'
import { hashPassword, isAllowedPassword, users, type User } from '../access/users'
import type { Stored } from '../core/collection'

/** Creates the sample business when the server starts with an empty data folder. */

export const ownerPhone = '13800000000'

/** The pinyin initials of names. Loading the table is slow and asynchronous, so this runs before the transaction. */
const initialsOf = async (names: string[]) =>
  new Map(await Promise.all(names.map(async (name) => [name, await getJp(name)] as const)))

/** Whether the sample business is still to be created, but with a password that the sign-in page refuses. */
export const needsOtherPassword = () =>
  Boolean(settings.samplePassword && !isAllowedPassword(settings.samplePassword) && !users.first({}))

/** Creates the sample business, and returns the password of its users. If there are users already, it does nothing. */
export async function createSample(): Promise<string | undefined> {
  if (users.first({})) return undefined
  const password = settings.samplePassword || randomBytes(6).toString('base64url')
  const [hash, initials] = await Promise.all([hashPassword(password), initialsOf([...goodsNames(), ...partnerNames])])
  // In one transaction, so that after an interrupted start the next one creates the sample from the beginning.
  transaction(() => createBusiness(hash, initials))
  return password
}

function createBusiness(password: string, initials: Map<string, string>): void {
  const owner = users.add({ phone: ownerPhone, realname: '林晓青', password })

  const shop = createBook('青禾五金批发', owner)
  const branch = createBook('青禾五金城南店', owner)
  books.change(shop.id, { address: '杭州市西湖区文三路18号', phoneNumber: '0571-88000018' })
  books.change(branch.id, { address: '杭州市滨江区江南大道66号', phoneNumber: '0571-88000066' })
  withinBook(branch.id, () => openBook(currentBook(), 2, daysAgo(60)))
  users.change(owner.id, { accountBookId: shop.id })
  withinBook(shop.id, () => fillShop(users.get(owner.id)!, initials))
  sampleBarcodeLibrary()
  sampleNotices()
  sampleAdvert(shop.id)
}

function fillShop(owner: User & Stored, initials: Map<string, string>): void {
  const shop = currentBook()
  const call = { data: {}, body: undefined, token: '', user: owner, book: shop, member: membership(owner.id, shop.id)! }
  sampleStaff(owner)
  samplePartners(initials)
  sampleCarriers()
  sampleWarehouses(owner.phone)
  sampleMoneyAccounts()
  addCloudPrinter({ brand: '示例', name: '仓库打印机（示例）', deviceId: 'SAMPLE01', checkCode: '0000' })
  sampleGoods(call, sampleAttributes(), initials)
  sampleShop()
  samplePartnerCodes()
  sampleOpenings(`${daysAgo(sampleDays)} 08:30:00`)
  const book = openBook(shop, 1, daysAgo(sampleDays))
  sampleBills({ ...call, book })
  sampleWarnings()
}

function sampleNotices(): void {
  const addNotice = (msgCategory: 1 | 2, days: number, titile: string, msgAbstract: string, msgContent: string) =>
    notices.add({ msgCategory, userId: '', titile, msgAbstract, msgContent, sendTime: `${daysAgo(days)} 09:00:00` })
  addNotice(
    1,
    20,
    '首页应用可以自己排列',
    '把常用的功能放到首页',
    '<p>在<b>我的应用</b>里点“管理”，最多可选 12 个。</p>',
  )
  addNotice(
    1,
    5,
    '扫码枪可以直接录入商品',
    '连接手机后即扫即录',
    '<p>把扫码枪连接到手机，在开单页面扫描商品条形码即可。</p>',
  )
  addNotice(2, 2, '欢迎使用', '从首页中间的按钮开始开单', '点击屏幕下方中间的加号，可以直接开始采购或销售单据。')
  addNotice(2, 1, '请及时备份数据', '数据保存在启动服务器的文件夹中', '请定期复制数据文件夹，以免电脑损坏时丢失账目。')
}
