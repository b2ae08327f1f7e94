/*
 * Lets members share bills as a spreadsheet or through a link, and keeps the options of the shared
 * page for each bill. Sharing passes two checks: mayShare asks for the right in some kind of bill,
 * then billFor or headFor asks for it for the very bills requested. Both requests that store
 * options go through storeOptions, which checks everything before it replaces anything. Only the
 * download of pictures is open to everyone.
 */
import { billKinds } from '@rules/bill/kinds'
import { sharedColumns, sharedTexts, sharedTypes, type SharedBill } from '@rules/bill/shared'
import { randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { mayInSomeBill, seesCosts } from '../access/books'
import { billFor, headFor } from '../bills/bill/access'
import { allowedIf, open, Refusal, Success, text, type Call, type Routes } from '../core/api'
import { collection } from '../core/collection'
import { findPicture, storePicture, storedPicture } from '../core/files'
import { field, read, type Read } from '../core/input'
import { readInOtherThread } from '../core/longWork'
import { writeBillWorkbook } from './billWorkbook'
import { isMerchant } from './merchant'

/** Requests to share bills with a partner: as a spreadsheet, or by a link to a page, whose options are stored here. */

const mayShare = ({ member }: Call) => mayInSomeBill(member, 'share')

const texts = (names: readonly string[]) =>
  Object.fromEntries(names.map((name) => [name, field.text('单据内容', 2000)]))
/**
 * norms stands after the spread, because a column of that name would otherwise bring back the
 * limit of 2000.
 */
const line = {
  ...texts(sharedColumns.map((column) => column.field)),
  // With all serial numbers of the line.
  norms: field.text('规格型号', 400_000),
}
const lines = field.list('商品明细', field.record('商品', line))
const sharedBill = { ...texts(sharedTexts), goodsList: lines, goodsList1: lines }

/**
 * The stored bill decides only whether the member may share it and whether it is a return. The
 * contents of the spreadsheet come from the request, which is why they are read through
 * sharedBill. The result is the workbook in base64.
 */
async function excelExport(call: Call) {
  const kind = billKinds[billFor(call, 'share', text(call.data.id), sharedTypes).kind]
  if (!seesCosts(call.member)) throw new Refusal('未拥有成本价权限无法分享')
  readInOtherThread()
  const bill = read(sharedBill, call.data) as SharedBill
  return (await writeBillWorkbook(bill, Boolean(kind.returned), findPicture(bill.clientAvatar))).toString('base64')
}

const options = {
  showTotalMountOwned: field.flag('显示累计欠款'),
  clientMessage: field.flag('让客户留言'),
  clientConfirm: field.flag('请客户确认信息'),
  showPaymentQrCode: field.flag('显示收款码'),
  showMiniProgramQrCode: field.flag('显示小程序商城二维码'),
  merchantName: field.text('商户名称', 100),
  merchantNumber: field.text('商户号', 100),
  miniProgramQrCode: field.text('小程序商城码'),
}

/** Bills that were shared together have the same `shareId`. */
const shareSettings = collection<Read<typeof options> & { orderId: string; shareId?: string }>('share_setting', [
  'orderId',
])

function readOptions(sent: unknown) {
  const shareOptions = field.record('分享设置', options)(sent)
  // The result of storedPicture is dropped; the call is there to refuse a picture that is not
  // stored here. It also runs if only the flag is set, so the code cannot be shown without a
  // picture.
  if (shareOptions.miniProgramQrCode || shareOptions.showMiniProgramQrCode)
    storedPicture(shareOptions.miniProgramQrCode)
  // A payment code is accepted only if name and number together belong to the merchant.
  if (shareOptions.showPaymentQrCode && !isMerchant(shareOptions.merchantName, shareOptions.merchantNumber))
    throw new Refusal('商户号未通过核对，无法显示收款码')
  return shareOptions
}

const mostBills = 1000
const billIds = field.required(field.list('单据', field.text('单据'), mostBills), '请选择要分享的单据')

function requestedBills(call: Call) {
  const kind = field.oneOf('单据类型', sharedTypes)(call.data.orderType)
  // The Set drops repeated ids, so that storeOptions adds one entry per bill. Each id is checked
  // on its own, and one refusal ends the whole request.
  return [...new Set(billIds(call.data.orderId))].map((id) => headFor(call, 'share', id, [kind]))
}

function storeOptions(call: Call, sent: unknown, shareId?: string): void {
  const bills = requestedBills(call)
  const shareOptions = readOptions(sent)
  // Comes after both checks, so a refused request leaves the earlier options as they were.
  // Removing before adding keeps one entry per bill.
  shareSettings.remove({ orderId: bills.map(({ id }) => id) })
  for (const { id } of bills) shareSettings.add({ ...shareOptions, orderId: id, shareId })
}

function addFromVnlc(call: Call) {
  // 16 random bytes give 32 hexadecimal digits, which all bills of this request share.
  const shareId = randomBytes(16).toString('hex')
  storeOptions(call, call.data, shareId)
  return `shareId=${shareId}`
}

export default {
  'POST /documentsShare/documentsShare/excelExport': allowedIf(mayShare, excelExport),
  'GET /hmxOrderRecord/hmxOrderRecord/getConfig': allowedIf(mayShare, (call) =>
    shareSettings.first({ orderId: requestedBills(call)[0].id }),
  ),
  'POST /hmxOrderRecord/hmxOrderRecord/editConfig': allowedIf(mayShare, (call) =>
    storeOptions(call, call.data.hmxShareOrderConfig),
  ),
  'POST /hmxjxcsharebill/hmxJxcShareBill/addFromVnlc': allowedIf(mayShare, addFromVnlc),
  'POST /sys/common/uploadQrCode': allowedIf(
    mayShare,
    ({ files, book }) => new Success(storePicture(files?.[0], book.id)),
  ),
  'GET /sys/common/getImageContentByUrl': open(({ data }) => new Response(readFileSync(storedPicture(text(data.url))))),
} satisfies Routes
