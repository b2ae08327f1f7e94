/*
 * Holds the report tab as data: groups of entries, each of which ties a shown text to a page and
 * to the permission for it. `report` builds the entries whose pages share one folder, and the
 * others are written out as objects. The shown text and the permission menu are separate, since
 * the wording on the tab is often shorter than the menu's name. Several entries can lead to the
 * same page, so a path does not identify a report, but its id does.
 */
import type { Menu } from '@rules/menus'
import { domains } from '@/features/bill/domains'

/** The reports on the report tab, each with the permission menu that it needs. */

export interface ReportEntry {
  /** Any number that no other report has. Some pages with several views choose one by it. */
  id: number
  /**
   * The wording on the tab. It can be changed freely only if the entry names its menu separately,
   * because `report` otherwise uses the text as the menu.
   */
  text: string
  /** The permission menu that the user must be allowed to view. Of several, one is enough. */
  menu: Menu | Menu[]
  /**
   * Begins with a slash, which the test of the catalogue relies on when it looks up the page.
   */
  path: string
  /**
   * What the page is given besides. `report` cannot set it, so an entry that needs parameters is
   * written out, as 生产计划单查询 is.
   */
  params?: Record<string, unknown>
}

/**
 * Has no slash at its end, as `report` adds one. The paths given to `report` therefore begin
 * without one.
 */
const folder = '/pages/baobiao/ReportClassification'

/**
 * An entry for a report whose page is in the folder `ReportClassification`. Its permission menu has the name of the
 * report, unless another one is given.
 */
function report(id: number, path: string, text: Menu): ReportEntry
/**
 * For a text that is not itself a menu, the compiler demands the fourth argument: 销售订单明细 needs
 * 销售订单明细查询.
 */
function report(id: number, path: string, text: string, menu: Menu | Menu[]): ReportEntry
/**
 * Callers see only the two signatures above, not this one. That is what makes the cast of the
 * default sound: the menu can be left out only if the text is a `Menu`.
 */
function report(id: number, path: string, text: string, menu = text as Menu | Menu[]): ReportEntry {
  // For id 10, the path becomes
  // `/pages/baobiao/ReportClassification/SalesOrderStatistics/SalesOrderStatistics`, and 销售订单统计 is
  // both text and menu.
  return { id, text, menu, path: `${folder}/${path}` }
}

/**
 * Ids must be unique across all groups, not just within one, and they do not follow the order of
 * the entries: 9 and 100 end the first group. Entries 11, 13 and 15 share the page
 * `SalesStatistics`, so their ids and texts are what differs besides the menu. Menus may repeat:
 * 41, 43 and 45 all need 应收应付汇总表, while either of two menus is enough for 55. A menu added to a
 * permission group ending in 报表 needs an entry here, or the catalogue's test fails. `color` is the
 * name of a CSS variable, without `var()`.
 */
export const reportGroups: { title: string; titles: string; color: string; entries: ReportEntry[] }[] = [
  {
    title: '销售报表',
    titles: 'sales report',
    color: '--blue',
    entries: [
      report(10, 'SalesOrderStatistics/SalesOrderStatistics', '销售订单统计'),
      report(11, 'SalesStatistics/SalesStatistics', '销售统计(按商品)'),
      report(12, 'SalesOrderDetailsQuery/SalesOrderDetailsQuery', '销售订单明细', '销售订单明细查询'),
      report(13, 'SalesStatistics/SalesStatistics', '销售统计(按客户)'),
      report(14, 'SalesOrderExecution/SalesOrderExecution', '销售订单执行', '销售订单执行情况'),
      report(15, 'SalesStatistics/SalesStatistics', '销售统计(经手人)', '销售统计(按经手人)'),
      report(16, 'SalesGrossProfitStatement/SalesGrossProfitStatement', '销售毛利明细', '销售毛利明细查询'),
      report(17, 'SalesDetailsQuery/SalesDetailsQuery', '销售明细查询'),
      { id: 18, text: '销售单汇总表', menu: '销售单汇总表', path: '/pages/baobiao/SummaryOfSalesOrders' },
      report(19, 'SummaryOfSalesDiscounts/SummaryOfSalesDiscounts', '销售优惠汇总', '销售优惠汇总表'),
      report(9, 'otherOutboundStatistics/otherOutboundStatistics', '其他出库单统计'),
      report(100, 'ColorSizeSalesQuery/ColorSizeSalesQuery', '颜色尺码销售统计'),
    ],
  },
  {
    title: '采购报表',
    titles: 'purchase report',
    color: '--orange',
    entries: [
      report(20, 'PurchaseOrderStatistics/PurchaseOrderStatistics', '采购订单统计'),
      report(21, 'PurchaseStatistics/PurchaseStatistics', '采购统计(按商品)'),
      report(22, 'PurchaseOrderDetailsQuery/PurchaseOrderDetailsQuery', '采购订单明细', '采购订单明细查询'),
      report(23, 'PurchaseStatistics/PurchaseStatistics', '采购统计(供应商)', '采购统计(按供应商)'),
      report(24, 'PurchaseOrderExecution/PurchaseOrderExecution', '采购订单执行', '采购订单执行情况'),
      report(25, 'PurchaseDetailsQuery/PurchaseDetailsQuery', '采购明细查询'),
      report(26, 'otherInboundStatistics/otherInboundStatistics', '其他入库单统计'),
      report(101, 'ColorSizePurchaseQuery/ColorSizePurchaseQuery', '颜色尺码采购统计'),
    ],
  },
  {
    title: '库存报表',
    titles: 'Inventory report',
    color: '--green',
    entries: [
      report(30, 'WarehouseInventoryQuery/WarehouseInventoryQuery', '仓库库存查询', '库存查询'),
      { id: 31, text: '单据查询', menu: '单据查询', path: '/pages/baobiao/DocumentQuery' },
      report(
        32,
        'CommodityPurchaseSalesAndInventoryStatement/CommodityPurchaseSalesAndInventoryStatement',
        '商品进销存表',
        '商品进销存明细表',
      ),
      report(33, 'StockInAndstockOutDetails/StockInAndstockOutDetails', '出入库明细表', '出入库明细查询'),
      report(34, 'CommoditySerialNumberTrackingQuery/CommoditySerialNumberTrackingQuery', '商品序列号跟踪查询'),
      report(102, 'ColorSizeStoreQuery/ColorSizeStoreQuery', '颜色尺码库存查询', '颜色尺码库存统计'),
    ],
  },
  {
    title: '生产报表',
    titles: 'Production Report',
    color: '--ink-soft',
    entries: [
      {
        id: 60,
        text: '生产计划单查询',
        menu: '生产计划单查询',
        path: '/pages/baobiao/ProductionDetails',
        params: domains.production,
      },
      report(61, 'productionPlanDetails/list', '生产计划单明细', '生产计划单明细查询'),
      report(62, 'productionPickingStatistics/productionPickingStatistics', '生产领料出库统计', '生产领料出库单统计'),
      report(63, 'productionPickingDetails/productionPickingDetails', '生产领料出库明细', '生产领料明细查询'),
      report(64, 'productionReturnStatistics/productionReturnStatistics', '生产退料入库统计', '生产退料入库单统计'),
      report(65, 'finishedProductStatistics/list', '生产成品入库统计', '生产成品入库单统计'),
      report(66, 'finishedProductDetails/list', '生产成品入库明细', '生产成品入库明细查询'),
    ],
  },
  {
    title: '财务报表',
    titles: 'financial statements',
    color: '--blue-deep',
    entries: [
      report(40, 'StatementOfOperatingConditions/StatementOfOperatingConditions', '经营状况报表'),
      report(
        41,
        'SummaryOfAccountsReceivableAndPayable/SummaryOfAccountsReceivableAndPayable',
        '应收应付汇总',
        '应收应付汇总表',
      ),
      report(42, 'CashBankStatistics/CashBankStatistics', '现金银行余额', '现金银行统计表'),
      report(43, 'AccountsReceivableSummary/AccountsReceivableSummary', '应收款汇总表', '应收应付汇总表'),
      report(44, 'CustomerProfitGeneratingStatistics/CustomerProfitGeneratingStatistics', '客户创利统计'),
      report(45, 'AccountsPayableSummary/AccountsPayableSummary', '应付款汇总表', '应收应付汇总表'),
      report(47, 'ReconciliationbyInvoice/ReconciliationbyInvoice', '往来对账(按单据)'),
      report(48, 'reconciliationDetails/list', '往来对账(按明细)'),
      report(49, 'logisticsReconciliation/list', '物流往来对账'),
      report(50, 'logisticsSettlementOrder/list', '物流按单结算查询'),
      report(51, 'logisticsCollectAndPay/list', '物流应收应付汇总', '物流应收应付汇总表'),
      report(52, 'logisticsFreightStatistics/logisticsFreightStatistics', '物流运费统计表'),
      report(53, 'logisticsHandlingFees/logisticsHandlingFees', '物流手续费统计表'),
      report(54, 'collectAndPayStatistics/collectAndPayStatistics', '收支统计表'),
      report(55, 'InvoiceDetailsQuery/InvoiceDetailsQuery', '发票明细查询', [
        '发票明细查询（按单据）',
        '发票明细查询（按商品）',
      ]),
    ],
  },
]
