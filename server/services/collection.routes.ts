/*
 * Stores applications for a collection code or a mall, and payment orders for bills on which the
 * partner pays. Much depends on merchantOfBook: with an account, its link is shown as a QR code
 * and payment orders can be added; without one, they are refused. A payment order belongs to a
 * bill by id and amount, so it no longer matches once the bill owes a different sum.
 */
import { billTypes } from '@rules/bill/numbers'
import { randomBytes } from 'node:crypto'
import { mayInSomeBill } from '../access/books'
import { billFor } from '../bills/bill/access'
import { allowedIf, anyMember, Refusal, text, type Call, type Routes } from '../core/api'
import { collection } from '../core/collection'
import { field, read } from '../core/input'
import { now } from '../core/time'
import { isMerchant, merchantOfBook } from './merchant'
import { qrPicture } from './qrCode'

/** Requests to collect payments by QR code: applications for such a code, and payment orders for shared bills. */

const formsPath = '/hmxRequestForm/hmxRequestForm'
const ordersPath = '/hmxShareOrderPaymentOrders/hmxShareOrderPaymentOrders'

const noProvider = '本地服务器没有接入收款服务'
const [collectionCode, mall] = [1, 2] as const

const applications = collection<{ requestType: number; phone: string; createTime: string }>('service_application', [
  'requestType',
])
const paymentOrders = collection<{ orderId: string; orderNumber: string; orderMoney: number }>('payment_order', [
  'orderId',
])

const application = { phone: field.text('手机号'), requestType: field.oneOf('申请类型', [collectionCode, mall]) }

/**
 * The permission is checked in here and not with allowedIf, so that its refusal also gets the code
 * 400.
 */
function readApplication({ data, member }: Call) {
  try {
    if (!mayInSomeBill(member, 'enter', 'share')) throw new Refusal('没有权限！')
    const sent = read(application, data)
    if (!/^1\d{10}$/.test(sent.phone)) throw new Refusal('请输入正确的手机号')
    return sent
  } catch (error) {
    // For this request, the page takes the default code 500 for "already applied", so other refusals need another code.
    throw error instanceof Refusal ? new Refusal(error.message, 400) : error
  }
}

/**
 * The refusal of a second application for the same requestType is thrown outside readApplication,
 * and so keeps the default code that the page expects for it.
 */
function apply(call: Call) {
  const sent = readApplication(call)
  if (applications.first({ requestType: sent.requestType })) throw new Refusal('您已提交过申请')
  applications.add({ ...sent, createTime: now() })
  const service = sent.requestType === mall ? 'a mall' : 'a collection code'
  console.log(`${call.book.companyName} (${sent.phone}) applies for ${service}`)
  return { note: `${noProvider}：申请只告知服务器的管理员，不会转给客服。` }
}

/**
 * The collection code of the merchant comes first, then the type of each application without its
 * phone number. Type 1 can appear twice, once with qrCode and once without.
 */
function accountInfo() {
  const link = merchantOfBook()?.link
  const collectionAccount = link ? [{ requestType: collectionCode, qrCode: qrPicture(link) }] : []
  return [...collectionAccount, ...applications.find().map(({ requestType }) => ({ requestType }))]
}

/**
 * The answer has three forms: a message if the book has no merchant account, 1 if both name and
 * number match, and matchStatus 0 otherwise.
 */
function checkSellerExists({ data }: Call) {
  const { sellerId, sellerName } = read({ sellerId: field.text('商户号'), sellerName: field.text('商户名称') }, data)
  if (!merchantOfBook()) return { message: `${noProvider}，无法核对商户号` }
  return isMerchant(sellerName, sellerId) ? 1 : { matchStatus: 0 }
}

/** The bills on which the partner pays. */
const payable = field.oneOf('单据类型', [
  billTypes.purchaseReturn,
  billTypes.purchaseExchange,
  billTypes.delivery,
  billTypes.salesExchange,
])
/**
 * The type is checked against payable before the bill is looked up, so other bills do not get this
 * far.
 */
const billToPay = (call: Call) => billFor(call, 'share', text(call.data.orderId), [payable(call.data.orderType)])

/** The payment order of a bill. It counts only while the bill still owes its amount. */
const paymentOrderOf = ({ id, owed }: { id: string; owed: number }) =>
  paymentOrders.find({ orderId: id }).find(({ orderMoney }) => orderMoney === owed)

/**
 * The sent amount must equal what the stored bill owes, which refuses a page with unsaved or
 * outdated figures. Repeating the request returns the existing order with its number. If a bill
 * owes 300 and later 200, the order for 300 stays stored but is not found, and a second one for
 * 200 is added.
 */
function addPaymentOrder(call: Call) {
  const bill = billToPay(call)
  if (!merchantOfBook()) throw new Refusal(noProvider)
  if (field.money('金额')(call.data.orderMoney) !== bill.owed) throw new Refusal('金额与单据不符，请先保存单据')
  const orderNumber = randomBytes(12).toString('hex')
  return paymentOrderOf(bill) ?? paymentOrders.add({ orderId: bill.id, orderNumber, orderMoney: bill.owed })
}

/**
 * Sharing is enough for payment orders, whereas an application also needs the right to enter
 * bills.
 */
const mayShare = ({ member }: Call) => mayInSomeBill(member, 'share')

export default {
  [`GET ${formsPath}/accountInfo`]: anyMember(accountInfo),
  [`POST ${formsPath}/add`]: anyMember(apply),
  [`GET ${formsPath}/checkSellerExists`]: allowedIf(mayShare, checkSellerExists),
  [`GET ${formsPath}/getAuditStatusByAccountBookId`]: anyMember(() => Boolean(merchantOfBook())),
  'GET /hmxBank/hmxBank/existOnlinePaymentCollectionBank': anyMember(() => Boolean(merchantOfBook())),
  [`GET ${ordersPath}/orderPaymentStatus`]: allowedIf(mayShare, (call) => Boolean(paymentOrderOf(billToPay(call)))),
  [`POST ${ordersPath}/add`]: allowedIf(mayShare, addPaymentOrder),
} satisfies Routes
