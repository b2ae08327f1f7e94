import { allExtensions, columns } from '../columns'
import { billSearch, reportFolder, type ReportDefinition } from '../definition'
import { figures } from '../figures'
import type { Filter } from '../filter'
import * as filters from '../commonFilters'

/** Reports that list the goods lines of bills and orders. Sales and purchases differ in names and a few filters. */

const dates = filters.period('beginTime', 'endTime')
const [goods, store, handler] = [
  filters.goods('goodsId'),
  filters.warehouse('storehouseId'),
  filters.handler('sysUserId'),
].map(filters.remembered)

/** What all these reports have in common. `page` is the name of the folder and of the page in it. */
const lineReport = (page: string, path: string) =>
  ({
    request: { method: 'POST', path },
    search: { placeholder: billSearch, keys: ['fuzzyQueryParam'] },
    row: { page: `${reportFolder}/${page}/${page}Details` },
  }) satisfies Partial<ReportDefinition>

interface Side {
  page: string
  path: string
  /** The label for the partner, such as 客户. */
  partner: string
}

interface TradeSide extends Side {
  /** The label for the category of the partner. */
  partnerCategory: string
  /** The types of bills whose lines are listed. */
  kinds: number[]
  /** The names of the bill's type and status, in the request and in a row. */
  kindKey: string
  statusKey: string
}

/** The report on the lines of purchases or sales. `more` are further filters in the panel. */
export function tradeLines(side: TradeSide, ...more: Filter[]): ReportDefinition {
  const [status, range] = [filters.billStatuses(side.statusKey), filters.kinds(side.kindKey, side.kinds)]
  const ofPartner = [
    filters.partner('companyId', side.partner),
    filters.partnerCategory('companyTypeIds', side.partnerCategory),
  ]
  return {
    ...lineReport(side.page, side.path),
    bar: [dates, status, range],
    panel: [
      dates,
      ...ofPartner.map(filters.remembered),
      ...[
        goods,
        filters.remembered(filters.goodsCategory('goodsTypeIds')),
        store,
        handler,
        status,
        filters.textFilter('orderNumber'),
        range,
      ],
      filters.hideReversed('hideRedOrder'),
      ...more,
    ],
    card: {
      title: ['hmxCompanyId_dictText'],
      state: `${side.statusKey}_dictText`,
      figures: figures(`
        金额 allPrice price lead
        商品 goodsName
        数量 number number inUnit
        单据类型 ${side.kindKey}_dictText short`),
    },
  }
}

export const [orderState, orderNumber] = [filters.execution('status'), filters.textFilter('orderNumber', '订单编号')]

interface OrderSide extends Side {
  /** `orderState` and `orderNumber`, in the order in which the panel shows them. */
  orderFilters: Filter[]
  /** The label of the delivery date. */
  dueLabel: string
  /** The field of a row with the execution state. */
  state: string
}

/** The report on the lines of purchase orders or sales orders. */
export function orderLines(side: OrderSide, moreFigures = ''): ReportDefinition {
  const partner = filters.partner('companyId', side.partner)
  return {
    ...lineReport(side.page, side.path),
    bar: [dates, partner, orderState],
    panel: [
      ...[dates, partner, goods, store, handler, ...side.orderFilters],
      filters.duePeriod('arrivalTimeBegin', 'arrivalTimeEnd', side.dueLabel),
      filters.hideVoided('hideInvalidOrder'),
      filters.hideReversed('hideRedOrder'),
    ],
    card: {
      title: ['hmxCompanyId_dictText'],
      state: side.state,
      figures: figures(`
        金额 allPrice price lead
        商品 goodsName
        订单编号 orderNumber
        数量 number number inUnit
        ${moreFigures}`),
    },
  }
}

/** What differs between the columns of these reports. */
interface LineColumns {
  /** The columns of the bill, which come first. */
  head: string
  /** The field with the name of the goods, and its marks. */
  goodsName?: string
  /** The label of the price with tax. */
  taxedPrice?: string
  /** The field with the status of the bill. */
  status?: string
  /** The columns before the contacts of the partner. */
  partner?: string
}

/** The columns of the page for one line. */
export const lineColumns = ({
  head,
  goodsName = 'goodsName custom',
  taxedPrice = '含税单价',
  status = 'orderStatus_dictText',
  partner = '',
}: LineColumns) =>
  columns(
    `${head}
    补单 isReplacementOrder_dictText
    商品编码 goodsNumber
    商品名称 ${goodsName}
    规格 norms
    商品条码 goodsCode
    单位 unit custom
    数量 number number custom
    单价 goodsPrice unitPrice custom
    折扣率 discountRate
    折扣单价 discountUnitPrice unitPrice
    税率 taxRate
    ${taxedPrice} taxUnitPrice unitPrice
    税额 taxPrice price
    金额小计 allPrice price custom
    赠品 isGift_dictText
    备注 remark
    单据状态 ${status}
    制单人 createName
    制单日期 createOrderDate
    审核日期 verifyDate
    商品类别 hmxGoodsTypeId_dictText
    ${partner}
    联系人 companyUserName
    联系电话 companyLandline
    手机 companyPhone
    单据附记 postscript
    外部商品名称 outerGoodsName
    外部商品编码 outerGoodsNumber
    外部商品规格 outerGoodsSpecs
    外部单位 outerGoodsUnit`,
    allExtensions(),
  )
