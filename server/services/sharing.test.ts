/*
 * Tests sharing from the outside, through requests to a fresh business with one customer and one
 * goods: spreadsheets, pictures, stored options, applications for a merchant account and payment
 * orders. Most tests start with sell, which saves a delivery and returns its id. The merchant
 * account is part of the global settings, so tests that need one set it themselves and it is put
 * back after each test.
 */
import { billTypes } from '@rules/bill/numbers'
import type { TradeBill } from '@rules/bill/types'
import { inflateRawSync } from 'node:zlib'
import sharp from 'sharp'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { costData } from '../access/books'
import { storePicture } from '../core/files'
import { settings } from '../core/settings'
import { bill, createBusiness, line, phoneOf } from '../testing'

const excelExport = 'POST /documentsShare/documentsShare/excelExport'
const forms = '/hmxRequestForm/hmxRequestForm'
const orders = '/hmxShareOrderPaymentOrders/hmxShareOrderPaymentOrders'
const getConfig = 'GET /hmxOrderRecord/hmxOrderRecord/getConfig'
const addFromVnlc = 'POST /hmxjxcsharebill/hmxJxcShareBill/addFromVnlc'

let shop: ReturnType<typeof createBusiness>
let sell: (price: number, id?: string, more?: Partial<TradeBill>) => string
beforeEach(() => {
  shop = createBusiness()
  const [customer, goods] = [shop.addPartner('客户'), shop.addGoods('安装', { goodsNatureId: '2' })]
  const consent = { negativeInventory: true, compulsory: true }
  // Each delivery has 2 pieces, so a price of 5 makes a bill of 10. With an id, the existing bill
  // is saved again instead of a new one.
  sell = (price, id, more) =>
    shop.save(billTypes.delivery, bill(customer, [line(goods, 2, price)], { id, ...more }), consent).id
})

const { merchant } = settings
// Keeps the merchant from before the tests, since settings is shared by all of them.
afterEach(() => void (settings.merchant = merchant))
const setMerchant = (name = '测试商行') =>
  (settings.merchant = { name, number: '8001', link: 'https://pay.example/8001' })

/** The text of all files in a workbook, which is a ZIP archive. */
function contentOf(workbook: Buffer): string {
  // Every entry of a ZIP archive starts with this signature. Read as latin1, each byte is one
  // character, so the index of a match is also its offset in the buffer.
  const entries = [...workbook.toString('latin1').matchAll(/PK\x03\x04/g)]
  // The header of an entry has 30 fixed bytes, with the length of the file name at 26 and that of
  // the extra field at 28. With a name of 11 bytes and no extra field, the data starts at 41.
  const start = (at: number) => at + 30 + workbook.readUInt16LE(at + 26) + workbook.readUInt16LE(at + 28)
  // No end is needed, because inflating stops where the compressed stream ends.
  return entries.map(({ index }) => inflateRawSync(workbook.subarray(start(index)))).join('')
}

test('a shared spreadsheet contains names as text and amounts as numbers', async () => {
  // 200 serial numbers of 15 digits with blanks between them are 3199 characters, more than the
  // 2000 allowed for other texts. The last one ends in 299, which is looked for below to show that
  // nothing was cut off.
  const norms = Array.from({ length: 200 }, (_, index) => `860123456789${index + 100}`).join(' ')
  // The name looks like a formula, contains a tag and has a control character that XML forbids. It
  // has to arrive as escaped text with a blank in place of that character.
  const goodsList = [{ bianhao: 1, goodsCode: '007', goodsName: '=1+1<b>\u0007', allPrice: '1,234.50', norms }]
  // The avatar is a path that was never uploaded; the spreadsheet is made nevertheless.
  const sent = { id: sell(5), goodsList, allPrice: '1,234.50', allPriceChinese: '壹仟', clientAvatar: '/etc/passwd' }
  const content = contentOf(Buffer.from(await shop.ask(excelExport, sent), 'base64'))
  for (const part of ['>007<', '=1+1&lt;b&gt; <', '>合计金额：壹仟<', '860123456789299<'])
    expect(content).toContain(part)
  // A cell without a type attribute holds a number, so 1,234.50 must have become 1234.5.
  for (const cell of ['A5', 'H5', 'C13', 'H13'])
    expect(content).toMatch(new RegExp(`r="${cell}" s="\\d+"><v>(1|1234.5)</v>`))
  expect(content).not.toContain('<f>')
  // Printed pages are fitted to one page in width and as many as needed in height, and rows 1 to 4
  // are repeated on each.
  expect(content).toContain('fitToWidth="1" fitToHeight="0"')
  expect(content).toContain('localSheetId="0">Sheet1!$1:$4<')
})

test('a logo with so many pixels that it would take hundreds of MB is refused', async () => {
  // A progressive JPEG marks its frame header with the bytes FF C2, by which the size is found
  // below.
  const logo = await sharp({ create: { width: 9, height: 9, channels: 3, background: 'red' } })
    .jpeg({ progressive: true })
    .toBuffer()
  // Stores the logo anew on each call, so the second call sees the changed bytes. Being async, it
  // also turns an error thrown by storePicture into a rejection, as the last line expects.
  const share = async () => shop.ask(excelExport, { id: sell(5), clientAvatar: storePicture(logo) })
  expect(Buffer.from(await share(), 'base64').includes('.png')).toBe(true)
  // After the 2 bytes of the marker come 2 for a length and 1 for the precision, so the height is
  // at 5 and the width at 7. Both become 9000, which claims 81 million pixels in a tiny file.
  const size = logo.indexOf('\xff\xc2', 0, 'latin1') + 5
  for (const side of [0, 2]) logo.writeUInt16BE(9000, size + side)
  await expect(share()).rejects.toThrow('不能超过2500万像素')
})

// The first member may share deliveries but not see costs. The second sees costs and may share
// orders, which passes the general check, but not the delivery that is asked for.
test.each<[Record<string, string[]>, string]>([
  [{ 销售出库: ['view', 'share'] }, '未拥有成本价权限无法分享'],
  [{ 销售订单: ['view', 'share'], 销售出库: ['view'], [costData]: ['view'] }, '没有权限！'],
])('a member with only the permissions %j gets no spreadsheet', async (rights, refusal) => {
  await expect(shop.hire(rights).ask(excelExport, { id: sell(5) })).rejects.toThrow(refusal)
})

test('only pictures that were uploaded to this server can be downloaded', async () => {
  const request = 'GET /sys/common/getImageContentByUrl'
  const response = await phoneOf().fetch(request, { url: storePicture(Buffer.from('GIF89a')) })
  expect(await response.text()).toBe('GIF89a')
  // Neither an address elsewhere nor a path that climbs out of the folder of pictures may be read.
  for (const url of ['http://127.0.0.1/secret', '/api/files/../shared.db'])
    await expect(phoneOf().ask(request, { url })).rejects.toThrow('图片不存在')
})

test('when deliveries are shared together, the options are stored for each of them', async () => {
  const [first, second, other] = [sell(5), sell(6), sell(7)]
  // Several ids come as one text with commas, and the type may be a text or a number.
  const shared = await shop.ask(addFromVnlc, { orderId: `${first},${second}`, orderType: '6', clientMessage: true })
  expect(shared).toMatch(/shareId=\w{32}$/)
  expect(await shop.ask(getConfig, { orderId: second, orderType: 6 })).toMatchObject({ clientMessage: true })
  expect(await shop.ask(getConfig, { orderId: other, orderType: 6 })).toBeNull()
})

test('a business applies only once, and other refusals have a different code than a repeated application', async () => {
  const printed = vi.spyOn(console, 'log').mockImplementation(() => {})
  const apply = async (phone: string) => (await shop.send(`POST ${forms}/add`, { phone, requestType: 1 })).code
  // The incomplete number is refused with 400, the first complete one is accepted, and its
  // repetition gets 500. Only the accepted one is printed to the console, hence the single call
  // below.
  expect([await apply('139'), await apply('13900000001'), await apply('13900000001')]).toEqual([400, 200, 500])
  expect(await shop.ask(`GET ${forms}/accountInfo`)).toEqual([{ requestType: 1 }])
  expect(printed).toHaveBeenCalledOnce()
  printed.mockRestore()
})

test('only the business with a merchant account can collect payments by QR code', async () => {
  const check = (sellerId: string) => shop.ask(`GET ${forms}/checkSellerExists`, { sellerId, sellerName: '测试商行' })
  const order = { orderId: sell(5), orderType: 6, orderMoney: 10 }
  const withCode = { ...order, showPaymentQrCode: true, merchantName: '测试商行', merchantNumber: '8001' }
  // The number is still 8001, so it is the name alone that differs here.
  setMerchant('别家')
  expect((await check('8001')).message).toMatch('没有接入收款服务')
  await expect(shop.ask(`POST ${orders}/add`, order)).rejects.toThrow('没有接入收款服务')
  await expect(shop.ask(addFromVnlc, withCode)).rejects.toThrow('商户号未通过核对')

  setMerchant()
  expect([await check('8001'), await check('8002')]).toEqual([1, { matchStatus: 0 }])
  expect((await shop.ask(`GET ${forms}/accountInfo`))[0].qrCode).toMatch(/^data:image/)
  // The request that was refused above now passes, as name and number both match.
  await shop.ask(addFromVnlc, withCode)
})

test('a payment order asks for what is owed, and counts only while that is unchanged', async () => {
  setMerchant()
  const order = { orderId: sell(5), orderType: 6 }
  const exists = () => shop.ask(`GET ${orders}/orderPaymentStatus`, order)
  await expect(shop.ask(`POST ${orders}/add`, { ...order, orderMoney: 1 })).rejects.toThrow('金额与单据不符')
  await shop.ask(`POST ${orders}/add`, { ...order, orderMoney: 10 })
  expect(await exists()).toBe(true)
  // Saves the same delivery with 4 already paid, so that 6 of the 10 are owed. The order for 10 no
  // longer counts, and a new one must ask for 6.
  sell(5, order.orderId, { paid: 4, accounts: [{ bankId: '1', bankName: '', price: 4 }] })
  expect(await exists()).toBe(false)
  await expect(shop.ask(`POST ${orders}/add`, { ...order, orderMoney: 10 })).rejects.toThrow('金额与单据不符')
  await shop.ask(`POST ${orders}/add`, { ...order, orderMoney: 6 })
  expect(await exists()).toBe(true)
})
