/*
 * Builds default layouts from short rows, looked up by the Chinese name of the table. Flat tables
 * are in lists and tables with headings over their columns in groupedLists; both hold functions,
 * so each call returns new columns. The helpers above them add what the tables differ in:
 * positions, widths or groups.
 */
import { plainColumn, type Column, type ColumnGroup, type Layouts } from './column'

/** The default columns of settlements, replenishment and warehouses, whose layouts are stored as lists. */

type Row = [props: string, title: string, more?: Partial<Column>]

/**
 * The extra settings come last, so they replace the defaults of plainColumn, for example noModify.
 */
const column = ([props, morenName, more]: Row): Column => ({ ...plainColumn(props, morenName), ...more })

/**
 * The sort numbers start at 1 but the ids at 2, so the first row gets id "2" and sort 1, and the
 * third gets id "4" and sort 3. Inserting a row shifts the ids of those after it.
 */
const withPositions = (rows: Row[]) =>
  rows.map((row, index) => ({
    ...column(row),
    id: String(index + 2),
    morenSort: index + 1,
    zidingyiSort: index + 1,
  }))

/**
 * The two words fill in the titles: 应收 and 收款 give 应收款单号 and 本次收款金额. The five extension columns
 * are added outside withPositions, so they carry neither an id nor sort numbers.
 */
const settlement = (owed: string, paid: string) => [
  ...withPositions([
    ['startTime', `${owed}发生日期`],
    ['settlementOrderNumber', `${owed}款单号`],
    ['type', `${owed}款类型`],
    ['sysUserId_dictText', '经手人'],
    ['allPrice', `${owed}金额`],
    ['offPrice', '当前已结销'],
    ['surplusPrice', '当前剩余金额'],
    ['thisPrice', `本次${paid}金额`, { noModify: true }],
    ['remark', '备注', { noModify: true }],
    ['planDate', '计划结算日期'],
    ['expressNumber', '物流单号'],
  ]),
  ...['一', '二', '三', '四', '五'].map((number, index) =>
    column([`orderExtendField${index + 1}`, `单据扩展属性${number}`, { noCustom: true }]),
  ),
]

/**
 * Widths that differ from the 139px which the other columns of the collection table get.
 */
const collectionWidths: Record<string, string> = { startTime: '141px', settlementOrderNumber: '182px' }

const warehouse: Row[] = [
  ['storehouseName', '仓库名称', { isRequired: true }],
  ['storehouseCode', '仓库编码'],
  ['storehousePinyinCode', '拼音码'],
  ['storehouseTypeId_dictText', '仓库类别'],
  ['remark', '备注'],
  ['storehouseExtendField1', '扩展属性一'],
  ['storehouseExtendField2', '扩展属性二'],
  ['storehouseExtendField3', '扩展属性三'],
  ['storehouseExtendField4', '扩展属性四'],
  ['storehouseExtendField5', '扩展属性五'],
]

export const lists: Layouts = {
  // map also passes the index and the array, which column ignores because it takes a single row.
  仓库信息: () => warehouse.map(column),
  // noCustom marks just the extension columns here, so they stay without a width. The payment
  // table below uses the same columns with no widths at all.
  收款结算单: () =>
    settlement('应收', '收款').map((entry) =>
      entry.noCustom ? entry : { ...entry, cellWidth: collectionWidths[entry.props] ?? '139px' },
    ),
  付款结算单: () => settlement('应付', '付款'),
  库存上下限设置: () =>
    withPositions([
      ['goodsName', '商品名称'],
      ['goodsNumber', '商品编码'],
      ['specs', '规格'],
      ['barCode', '条形码'],
      ['baseUnit_dictText', '基本单位'],
      ['highStockShow', '库存上限'],
      ['miniStockShow', '库存下限'],
    ]),
}

/**
 * The width of the group is only a default, as the settings of a row are spread after it: 单位 gets
 * 80px in a group of 150px.
 */
const group = (label: string, cellWidth: string, rows: Row[]): ColumnGroup => ({
  label,
  show: true,
  subset: rows.map(([props, title, more]) => column([props, title, { cellWidth, ...more }])),
})

export const groupedLists: Layouts<ColumnGroup> = {
  智能补货分析: () => [
    group('商品信息', '150px', [
      ['goodsName', '商品名称'],
      ['goodsNumber', '商品编码'],
      ['goodSpecification', '规格'],
      ['baseUnit_dictText', '单位', { cellWidth: '80px' }],
      ['companyName', '所属供应商'],
      ['storehouseName', '所属仓库'],
      ['miniStock', '库存下限', { cellWidth: '100px' }],
      ['highStock', '库存上限', { cellWidth: '100px' }],
    ]),
    group('库存数量', '100px', [
      ['opNumber', '库存数量'],
      ['pending', '待审核数量'],
      ['userNumber', '可用库存'],
    ]),
    group('待执行订单数量', '100px', [
      ['purchaseOrder', '采购订单'],
      ['productionOrder', '生产订单'],
      ['salesOrder', '销售订单'],
      ['planNumber', '计划数量'],
    ]),
    group('补货计划', '150px', [
      ['purchaseNumber', '采购数量'],
      ['purchasePrice', '最近采购价'],
      ['estimatePurchaseFund', '预估采购资金'],
      ['suggestPlanProductionNumber', '建议计划生产数', { cellWidth: '100px' }],
      ['suggestPurchaseNumber', '建议采购量', { cellWidth: '100px' }],
    ]),
  ],
}
