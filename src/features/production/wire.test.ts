/*
 * Checks how the bills of production are turned from server replies into save requests, and how
 * lines are called in from plans and pickings. The tests share one line of goods, two boxes of
 * twelve pieces, and add prices, colours or ids where a case needs them. Most expectations use
 * `toMatchObject`, so fields that are not named are not compared, but arrays must have the
 * expected length and order.
 */
import { firstRefusal } from '@/features/bill/checks'
import { newBill } from '@/features/bill/state'
import type { Wire } from '@/features/bill/wire'
import { changeLine } from '@/features/lines/billLine'
import { billDefinitionOf as asTradeBill } from '@/features/trade/editor'
import type { Permissions } from '@/common/utils/permissions'
import { storage } from '@/platform/storage'
import { beforeEach, expect, test } from 'vitest'
import { materialReturn, picking, receipt } from './definitions'
import { disassembly } from './disassembly'
import { plan } from './plan'
import { pickingToReturn, planToPicking, planToReceipt } from './sources'
import { billDefinitionOf, type ProductionDefinition } from './editor'

// The picking test expects this id back as `hmxAccountBookId`.
beforeEach(() => storage.set('account_book_id', 'B'))

const goodsManyNorms = [
  { id: 'u1', unit: '个', scale: '1' },
  { id: 'u12', unit: '箱', scale: '12' },
]
const boxes = {
  goodsId: 'g',
  goodsId_dictText: '螺丝',
  number: '2.00',
  unit: '箱',
  goodsManyNorms,
  hmxStorehouseId: 'W',
}
/**
 * The sale price is grouped text on purpose: it must come out as the number 1200. Material returns
 * and receipts read `goodsPrice` first, so there the text is not used. The total is 2 × 1200 =
 * 2400.
 */
const priced = { ...boxes, unitScale: '12', salePrice: '1,200.00', goodsPrice: 1200, allPrice: 2400 }
/**
 * The single cell holds 2, the same quantity as the line it is spread into.
 */
const inColors = {
  specialFunctionType: '1',
  attributeGoodsResponse: [
    { id: 'g', attributeList: [{ colorId: 'c', sizeList: [{ id: 'cell', sizeId: 's', number: 2 }] }] },
  ],
}

/** The save request after the bill was read from the reply and the quantity of its first line set to 3. */
function savedAgain(definition: ProductionDefinition, reply: Wire): Wire {
  // The reply needs at least one line. Changing the quantity through `changeLine` makes the totals
  // in the request prove that amounts are worked out again: a price of 1200 gives 3600 instead of
  // the 2400 that was read.
  const { read, write } = billDefinitionOf(definition)
  const bill = read(reply)
  changeLine(bill.lines[0], { number: 3 })
  return write(bill, { negativeInventory: true }, () => bill)
}

// The reply holds the deposit as 500 and its payment record as -500; the request carries -500 in
// both `balance` and the record. The amounts follow from the line: 2400 less the discount of 400
// is 2000, and less the deposit 1500.
test('a plan sends its deposit as a negative amount, and the ids of its payment records', () => {
  const { read, write, requests } = asTradeBill(plan)
  const bill = read({
    productionPlanOrderPage: {
      id: '7',
      orderState: 0,
      performState: 0,
      isSupplement: '0',
      orderTime: '2026-03-02',
      hmxCompanyId: 'C',
      hmxStorehouseId: 'W',
      orderDiscountPrice: 400,
      depositPrice: 500,
      hmxProductionPlanInfoList: [{ ...priced, ...inColors, id: '70', finishedCount: 0, unfinishCount: 2 }],
    },
    collectionPayPage: { id: 'M', hmxCollectionPayInfoList: [{ id: 'M1', bankId: 'K', price: -500 }] },
  })
  // The partner changes after reading, so the payment record must be sent with 'D' and not with
  // the 'C' of the reply.
  bill.hmxCompanyId = 'D'
  expect(write(bill, {}, () => bill)).toMatchObject({
    productionPlanPage: {
      id: '7',
      type: 1,
      isSupplement: '0',
      compulsoryCredit: '0',
      closingStatus: '1',
      summary: '[螺丝,2.00箱]',
      orderAllPrice: 2400,
      purchaseOrderPrice: 2000,
      arrearsPrice: 1500,
      hmxProductionPlanInfoList: [
        {
          id: '70',
          isGive: '1',
          unfinishCount: 2,
          attributeOrderInfoRequest: [{ id: 'cell', orderType: '37', inNumber: 2 }],
        },
      ],
    },
    collectionPayPage: {
      id: 'M',
      orderType: '37',
      isDeposit: 0,
      price: 0,
      balance: -500,
      documentsName: '生产计划单',
      hmxCollectionPayInfoList: [{ id: 'M1', companyId: 'D', payType: 1, price: -500 }],
    },
  })
  expect(requests).toMatchObject({ read: 'getOrderById', edit: 'POST', browse: ['preOrNextOrder', {}] })
})

test('a picking sends its products before its materials, all in its warehouse', () => {
  // The material stands first here, so it is the line set to 3: 3 × 5 = 15 goes out, 3 × 12 = 36
  // pieces. The product keeps 2 × 1200 = 2400. Both lines name warehouse 'W', which the 'OUT' of
  // the bill must replace.
  const claimMaterialOrderPage = {
    id: '8',
    orderStatus: '0',
    outTime: '2026-03-02',
    hmxOutStorehouseId: 'OUT',
    hmxOutDeptId: 'D',
    unknown: 'x',
    hmxClaimMaterialOrderInfoList: [
      { ...boxes, id: '81', claimMaterialType: 2, unitScale: 12, price: 5 },
      { ...priced, ...inColors, id: '82', claimMaterialType: 1 },
    ],
  }
  // `unknown` shows that head fields the program does not know survive a save. The summary names
  // the material alone, as its 3.00 boxes show.
  expect(savedAgain(picking, { claimMaterialOrderPage })).toMatchObject({
    id: '8',
    unknown: 'x',
    hmxOutDeptId: 'D',
    isReplacementOrder: '0',
    status: 0,
    hmxAccountBookId: 'B',
    negativeInventory: '1',
    compulsoryCredit: '0',
    InAllPrice: 2400,
    OutAllPrice: 15,
    summary: '[螺丝,3.00箱]',
    hmxClaimMaterialOrderInfoList: [
      {
        id: '82',
        claimMaterialType: 1,
        costPrice: 1200,
        attributeOrderInfoRequest: [{ orderType: '8', inStoreId: 'OUT' }],
      },
      {
        id: '81',
        claimMaterialType: 2,
        claimOrderType: 2,
        hmxStorehouseId: 'OUT',
        price: 5,
        zsNumber: 36,
        compulsory: '0',
      },
    ],
    extendFields: [],
  })
})

test('a material return and a receipt are written with the field names of their type', () => {
  // One head serves both bills. The receipt adds its department as `sysOrgCode`, and its request
  // is wrapped in `productReceivePage`, while that of the return stays flat.
  const head = { id: '9', hmxStorehouseId: 'W' }
  expect(
    savedAgain(materialReturn, { ...head, orderStatus: 0, returnedMaterialOrderInfoList: [priced] }),
  ).toMatchObject({
    id: '9',
    orderType: '39',
    inStorehouseId: 'W',
    isReplacementOrder: '1',
    allPrice: 3600,
    returnedMaterialOrderInfoList: [
      { goodsPrice: 1200, allPriceShow: 3600, isGift: '1', saleOrderType: '2', zsNumber: 36 },
    ],
  })
  const productReceiveOrderPage = { ...head, isSupplement: '0', sysOrgCode: 'D', hmxProductReceiveInfoList: [priced] }
  expect(savedAgain(receipt, { productReceiveOrderPage })).toMatchObject({
    productReceivePage: {
      id: '9',
      isSupplement: '0',
      sysOrgCode: 'D',
      orderAllPrice: 3600,
      negativeInventory: '1',
      hmxProductReceiveInfoList: [{ goodsPrice: 1200, unit_id: 'u12', status: '1', isGift: false }],
    },
    extendFields: [],
  })
})

test('a disassembly sends the incoming lines first, and lists the changed lines', () => {
  const costed = { ...boxes, scale: '12', staticCostPrice: 100, costPrice: '1,200.00', salePrice: 1200 }
  const reply = {
    id: '6',
    billOrderStatus: 0,
    commitTime: '2026-03-02',
    hmxCStorehouseId: 'C',
    hmxRStorehouseId: 'R',
    hmxDisAssemblyOrderInfoList: [
      { ...costed, ...inColors, id: '61', commitGoodsType: '1' },
      { ...costed, id: '62', commitGoodsType: '2' },
      { ...costed, id: '63', commitGoodsType: '2' },
    ],
  }
  const bill = disassembly.read(reply)
  bill.lines.pop()
  changeLine(bill.lines[1], { salePrice: 7 })
  expect(disassembly.write(bill, {}, () => disassembly.read(reply))).toMatchObject({
    hmxCStorehouseId: 'C',
    hmxRStorehouseId: 'R',
    InAllPrice: 14,
    OutAllPrice: 2400,
    negativeInventory: '0',
    hmxDisAssemblyOrderInfoList: [
      { id: '62', commitGoodsType: '2', goodsPrice: 7, costPrice: 1200, staticCostPrice: 100, zsNumber: 24 },
      {
        id: '61',
        attributeOrderInfoRequest: [{ orderType: '36', mainId: '6', price: 1200, outStoreId: 'C', outNumber: 2 }],
      },
    ],
    insertList: [],
    updateList: [{ id: '62' }],
    deleteList: [{ id: '63' }],
  })
})

/**
 * 'OWN' makes it visible whether a source replaces the warehouse of the bill or leaves it alone.
 */
const blank = () => ({ ...billDefinitionOf(picking).blank(), ...newBill(), hmxStorehouseId: 'OWN' })
/**
 * The total includes the discount: 10 × 1200 × 90% = 10800. With 4 pieces unfinished, a plan
 * should bring 4 × 1200 = 4800; keeping the discount would give 4320.
 */
const planned = { ...priced, id: '70', number: 10, unfinishCount: 4, allPrice: 10800, discountRate: 90, selected: true }
/**
 * The second line is not selected. As the expected list has one line, bringing it in as well would
 * fail the test.
 */
const thePlan = { hmxStorehouseId: 'PLAN', hmxProductionPlanInfoList: [planned, { ...planned, selected: false }] }

test.each([
  [
    'picked at its price without discount',
    planToPicking,
    thePlan,
    { planStorehouseId: 'PLAN' },
    { number: 4, allPrice: 4800 },
  ],
  [
    'received without the discount of the customer',
    planToReceipt,
    thePlan,
    { hmxStorehouseId: 'PLAN' },
    { number: 4, allPrice: 4800 },
  ],
  [
    'returned with its full quantity',
    pickingToReturn,
    { orderNumber: 'X', hmxStorehouseId: 'PLAN', hmxClaimMaterialOrderInfoList: [planned] },
    { hmxStorehouseId: 'OWN' },
    { number: 10, hmxStorehouseId: 'W', remark: '调生产领料单X;' },
  ],
])('a called-in line is %s', (_case, source, entry, head, line) => {
  // A called-in line is new, hence its empty `id`, and points to its origin through
  // `callDocumentId`.
  expect(source.bring(entry, blank())).toMatchObject({ head, lines: [{ id: '', callDocumentId: '70', ...line }] })
})

// The bill has an id and no lines, and the user may only edit. The picking gets past the
// permission check and is refused for its missing goods; the return is already refused for the
// missing right to add.
test.each([
  [picking, '请选择领料商品'],
  [materialReturn, '没有新增权限！'],
])('only a picking can be changed without the right to add one (%#)', async ({ checks }, refusal) => {
  expect(await firstRefusal(checks, { ...blank(), id: '1' }, { XiuGai: true } as Permissions)).toBe(refusal)
})

test('a material return keeps the serial numbers of the picked pieces', () => {
  const serialNumberList = [{ id: '3', hmxSerialNumber1: 'A1' }]
  const picked = { ...boxes, id: '81', number: 1, unit: '个', salePrice: 9, specialFunctionType: '2', serialNumberList }
  const { read, write } = billDefinitionOf(materialReturn)
  const bill = read({ hmxStorehouseId: 'W' })
  // Only the lines of the result are taken over, into a bill that was read without any.
  bill.lines = pickingToReturn.bring({ hmxClaimMaterialOrderInfoList: [picked] }, bill).lines
  expect(write(bill, {}, () => bill).returnedMaterialOrderInfoList).toMatchObject([
    {
      callDocumentId: '81',
      number: 1,
      allPrice: 9,
      serialNumberId: '',
      serialNumberList: [{ hmxSerialNumber1: 'A1' }],
    },
  ])
})
