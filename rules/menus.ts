/**
 * The permissions of roles: the menus, each with the operations that a role can allow. Every one of them is checked
 * somewhere, so that each tick in the role editor has an effect.
 */

export const operationNames = {
  view: '查看',
  enter: '新增',
  edit: '修改',
  delete: '删除',
  cancel: '作废',
  verify: '审核',
  'de-approval': '反审',
  'red-flush': '红冲',
  stop: '终止',
  complete: '完成',
  'pre-verify': '预盘',
  profitloss: '盈亏处理',
  'final-confirm': '盘点确认',
  print: '打印',
  share: '分享',
  import: '导入',
  export: '导出',
}
export type Operation = keyof typeof operationNames

const viewOnly: Operation[] = ['view']
const viewAndEdit: Operation[] = ['view', 'edit']
const record: Operation[] = ['view', 'enter', 'edit', 'delete']
const invoice: Operation[] = ['view', 'enter', 'edit', 'cancel', 'print']
const count: Operation[] = ['view', 'enter', 'edit', 'cancel', 'pre-verify', 'profitloss', 'final-confirm']
/** Everybody who may view these bills may also print them. */
const bill: Operation[] = ['view', 'enter', 'edit', 'cancel', 'verify', 'de-approval', 'red-flush']
const printedBill: Operation[] = [...bill, 'print']
/** Operations of bills whose audit cannot be withdrawn; they can only be reversed. */
const finalBill = printedBill.filter((code) => code !== 'de-approval')
const sharedBill: Operation[] = [...printedBill, 'share']
const endOrder: Operation[] = ['stop', 'complete']

const each = <Name extends string>(operations: Operation[], ...menus: Name[]) =>
  Object.fromEntries(menus.map((menu) => [menu, operations])) as Record<Name, Operation[]>

/** Menus with their operations, in the groups of the role editor. */
export const menuGroups = {
  首页: each(viewOnly, '经营报表', '销售状况', '今日要办', '预警信息', '产品动态', '快捷设置', '我的商城'),
  销售管理: {
    ...each([...sharedBill, ...endOrder], '销售订单'),
    ...each(sharedBill, '销售出库', '销售退货', '销售换货', '其他出库单'),
  },
  采购管理: {
    ...each([...sharedBill, ...endOrder], '采购订单'),
    ...each(sharedBill, '采购入库', '采购退货', '采购换货', '其他入库单'),
  },
  库存管理: {
    ...each(count, '盘点单'),
    ...each(bill, '调拨单', '报损单', '报溢单', '序列号调整单'),
    ...each(
      bill.filter((code) => code !== 'de-approval'),
      '拆装单',
    ),
    ...each(viewAndEdit, '库存上下限设置'),
    ...each(viewOnly, '单据查询', '库存查询'),
  },
  生产管理: {
    ...each(record, '生产模板'),
    ...each([...printedBill, ...endOrder], '生产计划'),
    ...each(printedBill, '生产领料', '生产退料', '成品入库'),
  },
  财务管理: {
    ...each(finalBill, '收款结算单', '付款结算单', '其他收入单', '一般费用单', '转账单'),
    ...each(finalBill, '物流代收结算单', '物流代付结算单', '物流运费结算单'),
    ...each(bill, '成本调整单'),
    ...each(bill, '资金增加', '资金减少', '应收款增加', '应收款减少', '应付款增加', '应付款减少'),
    ...each(invoice, '销项发票信息', '进项发票信息'),
  },
  智能补货: each(viewAndEdit, '智能补货分析'),
  基本信息: {
    ...each(record, '商品信息', '往来单位', '员工信息', '仓库信息', '账户信息', '物流信息'),
    ...each(record, '颜色尺码', '客户物料编码'),
    ...each(viewOnly, '序列号'),
    ...each(['view', 'enter', 'edit'], '期初库存'),
    ...each(viewAndEdit, '期初应收应付', '期初账户余额', '期初开账/反开账', '打印设置'),
  },
  系统设置: {
    ...each(viewAndEdit, '系统配置', '权限设置', '价格优先级设置'),
    ...each(['edit'], '单据扩展属性'),
    ...each(viewOnly, '系统重置', '系统恢复', '操作日志'),
  },
  销售报表: each(
    viewOnly,
    '销售订单统计',
    '销售统计(按商品)',
    '销售订单明细查询',
    '销售统计(按客户)',
    '销售订单执行情况',
    '销售统计(按经手人)',
    '销售毛利明细查询',
    '销售明细查询',
    '销售单汇总表',
    '销售优惠汇总表',
    '其他出库单统计',
    '颜色尺码销售统计',
  ),
  采购报表: each(
    viewOnly,
    '采购订单统计',
    '采购统计(按商品)',
    '采购订单明细查询',
    '采购统计(按供应商)',
    '采购订单执行情况',
    '采购明细查询',
    '其他入库单统计',
    '颜色尺码采购统计',
  ),
  库存报表: each(viewOnly, '商品进销存明细表', '出入库明细查询', '商品序列号跟踪查询', '颜色尺码库存统计'),
  生产报表: each(
    viewOnly,
    '生产计划单明细查询',
    '生产领料出库单统计',
    '生产领料明细查询',
    '生产退料入库单统计',
    '生产成品入库单统计',
    '生产成品入库明细查询',
  ),
  财务报表: each(
    viewOnly,
    '经营状况报表',
    '应收应付汇总表',
    '现金银行统计表',
    '客户创利统计',
    '往来对账(按单据)',
    '往来对账(按明细)',
    '物流往来对账',
    '物流按单结算查询',
    '物流应收应付汇总表',
    '物流运费统计表',
    '物流手续费统计表',
    '收支统计表',
    '发票明细查询（按单据）',
    '发票明细查询（按商品）',
  ),
}

/** Permissions that belong to no menu. */
export const otherRights = ['补录单据', '查看商品成本价及经营数据'] as const

export type Permissions = Record<string, string[]>

/** Menus with another name in the list of applications. The permission to view the menu also shows that entry. */
export const entryNames = {
  库存上下限设置: '上下限设置',
  物流代收结算单: '物流代收',
  物流代付结算单: '物流代付',
  物流运费结算单: '物流运费',
  智能补货分析: '智能补货',
  账户信息: '银行账户',
  物流信息: '快递物流',
  生产计划: '生产计划单查询',
} as const

type MenuGroups = typeof menuGroups
type Grouped = { [Group in keyof MenuGroups]: keyof MenuGroups[Group] }[keyof MenuGroups]
/** Any name that a permission check accepts, so that a misspelt menu is a type error. */
export type Menu = Grouped | (typeof otherRights)[number] | (typeof entryNames)[keyof typeof entryNames]

/** Adds the permissions for `entryNames`. */
export function withEntries(permissions: Permissions): Permissions {
  const visible = Object.entries(entryNames).filter(([menu]) => permissions[menu]?.includes('view'))
  return { ...permissions, ...each(viewOnly, ...visible.map(([, name]) => name)) }
}

export const allPermissions: Permissions = withEntries(
  Object.assign(each(viewOnly, ...otherRights), ...Object.values(menuGroups)),
)

/** The right to print the bills of a menu. Some menus have none of their own: everybody who may view them may print. */
export const printRightOf = (menu: Menu): Operation => (allPermissions[menu].includes('print') ? 'print' : 'view')

/** The name of the group to which a menu belongs. */
export const groupOf = (menu: string) => Object.entries(menuGroups).find(([, menus]) => menu in menus)?.[0]
