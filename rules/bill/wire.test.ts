/*
 * Checks the two conversions of a bill against one sample sale: that it survives the trip out and
 * back, which figures and codes a delivery sends, and how payment decides the closing status. The
 * tests share the constants below and vary them by spreading into new objects, so no test changes
 * what another sees. Expectations are partial matches, so fields that are not listed stay
 * untested.
 */
import { expect, test } from 'vitest'
import { blankTradeBill } from './blank'
import type { TradeBill, BillLine } from './types'
import { fromWire, toWire } from './wire'

const newBill = (given: Partial<TradeBill>) => ({ ...blankTradeBill(), ...given })

const line: BillLine = {
  id: '',
  side: 'out',
  goodsId: '7',
  goodsName: '钉子',
  goodsNumber: 'A1',
  goodsCode: '690',
  goodsNatureId: '1',
  norms: '5cm',
  number: 2,
  unit: '盒',
  unit_id: '3',
  unitScale: 12,
  goodsManyNorms: [],
  hmxStorehouseId: '4',
  useNumber: 90,
  salePrice: 50,
  discountRate: 100,
  discountUnitPrice: 50,
  taxRate: 0,
  taxUnitPrice: 50,
  taxPrice: 0,
  allPrice: 100,
  isGive: false,
  remark: '',
  specialFunctionType: '1',
  attributeOrderInfoRequest: [{ goodsId: '7', colorId: '1', sizeId: '2', number: 2, id: '' }],
  serialNumberList: [],
  formulaId: '',
  formulaName: '',
  callDocumentId: '',
  callDocumentType: '',
}
/**
 * The gift line adds nothing, so the total is 100 and the rebate of 10 leaves 90 due. The 40 paid
 * and the 50 in `expressPayPrice` cover exactly that, hence `owePrice` 0 in the delivery test.
 */
const sold: Partial<TradeBill> = {
  hmxCompanyId: '9',
  hmxCompanyName: '客户甲',
  hmxStorehouseId: '4',
  rebate: 10,
  paid: 40,
  accounts: [{ bankId: '1', bankName: '现金', price: 40 }],
  logistics: {
    hmxExpressId: '5',
    expressNumber: 'SF1',
    expressPrice: 12,
    expressPayStatus: true,
    accounts: [{ bankId: '2', bankName: '银行', price: 12 }],
    expressPayPrice: 50,
  },
  lines: [line, { ...line, isGive: true, allPrice: 0 }],
}
const book = { accountBookId: '1' }

test.each([
  [6, 'out'],
  [2, 'in'],
] as const)('a bill of kind %i comes back as it went', (type, side) => {
  // `side` has to suit the kind, because the way back derives it from the marks of that kind.
  // Without consent, `compulsory` travels as '0' and returns as false.
  const lines = sold.lines!.map((one) => ({ ...one, side, compulsory: false }))
  const bill = newBill({ ...sold, id: '8', status: 0, lines })
  // The cells of colour and size gain fields on the way out and keep them on the way back, so they
  // are not compared.
  expect(fromWire(type, JSON.parse(JSON.stringify(toWire(type, bill, book))))).toEqual(
    expect.objectContaining({
      ...bill,
      lines: lines.map((one) => expect.objectContaining({ ...one, attributeOrderInfoRequest: expect.anything() })),
    }),
  )
})

test('a delivery travels with its money, its carrier and what the user accepts', () => {
  const consent = { compulsory: true, negativeInventory: true }
  expect(toWire(6, newBill(sold), { ...book, consent })).toMatchObject({
    saleStorehouseOrderPage: {
      orderType: '6',
      orderStatus: '0',
      hmxOutStorehouseId: '4',
      allPrice: 100,
      receivablePrice: 90,
      owePrice: 0,
      closingStatus: '2',
      compulsoryCredit: '0',
      negativeInventory: '1',
      isReplacementOrder: '1',
      hmxSaleStorehouseOrderInfoList: [
        {
          isGive: '1',
          isGift: '1',
          compulsory: '1',
          saleOrderType: '2',
          attributeOrderInfoRequest: [{ outStoreId: '4', outNumber: 2, price: 50 }],
        },
        { isGive: '0', isGift: '0' },
      ],
    },
    collectionPayPage: {
      payType: 1,
      price: 40,
      balance: 40,
      companyId: '9',
      hmxCollectionPayInfoList: [{ bankId: '1', price: 40 }],
    },
    expressCollectionPayPage: { orderType: '32', companyId: '5', price: 50 },
    hmxExpressDetailVo: {
      hmxExpressDetail: { isPay: '1', bankId: '2' },
      collectionPayPage: { orderType: '34', balance: 0, settlementPrice: 12 },
    },
  })
})

// Without logistics only `paid` counts against the 90 due: nothing, a part, or all of it. In the
// last row a rebate of 100 leaves nothing due, so the bill is settled without a payment.
test.each([
  [{ paid: 0, logistics: null }, '0'],
  [{ paid: 40, logistics: null }, '1'],
  [{ paid: 90, logistics: null }, '2'],
  [{ paid: 0, logistics: null, rebate: 100 }, '2'],
])('with %o the bill is settled as %s', (given, closingStatus) => {
  const wire = toWire(2, newBill({ ...sold, ...given }), book)
  expect(wire.buyOrderPage).toMatchObject({ closingStatus })
  expect(wire).not.toHaveProperty('hmxExpressDetailVo')
})
