/*
 * Holds the table of applications, grouped into areas, and a lookup by title that is built from
 * the table once, when the module loads. A saved list of shortcuts contains only titles, so the
 * title is the link between that list and the path and icon in the table. applicationsOf follows
 * this link and turns titles back into entries. A new application therefore needs only a row in
 * the table to be found by its title.
 */
import {
  ArrowDownWideNarrow,
  ArrowLeftRight,
  ArrowRightLeft,
  Banknote,
  Barcode,
  BookCopy,
  BookOpenCheck,
  Boxes,
  CalendarCheck,
  CircleMinus,
  CirclePlus,
  ClipboardList,
  ClipboardPen,
  CornerDownLeft,
  Factory,
  FileSearch,
  Fuel,
  Gauge,
  Hammer,
  HandCoins,
  ArchiveRestore,
  IdCard,
  Landmark,
  LayoutTemplate,
  ListChecks,
  LogIn,
  LogOut,
  Package,
  PackageMinus,
  PackagePlus,
  PackageSearch,
  PackageX,
  PiggyBank,
  Printer,
  Puzzle,
  Receipt,
  RefreshCcw,
  Repeat,
  RotateCcw,
  Scale,
  ScrollText,
  Settings2,
  ShieldCheck,
  SlidersHorizontal,
  Sparkles,
  SquareMinus,
  SquarePlus,
  Tags,
  TrendingDown,
  TrendingUp,
  Truck,
  Undo2,
  UserRoundMinus,
  UserRoundPlus,
  Users,
  Vault,
  Wallet,
  Warehouse,
} from '@lucide/vue'
import type { ApplicationTitle } from '@/common/utils/permissions'
import type { Component } from 'vue'

/** An entry on the application page. Lists of shortcuts refer to it by its title. */
export interface Application {
  /**
   * Must be unique across all areas, because it is the key of the lookup. Shortcut lists on the
   * server contain it, so after renaming a title, lists saved with the old one no longer show that
   * application.
   */
  title: ApplicationTitle
  /**
   * Starts with a slash, which the test cuts off before it searches the pages:
   * '/pages/serial/serial' is looked up as 'pages/serial/serial'. The page of a bill kind has to
   * match this string exactly, slash included.
   */
  path: string
  /**
   * The component itself, not its name, so a new icon has to be imported above. Entries may share
   * one, as 物流代收 and 快递物流 share Truck.
   */
  icon: Component
}

interface Area {
  /**
   * May equal the title of an entry, as 智能补货 does, because area names do not go into the lookup.
   */
  areaName: string
  iconList: Application[]
}

const entry = (title: ApplicationTitle, path: string, icon: Component): Application => ({
  title,
  path,
  icon,
})

/**
 * The area of an application cannot be derived from its path: 其他出库单 is listed under sales and
 * 成本调整单 under finance, though both paths lie in stockManage/stockBill.
 */
export const areas: Area[] = [
  {
    areaName: '销售管理',
    iconList: [
      entry('销售订单', '/pages/salesBills/salesOrder/salesOrder', ClipboardPen),
      entry('销售出库', '/pages/salesBills/salesDelivery/salesDelivery', PackageMinus),
      entry('销售退货', '/pages/salesBills/salesReturn/salesReturn', PackageX),
      entry('销售换货', '/pages/salesBills/salesExchange/salesExchange', Repeat),
      entry('其他出库单', '/pages/stockManage/stockBill/billOtherDelivary', LogOut),
    ],
  },
  {
    areaName: '采购管理',
    iconList: [
      entry('采购订单', '/pages/purchaseBills/purchaseOrder/purchaseOrder', ClipboardList),
      entry('采购入库', '/pages/purchaseBills/purchaseWarehousing/purchaseWarehousing', PackagePlus),
      entry('采购退货', '/pages/purchaseBills/purchaseReturn/purchaseReturn', Undo2),
      entry('采购换货', '/pages/purchaseBills/purchaseExchange/purchaseExchange', RefreshCcw),
      entry('其他入库单', '/pages/stockManage/stockBill/billOtherWarehousing', LogIn),
    ],
  },
  {
    areaName: '库存管理',
    iconList: [
      entry('盘点单', '/pages/stockManage/stockBill/billInventoryOrder', ListChecks),
      entry('调拨单', '/pages/stockManage/stockBill/billTransferOrder', ArrowLeftRight),
      entry('报损单', '/pages/stockManage/stockBill/billFrmLossOrder', TrendingDown),
      entry('报溢单', '/pages/stockManage/stockBill/billOverflowOrder', TrendingUp),
      entry('序列号调整单', '/pages/serial/serial', Barcode),
      entry('上下限设置', '/pages/stockManage/stockBill/billStockSettings', Gauge),
      entry('单据查询', '/pages/baobiao/DocumentQuery', FileSearch),
      entry(
        '库存查询',
        '/pages/baobiao/ReportClassification/WarehouseInventoryQuery/WarehouseInventoryQuery',
        PackageSearch,
      ),
      entry('拆装单', '/pages/stockManage/stockBill/billDisassemble', Puzzle),
    ],
  },
  {
    areaName: '生产管理',
    iconList: [
      entry('生产模板', '/pages/productionManage/productionTemplate/productionTemplate', LayoutTemplate),
      entry('生产计划', '/pages/productionManage/productionPlan/productionPlan', CalendarCheck),
      entry('生产领料', '/pages/productionManage/productionPicking/productionPicking', Hammer),
      entry('生产退料', '/pages/productionManage/productionReturn/productionReturn', CornerDownLeft),
      entry('成品入库', '/pages/productionManage/finishedProductWarehousing/finishedProductWarehousing', Factory),
    ],
  },
  {
    areaName: '财务管理',
    iconList: [
      entry('收款结算单', '/pages/paymentBills/billCollectionSettlement', HandCoins),
      entry('付款结算单', '/pages/paymentBills/billPaymentSettlement', Banknote),
      entry('其他收入单', '/pages/paymentBills/billOtherSettlement', PiggyBank),
      entry('一般费用单', '/pages/paymentBills/billGeneralSettlement', Receipt),
      entry('转账单', '/pages/paymentBills/billTransferSettlement', ArrowRightLeft),
      entry('成本调整单', '/pages/stockManage/stockBill/billCostAdjustment', SlidersHorizontal),
      entry('物流代收', '/pages/paymentBills/logisticsCollection', Truck),
      entry('物流代付', '/pages/paymentBills/logisticsPaymentAgency', Wallet),
      entry('物流运费', '/pages/paymentBills/logisticsFreightSettlement', Fuel),
      entry('资金增加', '/pages/ziJinZengJia/ziJinZengJia', CirclePlus),
      entry('资金减少', '/pages/ziJinJianShao/ziJinJianShao', CircleMinus),
      entry('应收款增加', '/pages/yingShouKuanZengJia/yingShouKuanZengJia', UserRoundPlus),
      entry('应收款减少', '/pages/yingShouKuanJianShao/yingShouKuanJianShao', UserRoundMinus),
      entry('应付款增加', '/pages/yingFuKuanZengJia/yingFuKuanZengJia', SquarePlus),
      entry('应付款减少', '/pages/yingFuKuanJianShao/yingFuKuanJianShao', SquareMinus),
    ],
  },
  {
    areaName: '智能补货',
    iconList: [entry('智能补货', '/pages/smartReplenish/smart', Sparkles)],
  },
  {
    areaName: '基本信息',
    iconList: [
      entry('商品信息', '/pages/goods_info/goods_list_manage', Package),
      entry('往来单位', '/pages/wanglai_company/wanglai_company', Users),
      entry('员工信息', '/pages/staff/staff', IdCard),
      entry('仓库信息', '/pages/warehouse/warehouse', Warehouse),
      entry('账户信息', '/pages/zhanghuxinxi/account_list', Landmark),
      entry('快递物流', '/pages/express/express', Truck),
      entry('期初库存', '/pages/opening/openingStockList', Boxes),
      entry('期初应收应付', '/pages/opening/qichuyingshouyingfu', Scale),
      entry('期初账户', '/pages/opening/qichuzhanghuyue', Vault),
      entry('开账/反开账', '/pages/login/openAccountTime', BookOpenCheck),
      entry('打印设置', '/pages/printSet/printSet', Printer),
      entry('客户物料编码', '/pages/materialCode/materialCode', Tags),
    ],
  },
  {
    areaName: '系统设置',
    iconList: [
      entry('系统配置', '/pages/system_config/system_config', Settings2),
      entry('账套管理', '/pages/account_manage/account_manage', BookCopy),
      entry('权限设置', '/pages/power_sets/power_sets', ShieldCheck),
      entry('价格优先级', '/pages/pricePriority/pricePriority', ArrowDownWideNarrow),
      entry('系统重置', '/pages/system_reset/system_reset', RotateCcw),
      entry('系统恢复', '/pages/system_return/system_return', ArchiveRestore),
      entry('操作日志', '/pages/operation_log/operation_log', ScrollText),
    ],
  },
]

/**
 * The keys are plain strings, so that titles from a saved list can be looked up even if they are
 * not an ApplicationTitle. If two entries had the same title, the later one would replace the
 * earlier one without an error.
 */
const applications = new Map<string, Application>(
  areas.flatMap(({ iconList }) => iconList).map((application) => [application.title, application]),
)

/** The applications with these titles, in the same order. Unknown titles are left out. */
export const applicationsOf = (titles: string[]) => titles.flatMap((title) => applications.get(title) ?? [])

/**
 * The default list has exactly this many titles, so adding one there exceeds the limit.
 * applicationsOf does not shorten a list.
 */
export const maxShortcuts = 12

/**
 * loadShortcuts saves these titles as the user's own list when the server has none for the account
 * book, so a later change here does not reach lists that are already saved. If that save fails,
 * they are used unsaved. The compiler sees plain strings and does not compare them with
 * ApplicationTitle: a misspelled title would just be missing from the page.
 */
export const defaultShortcuts = [
  '销售订单',
  '销售出库',
  '单据查询',
  '库存查询',
  '采购订单',
  '采购入库',
  '收款结算单',
  '商品信息',
  '其他入库单',
  '其他出库单',
  '往来单位',
  '账套管理',
]
