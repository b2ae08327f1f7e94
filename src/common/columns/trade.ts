/*
 * Builds the column arrays of purchase bills, sales bills and invoices. Purchase and sales layouts
 * state only their differences in a `TradeLines` object, from which `tradeLines` makes the names
 * and overrides; the invoice layouts share `invoiceFigures` instead. The entries are functions, so
 * a layout is built only when it is asked for, and each call returns a new array.
 */
import type { Column, Layouts } from './column'
import {
  each,
  extension,
  initiallyHidden,
  formula,
  optionalRowNumber,
  goods,
  lineFields,
  hidden,
  outerCodes,
  prices,
  standardColumns,
  total,
  type Overrides,
} from './standard'

/** The default columns of purchase bills, sales bills and invoices. */

interface TradeLines {
  /**
   * `standard` has no title for the warehouse and price columns, so both titles are mandatory
   * here.
   */
  warehouseTitle: string
  priceTitle: string
  initialTotal: Column['sumValue']
  /** The initial visibility of the discount and tax columns. */
  discounts: Partial<Column>
  /** Columns between the amount and the gift mark. */
  progress?: string
  /**
   * Spread last, so an entry here replaces the whole entry that `tradeLines` made for that column:
   * one for `numberShow` has to repeat the sum to keep it.
   */
  overrides?: Overrides
}

/**
 * An empty `progress` leaves only extra blanks between the names, which `standardColumns` skips.
 */
const tradeLines = ({
  warehouseTitle: warehouse,
  priceTitle: price,
  initialTotal: sum,
  discounts,
  progress = '',
  overrides: others,
}: TradeLines) =>
  standardColumns(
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

/**
 * `invoiceFigures` is declared further down, which works because it is read only when this
 * function is called. The `undefined` values strip the input types and flags that `standard` gives
 * to the goods columns.
 */
const invoiceLines = () =>
  standardColumns(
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
  standardColumns(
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
  // Both visibility states of the discount and tax columns are false here, whereas
  // `initiallyHidden` in the next layout leaves `morenState` true.
  采购订单列配置: () =>
    tradeLines({
      warehouseTitle: '入货仓库',
      priceTitle: '采购单价',
      initialTotal: 0,
      discounts: hidden,
      progress: 'arrivalTime arrivalNumber notArrivalNumberShow',
    }),
  采购入库单: () =>
    tradeLines({
      warehouseTitle: '入货仓库',
      priceTitle: '采购单价',
      initialTotal: '0.0000',
      discounts: initiallyHidden,
    }),
  采购退货单列配置: () =>
    tradeLines({
      warehouseTitle: '退货仓库',
      priceTitle: '退货单价',
      initialTotal: '0.00',
      discounts: initiallyHidden,
    }),
  采购换货换入明细: () =>
    tradeLines({
      warehouseTitle: '入货仓库',
      priceTitle: '采购单价',
      initialTotal: '0.00',
      discounts: initiallyHidden,
      overrides: optionalRowNumber,
    }),
  采购换货换出明细: () =>
    tradeLines({
      warehouseTitle: '换出仓库',
      priceTitle: '退货单价',
      initialTotal: '0.00',
      discounts: initiallyHidden,
      overrides: optionalRowNumber,
    }),

  // `standard` knows the arrival columns but not the delivery ones, so these need their title,
  // width and type here.
  销售订单: () =>
    tradeLines({
      warehouseTitle: '出货仓库',
      priceTitle: '销售单价',
      initialTotal: 0,
      discounts: initiallyHidden,
      progress: 'deliverTime deliverNumber notDeliverNumberShow',
      overrides: {
        ...optionalRowNumber,
        ...each('goodsNumber goodsCode', { noModify: false }),
        deliverTime: { morenName: '发货日期', cellWidth: '130px', showType: 'date' },
        deliverNumber: { morenName: '已发货数量', ...total(0) },
        notDeliverNumberShow: { morenName: '未发货数量', ...total(0) },
      },
    }),
  销售出库单列配置: () =>
    tradeLines({
      warehouseTitle: '出货仓库',
      priceTitle: '销售单价',
      initialTotal: '0.00',
      discounts: initiallyHidden,
      progress: 'deliverNum',
      overrides: {
        idx: { cellWidth: '80px' },
        deliverNum: { morenName: '送货数量', showType: 'input', ...total(0) },
      },
    }),
  // `discounts` leaves `zidingyiState` true for four of the five columns; for `taxPriceShow` the
  // override replaces that entry, so both states are false.
  销售退货单列配置: () =>
    tradeLines({
      warehouseTitle: '退货仓库',
      priceTitle: '退货单价',
      initialTotal: '0.00',
      discounts: { morenState: false },
      overrides: { taxPriceShow: hidden },
    }),
  // `discounts` first hides all five columns; the overrides then replace two of these entries, so
  // `morenState` is true again for them and only `zidingyiState` stays false.
  销售换货换入明细: () =>
    tradeLines({
      warehouseTitle: '退货仓库',
      priceTitle: '退货单价',
      initialTotal: '0.00',
      discounts: hidden,
      overrides: { ...optionalRowNumber, ...each('taxUnitPriceShow taxPriceShow', initiallyHidden) },
    }),
  // With an empty object, the discount and tax columns keep both visibility states true.
  销售换货换出明细: () =>
    tradeLines({
      warehouseTitle: '出货仓库',
      priceTitle: '销售单价',
      initialTotal: '0.00',
      discounts: {},
      overrides: optionalRowNumber,
    }),

  进项发票信息: invoiceLines,
  销项发票信息: invoiceLines,
  进项发票信息列配置简化版: invoiceBills,
  销项发票信息列配置简化版: invoiceBills,
}
