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
  id: number
  title: ApplicationTitle
  path: string
  icon: Component
}

interface Area {
  areaName: string
  iconList: Application[]
}

const entry = (id: number, title: ApplicationTitle, path: string, icon: Component): Application => ({
  id,
  title,
  path,
  icon,
})

export const areas: Area[] = [
  {
    areaName: '销售管理',
    iconList: [
      entry(11, '销售订单', '/pages/salesBills/salesOrder/salesOrder', ClipboardPen),
      entry(12, '销售出库', '/pages/salesBills/salesDelivery/salesDelivery', PackageMinus),
      entry(13, '销售退货', '/pages/salesBills/salesReturn/salesReturn', PackageX),
      entry(14, '销售换货', '/pages/salesBills/salesExchange/salesExchange', Repeat),
      entry(40, '其他出库单', '/pages/stockManage/stockBill/billOtherDelivary', LogOut),
    ],
  },
  {
    areaName: '采购管理',
    iconList: [
      entry(21, '采购订单', '/pages/purchaseBills/purchaseOrder/purchaseOrder', ClipboardList),
      entry(22, '采购入库', '/pages/purchaseBills/purchaseWarehousing/purchaseWarehousing', PackagePlus),
      entry(23, '采购退货', '/pages/purchaseBills/purchaseReturn/purchaseReturn', Undo2),
      entry(24, '采购换货', '/pages/purchaseBills/purchaseExchange/purchaseExchange', RefreshCcw),
      entry(39, '其他入库单', '/pages/stockManage/stockBill/billOtherWarehousing', LogIn),
    ],
  },
  {
    areaName: '库存管理',
    iconList: [
      entry(31, '盘点单', '/pages/stockManage/stockBill/billInventoryOrder', ListChecks),
      entry(32, '调拨单', '/pages/stockManage/stockBill/billTransferOrder', ArrowLeftRight),
      entry(33, '报损单', '/pages/stockManage/stockBill/billFrmLossOrder', TrendingDown),
      entry(34, '报溢单', '/pages/stockManage/stockBill/billOverflowOrder', TrendingUp),
      entry(68, '序列号调整单', '/pages/serial/serial', Barcode),
      entry(36, '上下限设置', '/pages/stockManage/stockBill/billStockSettings', Gauge),
      entry(37, '单据查询', '/pages/baobiao/DocumentQuery', FileSearch),
      entry(
        38,
        '库存查询',
        '/pages/baobiao/ReportClassification/WarehouseInventoryQuery/WarehouseInventoryQuery',
        PackageSearch,
      ),
      entry(79, '拆装单', '/pages/stockManage/stockBill/billDisassemble', Puzzle),
    ],
  },
  {
    areaName: '生产管理',
    iconList: [
      entry(80, '生产模板', '/pages/productionManage/productionTemplate/productionTemplate', LayoutTemplate),
      entry(81, '生产计划', '/pages/productionManage/productionPlan/productionPlan', CalendarCheck),
      entry(82, '生产领料', '/pages/productionManage/productionPicking/productionPicking', Hammer),
      entry(83, '生产退料', '/pages/productionManage/productionReturn/productionReturn', CornerDownLeft),
      entry(84, '成品入库', '/pages/productionManage/finishedProductWarehousing/finishedProductWarehousing', Factory),
    ],
  },
  {
    areaName: '财务管理',
    iconList: [
      entry(41, '收款结算单', '/pages/paymentBills/billCollectionSettlement', HandCoins),
      entry(42, '付款结算单', '/pages/paymentBills/billPaymentSettlement', Banknote),
      entry(44, '其他收入单', '/pages/paymentBills/billOtherSettlement', PiggyBank),
      entry(43, '一般费用单', '/pages/paymentBills/billGeneralSettlement', Receipt),
      entry(48, '转账单', '/pages/paymentBills/billTransferSettlement', ArrowRightLeft),
      entry(35, '成本调整单', '/pages/stockManage/stockBill/billCostAdjustment', SlidersHorizontal),
      entry(45, '物流代收', '/pages/paymentBills/logisticsCollection', Truck),
      entry(46, '物流代付', '/pages/paymentBills/logisticsPaymentAgency', Wallet),
      entry(47, '物流运费', '/pages/paymentBills/logisticsFreightSettlement', Fuel),
      entry(62, '资金增加', '/pages/ziJinZengJia/ziJinZengJia', CirclePlus),
      entry(63, '资金减少', '/pages/ziJinJianShao/ziJinJianShao', CircleMinus),
      entry(64, '应收款增加', '/pages/yingShouKuanZengJia/yingShouKuanZengJia', UserRoundPlus),
      entry(65, '应收款减少', '/pages/yingShouKuanJianShao/yingShouKuanJianShao', UserRoundMinus),
      entry(66, '应付款增加', '/pages/yingFuKuanZengJia/yingFuKuanZengJia', SquarePlus),
      entry(67, '应付款减少', '/pages/yingFuKuanJianShao/yingFuKuanJianShao', SquareMinus),
    ],
  },
  {
    areaName: '智能补货',
    iconList: [entry(49, '智能补货', '/pages/smartReplenish/smart', Sparkles)],
  },
  {
    areaName: '基本信息',
    iconList: [
      entry(51, '商品信息', '/pages/goods_info/goods_list_manage', Package),
      entry(52, '往来单位', '/pages/wanglai_company/wanglai_company', Users),
      entry(53, '员工信息', '/pages/staff/staff', IdCard),
      entry(54, '仓库信息', '/pages/warehouse/warehouse', Warehouse),
      entry(55, '账户信息', '/pages/zhanghuxinxi/account_list', Landmark),
      entry(56, '快递物流', '/pages/express/express', Truck),
      entry(57, '期初库存', '/pages/opening/openingStockList', Boxes),
      entry(58, '期初应收应付', '/pages/opening/qichuyingshouyingfu', Scale),
      entry(59, '期初账户', '/pages/opening/qichuzhanghuyue', Vault),
      entry(60, '开账/反开账', '/pages/login/openAccountTime', BookOpenCheck),
      entry(510, '打印设置', '/pages/printSet/printSet', Printer),
      entry(61, '客户物料编码', '/pages/materialCode/materialCode', Tags),
    ],
  },
  {
    areaName: '系统设置',
    iconList: [
      entry(71, '系统配置', '/pages/system_config/system_config', Settings2),
      entry(72, '账套管理', '/pages/account_manage/account_manage', BookCopy),
      entry(73, '权限设置', '/pages/power_sets/power_sets', ShieldCheck),
      entry(74, '价格优先级', '/pages/pricePriority/pricePriority', ArrowDownWideNarrow),
      entry(76, '系统重置', '/pages/system_reset/system_reset', RotateCcw),
      entry(77, '系统恢复', '/pages/system_return/system_return', ArchiveRestore),
      entry(78, '操作日志', '/pages/operation_log/operation_log', ScrollText),
    ],
  },
]

const applications = new Map<string, Application>(
  areas.flatMap(({ iconList }) => iconList).map((application) => [application.title, application]),
)

/** The applications with these titles, in the same order. Unknown titles are left out. */
export const applicationsOf = (titles: string[]) => titles.flatMap((title) => applications.get(title) ?? [])

export const maxShortcuts = 12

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
