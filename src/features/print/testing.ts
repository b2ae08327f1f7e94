/*
 * Holds a filled sample bill in every exported constant, typed against `printedBill` so that the
 * type check notices a field that no longer fits. Shared fragments are spread in first, and the
 * fields of the single bill follow them. The amounts are literals that agree with each other, so
 * whoever changes a quantity or a price must adjust the totals by hand.
 */
import type * as printed from './printedBill'

/** Sample bills for tests, one for each type in `printedBill.ts` that is tested. */

const created = { remark: '', postscript: '', createName: '林晓青', createOrderDate: '2026-03-05 09:30:00' }
const handled = { ...created, sysUserId_dictText: '林晓青' }
const partner = { hmxCompanyId: '7', hmxCompanyId_dictText: '城北建材店' }
const plain = { goodsCode: '', norms: '' }

const drill = { ...plain, goodsName: '冲击钻', goodsNumber: 'SP001', norms: '13mm', unit: '台' }
const screws = { ...plain, goodsName: '自攻螺丝', goodsNumber: 'SP002', unit: '盒' }

const priced = (salePrice: number, number: number, allPrice: number) => ({
  salePrice,
  discountUnitPrice: salePrice,
  taxUnitPrice: salePrice,
  discountRate: 100,
  taxRate: 0,
  number,
  allPrice,
  isGive: false,
})

/**
 * The sale, the purchase and the picking hold this same array, so a test that changes a line
 * changes it for all three. Without `as const`, `side` would widen to a plain string.
 */
const lines = [
  { ...drill, ...priced(299, 2, 598), side: 'in' as const, remark: '带箱' },
  { ...screws, ...priced(8.5, 10.5, 89.25), side: 'out' as const },
]

/**
 * 687.25 is the sum of the lines, 598 + 89.25. 680 remains after the 7.25 that the sale and the
 * purchase take off under different field names.
 */
const traded = { ...handled, ...partner, bankName: '现金', allPrice: 687.25, receivablePrice: 680 }

export const sale: printed.SalesBill = {
  billId: '1',
  billType: '销售出库单',
  head: {
    ...traded,
    orderNumber: 'XSCKD20260305001',
    outTime: '2026-03-04',
    hmxOutStorehouseId_dictText: '总仓',
    orderDiscountPrice: 7.25,
    collectionPrice: 500,
  },
  lines,
}

export const purchase: printed.PurchaseBill = {
  billId: '2',
  billType: '采购入库单',
  head: {
    ...traded,
    orderNumber: 'CGRKD20260305001',
    hmxStorehouseId_dictText: '总仓',
    rebatePrice: 7.25,
    payPrice: 500,
  },
  lines,
}

/**
 * The second line has 0.1 × 3, which floating point makes 0.30000000000000004, so its amounts are
 * written out as 0.3.
 */
export const transfer: printed.StockBill = {
  billId: '3',
  billType: '调拨单同价调拨',
  head: {
    ...handled,
    orderNumber: 'DBD20260305001',
    commitTime: '2026-03-05',
    hmxCStorehouseId_dictText: '总仓',
    hmxRStorehouseId_dictText: '门店',
    commitTypeName: '同价调拨',
  },
  lines: [
    { ...drill, costPrice: 210.5, number: 2, price: 421, allPrice: 421, side: 'out' },
    { ...screws, costPrice: 0.1, number: 3, price: 0.3, allPrice: 0.3, side: 'in' },
  ],
}

export const balance: printed.BalanceBill = {
  billId: '4',
  billType: '应收款减少',
  head: {
    ...handled,
    billNumber: 'YSKJS20260305001',
    commitTime: '2026-03-05',
    companyId_dictText: '城北建材店',
    totalMoney: 30,
    remark: '对账差额',
  },
  lines: [{ feeTypeName: '抹零', feeMoney: 30, remark: '二月' }],
}

/**
 * The 1180 in the account equals `thisPrice` of the line, and leaves 500 of the 1680 open.
 */
export const settlement: printed.SettlementBill = {
  billId: '5',
  billType: '收款结算单',
  head: {
    ...handled,
    ...partner,
    orderNumber: 'SKJSD20260305001',
    collectionTime: '2026-03-05',
    settlementTypeId_dictText: '应收款',
    discountPrice: 0,
  },
  accounts: [{ bankName: '现金', price: 1180 }],
  lines: [
    {
      type: '销售出库单',
      settlementOrderNumber: 'XSCKD20260305001',
      allPrice: 1680,
      offPrice: 0,
      surplusPrice: 1680,
      thisPrice: 1180,
    },
  ],
}

export const fees: printed.FeeBill = {
  billId: '6',
  billType: '一般费用单',
  head: {
    ...handled,
    ...partner,
    orderNumber: 'YBFYD20260305001',
    payTime: '2026-03-05',
    bankId_dictText: '现金',
    allPrice: 1235.5,
    payPrice: 1235.5,
    rebatePrice: 0,
  },
  lines: [
    { costName: '房租', price: 1200 },
    { costName: '水费', price: 35.5 },
  ],
}

/**
 * The invoice number is a string, since a number would lose the leading zero.
 */
export const invoice: printed.InvoiceBill = {
  billId: '7',
  billType: '发票信息按单据',
  head: {
    ...handled,
    ...partner,
    invoiceTime: '2026-03-05',
    invoiceNumber: '04417',
    invoiceType_dictText: '普通发票',
    invoiceWay_dictText: '按单据',
    invoicePrice: 680,
    price: 680,
    taxAmount: 0,
    priceTaxTotal: 680,
  },
  lines: [{ orderNumber: 'XSCKD20260305001', invoicedAmount: 0, invoicableAmount: 680, nowInvoiceAmount: 680 }],
}

/**
 * With the shared lines, the drill on side `in` takes the place of a product and the screws on
 * side `out` that of a material, which is how the production editor prints them.
 */
export const picking: printed.PrintedProductionBill = {
  billId: '8',
  billType: '生产领料单',
  head: {
    ...handled,
    orderNumber: 'SCLL20260305001',
    hmxOutStorehouseId_dictText: '总仓',
    hmxOutDeptId_dictText: '装配组',
  },
  lines,
}
