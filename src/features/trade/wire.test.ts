/*
 * Reads server replies into bills, changes a quantity, and checks the save request written from
 * them. This shows that ids and unknown fields survive the round trip while the amounts are
 * computed anew. The fixtures are pieces of a reply that the tests combine for a delivery, a
 * purchase return, an order and an exchange. Storage has to be filled before each test, since the
 * account book and the document types come from there.
 */
import { record, records, type Wire } from '@/features/bill/wire'
import { changeLine } from '@/features/lines/billLine'
import { storage } from '@/platform/storage'
import { beforeEach, expect, test } from 'vitest'
import { readTrade, writeTrade } from './wire'

/** The replies are those of another server: they lack the fields that only the server of this application adds. */

beforeEach(() => {
  storage.set('account_book_id', 'B')
  const kinds = { 销售出库单: '6', 采购退货单: '3', 采购订单: '1', 销售换货单: '8' }
  storage.set('sysAllDictItems', { document_type: Object.entries(kinds).map(([text, value]) => ({ text, value })) })
})

/**
 * The line below names its unit only by its text. The id 'u2' in the saved delivery has to be
 * found through this list.
 */
const units = [
  { id: 'u1', unit: '件', scale: 1 },
  { id: 'u2', unit: '箱', scale: 12 },
]
/**
 * Amounts arrive partly as text and partly as numbers, and both must be read alike.
 */
const prices = { discountRate: 100, discountUnitPrice: '50.00', taxRate: 0, taxUnitPrice: '50.00', taxPrice: 0 }
const line = (more: Wire) => ({
  id: 'l1',
  goodsId: 'g',
  goodsName: null,
  goodsId_dictText: '工装',
  number: '2.00',
  unit: '箱',
  unitScale: 12,
  goodsManyNorms: units,
  hmxStorehouseId: 'w',
  goodsPrice: 50,
  allPrice: '100.00',
  costPrice: 3,
  baseUnit: 'b',
  serialNumberList: null,
  createBy: 'admin',
  ...prices,
  ...more,
})
const head = {
  id: 'h',
  orderNumber: 'N1',
  hmxCompanyId: 'c',
  hmxCompanyId_dictText: '甲',
  sysUserId: 's',
  remark: null,
}
/**
 * The record and its share have different ids, so a mix-up would show. Orders and refunds pass a
 * negative price.
 */
const money = (price: number) => ({
  id: 'm',
  orderId: 'h',
  hmxCollectionPayInfoList: [{ id: 'r', orderId: 'h', bankId: 'a', bankName: '现金', price }],
})
const carriage = { expressStatus: '0', expressPayStatus: '1', hmxExpressId: 'e', expressNumber: 'SF', expressPrice: 12 }
/**
 * Each record has an id of its own, because all four must return to their own places in the
 * request.
 */
const carrierRecords = {
  expressCollectionPayPage: { id: 'x32' },
  hmxExpressDetailVo: {
    hmxExpressDetail: { id: 'xd', orderId: 'h' },
    collectionPayPage: {
      id: 'x34',
      orderId: 'h',
      hmxCollectionPayInfoList: [{ id: 'xr', bankId: 'a2', bankName: '银行', price: 12 }],
    },
  },
}

/** The save request after the bill was read from the reply and the quantity of its first line raised by 1. */
function resaved(type: number, reply: Wire, consent = {}) {
  const bill = readTrade(type, reply)
  // Goes through changeLine, so the amount follows: 3 * 50 = 150 instead of 100.
  changeLine(bill.lines[0], { number: bill.lines[0].number + 1 })
  // The detour through JSON drops undefined fields, which leaves just what would be sent.
  return JSON.parse(JSON.stringify(writeTrade(type, bill, consent)))
}

test('saving a delivery sends back its colours, serial numbers, price and the ids of all its records', () => {
  // Size M has a quantity of 0 and must not be sent. The expected list has one entry, and
  // toMatchObject compares the length of arrays.
  const sizeList = [
    { sizeId: 'L', number: 2, useNumber: 9, id: 'cell' },
    { sizeId: 'M', number: 0 },
  ]
  // On a delivery, isGive '1' marks a line that is charged. The second line is a gift: it has no
  // isGive, but its isGift '0' is sent back as isGive '0', too.
  const lines = [
    line({
      attributeGoodsResponse: [{ id: 'g', attributeList: [{ colorId: 'red', sizeList }] }],
      isGive: '1',
      deliverNumber: 0,
      notDeliverNumber: 2,
    }),
    line({ id: 'l2', specialFunctionType: '2', serialNumberId: 's1,s2', isGift: '0', allPrice: 0 }),
  ]
  const reply = {
    saleStorehouseOrderPage: {
      ...head,
      ...carriage,
      orderStatus: 0,
      status: 0,
      outTime: '2024-03-01',
      isReplacementOrder: '0',
      hmxOutStorehouseId: 'w',
      orderDiscountPrice: '10.00',
      collectionPrice: 40,
      expressPayPrice: '50.00',
      callType: '5',
      invoiceType: '2',
      hmxSaleStorehouseOrderInfoList: lines,
    },
    collectionPayPage: money(40),
    ...carrierRecords,
  }
  const ofBook = { hmxAccountBookId: 'B' }
  // The amounts are 150 - 10 = 140 due, 140 - 50 = 90 as the balance beside the carrier, and 140 -
  // 40 - 50 = 50 still owed. The consent given here appears as compulsoryCredit and
  // negativeInventory in the head, and as compulsory on the line. The open quantity rises with the
  // quantity, from 2 to 3.
  expect(resaved(6, reply, { compulsory: true, negativeInventory: true })).toMatchObject({
    saleStorehouseOrderPage: {
      ...ofBook,
      ...carriage,
      id: 'h',
      orderType: '6',
      orderStatus: '0',
      isReplacementOrder: '0',
      invoiceType: '2',
      callType: '5',
      hmxExpressDetailId: 'x32',
      hmxOutStorehouseId: 'w',
      summary: '[工装,3.00箱];[工装,2.00箱]',
      allPrice: 150,
      receivablePrice: 140,
      owePrice: 50,
      closingStatus: '1',
      compulsoryCredit: '0',
      negativeInventory: '1',
      hmxSaleStorehouseOrderInfoList: [
        {
          ...ofBook,
          id: 'l1',
          createBy: 'admin',
          unit_id: 'u2',
          goodsPrice: 50,
          allPrice: 150,
          costPrice: 3,
          baseUnit: 'b',
          isGive: '1',
          compulsory: '1',
          saleOrderType: '2',
          notDeliverNumber: 3,
          attributeOrderInfoRequest: [
            { id: 'cell', mainId: 'h', accountBookId: 'B', orderType: '6', outStoreId: 'w', outNumber: 2, price: 50 },
          ],
        },
        { serialNumberId: 's1,s2', isGive: '0', isGift: '0', allPrice: 0 },
      ],
    },
    collectionPayPage: {
      id: 'm',
      orderId: 'h',
      isDeposit: 1,
      payType: 1,
      price: 40,
      balance: 90,
      status: '1',
      companyId: 'c',
      documentsType: '6',
      hmxCollectionPayInfoList: [{ ...ofBook, id: 'r', bankId: 'a', price: 40, companyType: 2, isBegin: 1 }],
    },
    expressCollectionPayPage: { id: 'x32', orderType: '32', companyId: 'e', price: 50, balance: 50 },
    hmxExpressDetailVo: {
      hmxExpressDetail: { id: 'xd', isPay: '1', status: '2', bankId: 'a2', collectionPrice: 50, companyId: 'c' },
      collectionPayPage: {
        id: 'x34',
        orderType: '34',
        companyId: 'e',
        balance: 0,
        settlementPrice: 12,
        hmxCollectionPayInfoList: [{ id: 'xr', price: 12, expressNumber: 'SF', isPay: '1', orderId: 'h', payType: 2 }],
      },
    },
    extendFields: [],
  })
})

test('a purchase return keeps the id of the carrier record when the carrier no longer collects anything', () => {
  // Nothing is left to collect, but the reply still has the carrier record 'x32'. On this type,
  // isGift '1' marks the charged line, and the isGive '0' beside it must not turn it into a gift.
  const buyOrderPage = {
    ...head,
    ...carriage,
    expressPayPrice: 0,
    hmxBuyOrderInfoList: [line({ isGift: '1', isGive: '0' })],
  }
  // The record goes out with a price of 0 instead of null, so its id is kept. The freight shares
  // have payType 1 here, while those of the delivery have 2.
  expect(resaved(3, { buyOrderPage, collectionPayPage: null, ...carrierRecords })).toMatchObject({
    buyOrderPage: { buyType: '3', hmxBuyOrderInfoList: [{ isGive: false, isGift: '1', status: '2', allPrice: 150 }] },
    collectionPayPage: { isDeposit: 0, payType: 2, documentsType: '3', hmxCollectionPayInfoList: [] },
    expressCollectionPayPage: { id: 'x32', orderType: '32', price: 0 },
    hmxExpressDetailVo: { collectionPayPage: { hmxCollectionPayInfoList: [{ payType: 1 }] } },
  })
})

test('the deposit of an order is sent as a negative amount, also when the order is saved again', () => {
  const lines = [line({ arrivalTime: '2024-03-09 00:00:00', arrivalNumber: 0, notArrivalNumber: 2, isGive: '1' })]
  // The head holds the deposit as 30 and the payment record as -30. Reading must undo the sign, or
  // saving again would flip it to 30.
  const purchaseOrderPage = { ...head, status: 2, depositPrice: 30, hmxPurchaseOrderInfoList: lines }
  const body = resaved(1, { purchaseOrderPage, collectionPayPage: money(-30) })
  // Compares the full list of keys, because toMatchObject would overlook carrier records that an
  // order must not have.
  expect(Object.keys(body).sort()).toEqual(['collectionPayPage', 'extendFields', 'purchaseOrderPage'])
  // The deposit lowers what is owed, 150 - 30 = 120, but the payment record has a price of 0 and
  // only a balance of -30. The arrival time is cut to its date.
  expect(body).toMatchObject({
    purchaseOrderPage: {
      type: 1,
      status: 2,
      purchaseOrderPrice: 150,
      owePrice: 120,
      hmxPurchaseOrderInfoList: [{ arrivalTime: '2024-03-09', notArrivalNumber: 3, isGive: '1' }],
    },
    collectionPayPage: { price: 0, balance: -30, hmxCollectionPayInfoList: [{ id: 'r', price: -30, payType: 2 }] },
  })
})

test('an exchange sends the incoming lines first, and a refund with its negative sign', () => {
  // The line without a saleOrderType counts as outgoing. It is also the first one after reading,
  // so it is the one raised to 3 pieces and 150.
  const lines = [line({ id: 'out' }), line({ id: 'in', saleOrderType: '1', number: 5, allPrice: 250 })]
  const saleStorehouseOrderPage = { ...head, collectionPrice: -50, hmxSaleStorehouseOrderInfoList: lines }
  const body = resaved(8, { saleStorehouseOrderPage, collectionPayPage: money(-50) })
  // What goes out minus what comes in is 150 - 250 = -100. Of this, -50 is already refunded, so
  // -50 is still owed, while the balance stays at the full -100.
  expect(body).toMatchObject({
    saleStorehouseOrderPage: { InAllPrice: 250, OutAllPrice: 150, allPrice: -100, owePrice: -50, closingStatus: '0' },
    collectionPayPage: { price: -50, balance: -100, hmxCollectionPayInfoList: [{ price: -50 }] },
    expressDetailList: [],
    expressCollectionPayPage: null,
  })
  // The reply had the outgoing line first, so this order comes from writing and not from the
  // input.
  const sent = records(record(body.saleStorehouseOrderPage).hmxSaleStorehouseOrderInfoList)
  expect(sent.map(({ id, saleOrderType }) => `${id} ${saleOrderType}`)).toEqual(['in 1', 'out 2'])
})
