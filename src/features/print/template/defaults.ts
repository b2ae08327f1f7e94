/*
 * Builds the template that a type of bill starts with, and detects stored ones that lack the
 * remark column. `addDefaultTemplate` clones the shared `baseData` and the field table of the
 * type, then fills in what depends on the type. `hasGoods` decides both whether the goods section
 * is shown and whether a template can be outdated, so a change to it affects both.
 */
import type { AccountBook } from '@/common/utils/session'
import { cloneObj } from '@/common/utils/util'
import { storage } from '@/platform/storage'
import { bill } from '@rules/print/fields'
import type { FieldTable, Labels } from '@rules/print/fieldTable'
import {
  among,
  balanceTypes,
  invoiceTypes,
  moneyTypes,
  purchaseTypes,
  salesTypes,
  settlementTypes,
} from '@rules/print/types'
import type { Template } from './template'

/** Both can be set when the application is built; see README.md. */
const companyName: string = import.meta.env.VITE_RECEIPT_TITLE ?? ''
/**
 * The fallback is a path without a host, which `printCode` completes with `location.origin` before
 * it prints the code.
 */
const samplePicture: string = import.meta.env.VITE_SAMPLE_QR_URL ?? '/icon-192.png'

/**
 * Turns a table of labels by field into entries that are all switched on: `{ norms: '商品规格' }`
 * gives `{ name: '商品规格', props: 'norms', selected: true }`.
 */
const selected = (labels: Labels) => Object.entries(labels).map(([props, name]) => ({ name, props, selected: true }))
const qrEntry = (id: string, title: string) => ({ id, title, url: samplePicture, titleEdit: false, selected: false })

const [sampleDay, samplePhone, sampleAddress] = ['2021-06-28', '13800000000', '示例路1号']

const sampleFigures = {
  number: '10.00',
  salePrice: '100.00',
  discountRate: '0.00',
  discountUnitPrice: '100.00',
  taxRate: '0.00',
  taxUnitPrice: '100.00',
  taxPrice: '0.00',
  allPrice: '1000.00',
}

/**
 * Each figure appears under two names with the same value, for example `number` and `numberShow`,
 * both '10.00'.
 */
const sampleLine = {
  idx: 1,
  goodsNumber: '20210628',
  goodsCode: '123456',
  goodsName: '电脑',
  norms: '900*400',
  unit: '台',
  hmxStorehouseId_dictText: '主仓库',
  ...sampleFigures,
  ...Object.fromEntries(Object.entries(sampleFigures).map(([field, figure]) => [`${field}Show`, figure])),
  isGive: '否',
}

const sampleHead = {
  companyName: '示例客户',
  companyUserName: '张三',
  phone: samplePhone,
  address: sampleAddress,
  orderNumber: 'XSCKD20210608003',
  text: '',
  hmxOutStorehouseId_dictText: '主仓库',
  hmxStorehouseId_dictText: '主仓库',
  sysUserId_dictText: '超级用户',
  outTime: sampleDay,
  orderTime: sampleDay,
  putTime: sampleDay,
  createOrderDate: `${sampleDay} 15:20:00`,
  expressName: '',
  expressNumber: '',
  expressPayPrice: '',
  expressPrice: '',
}

const sampleFoot = {
  createName: '超级用户',
  createOrderDate: sampleDay,
  footPhone: samplePhone,
  footAddress: sampleAddress,
  remark: '以上货品请核对数量，如有疑问请及时联系本公司，谢谢合作！',
  receivablePrice: '0.00',
  appendRemark: '',
  beforeDebt: '0.00',
  totalDebt: '0.00',
  collectionPrice: '0.00',
}

/**
 * `sort` counts from 1 but code finds sections by index, so the section with sort 8 is
 * `template[7]`.
 */
const section = (sort: number, title: string, unfold = false) => ({ title, sort, unfold })

/**
 * The order and the number of sections must stay as they are: `readTemplate` rejects a list whose
 * length is not nine.
 */
const baseData: Template = [
  { ...section(1, '模板名称', true), type: '' },
  {
    ...section(2, '单据样式'),
    logo: { url: '', selected: false },
    titleStyle: { size: 0, bold: true, underline: false, content: companyName },
    subTitleStyle: { size: 25, bold: true, underline: false, content: '' },
    tableHead: { size: 0, bold: true },
    tableBody: { size: 0, bold: false },
  },
  { ...section(3, '基本信息'), columnData: [], otherData: sampleHead },
  {
    ...section(4, '商品信息'),
    hide: false,
    columnData: selected({ goodsName: '商品名称', goodsNumber: '商品编码', goodsCode: '商品条码', norms: '商品规格' }),
  },
  {
    ...section(5, '商品明细'),
    columnData: [],
    tableData: [{ ...sampleLine, changeType: '换出' }],
    tableData1: [{ ...sampleLine, changeType: '换入' }],
  },
  { ...section(6, '金额信息'), columnData: [], otherData: sampleFoot },
  {
    ...section(7, '物流信息'),
    showExpress: false,
    columnData: selected({
      expressName: '物流公司',
      expressNumber: '物流单号',
      expressPrice: '物流运费',
      expressPayPrice: '物流代收',
    }),
  },
  { ...section(8, '备注信息', true), remark: '', showRemark: true, showTime: true, bottomGreeting: '欢迎下次光临' },
  { ...section(9, '底部二维码'), qrList: [qrEntry('1', '二维码'), qrEntry('2', '小程序')] },
]

/** The types of bill for which the user can set up a template, in the order of the list. */
export const billList = [
  ...salesTypes,
  ...purchaseTypes,
  ...['收款结算单', '付款结算单', '一般费用单', '其他收入单', '物流代收结算单', '物流代付结算单', '物流运费结算单'],
  ...['转账单', '盘点单', '调拨单同价调拨', '调拨单变价调拨', '报损单', '报溢单', '成本调整单'],
  ...['其他入库单', '其他出库单', '库存上下限设置'],
  ...balanceTypes,
  ...invoiceTypes,
  ...['拆装单', '生产计划单', '生产领料单', '生产退料单'],
]

/**
 * A type in none of these groups counts as having goods, so a new group without goods must be
 * added here.
 */
const hasGoods = (type: string) => !among([...settlementTypes, ...moneyTypes, ...balanceTypes, ...invoiceTypes], type)

/**
 * The two types in the first test need their own title, so they come before the test for all
 * settlement types. Money types that match no test get 商品明细, but `addDefaultTemplate` hides that
 * section.
 */
function titleOfLines(type: string): string {
  if (among(['收款结算单', '物流代收结算单'], type)) return '核销收款明细'
  if (among(settlementTypes, type)) return '核销付款明细'
  return among([...balanceTypes, ...invoiceTypes], type) ? '单据明细' : '商品明细'
}

/** Not offered as columns, because they have their place in the line above, beside the quantity, or none. */
const noColumns = ['序号', '商品名称', '商品编码', '条形码', '规格', '单位']

/**
 * Stands in for a type without a field table, such as 库存上下限设置, whose template then has empty
 * column lists.
 */
const noFields: FieldTable = { billHead: [], billBody: {}, billFoot: [] }

export function addDefaultTemplate(type: string): Template {
  const template = cloneObj(baseData)
  // These names refer to the sections inside the clone, so the assignments below change `template`
  // itself.
  const [name, style, head, goods, lines, amounts] = template
  const { billHead, billBody, billFoot } = cloneObj(bill[type] ?? noFields)
  name.type = style.subTitleStyle.content = type
  // The title set at build time wins. Otherwise the company of the current account book is read on
  // each call, and without one the title stays empty, so `title` prints no line for it.
  style.titleStyle.content ||= storage.get<AccountBook>('account_book')?.companyName ?? ''
  head.columnData = billHead
  goods.hide = !hasGoods(type)
  lines.hide = among(moneyTypes, type)
  lines.title = titleOfLines(type)
  // Columns that are switched off stay in the list. The remark column must be among them, because
  // `isOutdated` searches this list for it.
  lines.columnData = Object.values(billBody).filter(({ morenName }) => !noColumns.includes(morenName))
  amounts.columnData = billFoot
  return template
}

/** Whether a template for a bill with goods dates from before the remark column was introduced. */
export const isOutdated = (type: string, template: Template) =>
  hasGoods(type) && type in bill && !JSON.stringify(template[4].columnData).includes('remark')
