import type { Column, Layouts } from './column'
import {
  each,
  extension,
  folded,
  formula,
  freeNumber,
  goods,
  lineFields,
  off,
  outerCodes,
  prices,
  std,
  total,
  type Overrides,
} from './standard'

/** The default columns of purchase bills, sales bills and invoices. */

interface TradeLines {
  warehouse: string
  price: string
  sum: Column['sumValue']
  /** How the discount and tax columns start. */
  discounts: Partial<Column>
  /** Columns between the amount and the gift mark. */
  progress?: string
  others?: Overrides
}

const tradeLines = ({ warehouse, price, sum, discounts, progress = '', others }: TradeLines) =>
  std(
    `${goods} hmxStorehouseId numberShow salePriceShow ${prices} allPriceShow ${progress}
    isGive remark ${outerCodes} ${extension} ${formula}`,
    {
      hmxStorehouseId: { morenName: warehouse },
      numberShow: total(sum),
      salePriceShow: { morenName: price },
      ...each(prices, discounts),
      allPriceShow: total(sum),
      ...others,
    },
  )

const invoiceLines = () =>
  std(
    `billDate billNumber goodsNumber goodsName goodsCode norms unit numberShow discountUnitPriceShow discountPriceShow
    taxRate taxPriceShow invoicedPriceShow invoiceablePriceShow thisInvoicePriceShow remark ${lineFields}`,
    {
      ...invoiceFigures,
      goodsNumber: { cellWidth: '120px', noModify: undefined, showLength: undefined },
      goodsName: { cellWidth: '120px', noModify: undefined, isRequired: undefined, showType: undefined },
      goodsCode: { morenName: '商品条码', cellWidth: '120px', noModify: undefined },
      unit: { showType: undefined },
      numberShow: { isRequired: undefined, showType: undefined },
      discountUnitPriceShow: { cellWidth: '120px', showType: undefined },
      taxRate: { showType: undefined },
    },
  )

const invoiceBills = () =>
  std(
    `billDate billNumber customBillNumber discountPriceShow invoicedPriceShow invoiceablePriceShow thisInvoicePriceShow
    remark ${lineFields}`,
    { ...invoiceFigures, customBillNumber: { morenName: '自定义单据编号', cellWidth: '150px' } },
  )

const invoiceFigures: Overrides = {
  billDate: { morenName: '单据日期', cellWidth: '120px' },
  billNumber: { morenName: '单据编号', cellWidth: '120px' },
  discountPriceShow: { morenName: '折扣金额', cellWidth: '120px' },
  invoicedPriceShow: { morenName: '已开票金额', cellWidth: '120px' },
  invoiceablePriceShow: { morenName: '可开票金额', cellWidth: '120px' },
  thisInvoicePriceShow: { morenName: '本次开票金额', cellWidth: '120px' },
  remark: { showType: undefined },
}

export const trade: Layouts = {
  采购订单列配置: () =>
    tradeLines({
      warehouse: '入货仓库',
      price: '采购单价',
      sum: 0,
      discounts: off,
      progress: 'arrivalTime arrivalNumber notArrivalNumberShow',
    }),
  采购入库单: () => tradeLines({ warehouse: '入货仓库', price: '采购单价', sum: '0.0000', discounts: folded }),
  采购退货单列配置: () => tradeLines({ warehouse: '退货仓库', price: '退货单价', sum: '0.00', discounts: folded }),
  采购换货换入明细: () =>
    tradeLines({ warehouse: '入货仓库', price: '采购单价', sum: '0.00', discounts: folded, others: freeNumber }),
  采购换货换出明细: () =>
    tradeLines({ warehouse: '换出仓库', price: '退货单价', sum: '0.00', discounts: folded, others: freeNumber }),

  销售订单: () =>
    tradeLines({
      warehouse: '出货仓库',
      price: '销售单价',
      sum: 0,
      discounts: folded,
      progress: 'deliverTime deliverNumber notDeliverNumberShow',
      others: {
        ...freeNumber,
        ...each('goodsNumber goodsCode', { noModify: false }),
        deliverTime: { morenName: '发货日期', cellWidth: '130px', showType: 'date' },
        deliverNumber: { morenName: '已发货数量', ...total(0) },
        notDeliverNumberShow: { morenName: '未发货数量', ...total(0) },
      },
    }),
  销售出库单列配置: () =>
    tradeLines({
      warehouse: '出货仓库',
      price: '销售单价',
      sum: '0.00',
      discounts: folded,
      progress: 'deliverNum',
      others: {
        idx: { cellWidth: '80px' },
        deliverNum: { morenName: '送货数量', showType: 'input', ...total(0) },
      },
    }),
  销售退货单列配置: () =>
    tradeLines({
      warehouse: '退货仓库',
      price: '退货单价',
      sum: '0.00',
      discounts: { morenState: false },
      others: { taxPriceShow: off },
    }),
  销售换货换入明细: () =>
    tradeLines({
      warehouse: '退货仓库',
      price: '退货单价',
      sum: '0.00',
      discounts: off,
      others: { ...freeNumber, ...each('taxUnitPriceShow taxPriceShow', folded) },
    }),
  销售换货换出明细: () =>
    tradeLines({ warehouse: '出货仓库', price: '销售单价', sum: '0.00', discounts: {}, others: freeNumber }),

  进项发票信息: invoiceLines,
  销项发票信息: invoiceLines,
  进项发票信息列配置简化版: invoiceBills,
  销项发票信息列配置简化版: invoiceBills,
}
