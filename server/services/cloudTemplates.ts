/*
 * Turns the field tables of the print rules into templates, stored as JSON text. cloudTemplatesOf
 * finds the kind of document and the field table for a type of bill, and one of three content
 * functions then chooses the head, the lines and the foot. That content is the same for all paper
 * formats. Fields travel as labels, objects from props to title, so their key order is the order
 * of printing, and a later entry with the same props replaces the title but keeps the place.
 */
import type { CloudColumn, CloudFields, CloudLines, CloudTemplate } from '@rules/print/cloudTemplate'
import { bill } from '@rules/print/fields'
import { keyed, listed, notes, type FieldTable, type Labels } from '@rules/print/fieldTable'
import {
  among,
  balanceTypes,
  cloudDocumentOf,
  exchangeTypes,
  invoiceTypes,
  purchaseTypes,
  settlementTypes,
} from '@rules/print/types'

/**
 * Templates for cloud printers. No page can design them, so the server generates one for each type of bill and paper
 * format, from the fields that can be printed.
 */

/** The fields above the lines of a bill, the columns of its lines, and the fields below them. */
type Content = [head: CloudFields['columnData'], lines: Omit<CloudLines, 'tableData'>, foot: CloudFields['columnData']]

/**
 * Columns that are not listed here get a width of 85.
 */
const widths: Record<string, number> = {
  idx: 40,
  changeType: 45,
  unit: 45,
  goodsName: 180,
  norms: 150,
  orderNumber: 150,
}

/**
 * Marks each column as shown, so callers have to leave out unwanted columns beforehand.
 */
const columns = (labels: Labels): CloudColumn[] =>
  Object.entries(labels).map(([props, morenName]) => ({
    props,
    morenName,
    morenState: true,
    width: widths[props] ?? 85,
  }))

const labelsOf = (entries: FieldTable['billHead']): Labels =>
  Object.fromEntries(Object.values(entries).map(({ props, name }) => [props, name]))

const columnTitlesOf = ({ billBody }: FieldTable, isWanted: (column: CloudColumn) => boolean): Labels =>
  Object.fromEntries(
    Object.values(billBody)
      .filter(isWanted)
      .map(({ props, morenName }) => [props, morenName]),
  )

const rowNumber = { idx: '序号' }
const creation = { createName: '制单人', createOrderDate: '制单日期' }

/**
 * Invoices take their columns from the field table; other documents with goods have a fixed set.
 * There an exchange shows the type of each line in place of the row number.
 */
function goodsColumns(type: string, table: FieldTable): Labels {
  const goods = { goodsName: '商品名称', norms: '规格', unit: '单位' }
  const figures = { numberShow: '数量', taxUnitPriceShow: '单价', allPriceShow: '金额' }
  if (!among(invoiceTypes, type))
    return {
      ...(among(exchangeTypes, type) ? { changeType: '类型' } : rowNumber),
      ...goods,
      ...figures,
      remark: '备注',
    }
  // These three are printed even if morenState is off. They also come right after the row number,
  // because keys that the second spread repeats keep their first place.
  const source = columnTitlesOf(table, ({ props }) => ['orderTime', 'orderNumber', 'goodsName'].includes(props))
  return { ...rowNumber, ...source, ...columnTitlesOf(table, ({ morenState }) => morenState) }
}

/**
 * The general labels come first in each part, so that the table can replace them: if billHead has
 * its own name for phone, that name is printed where 电话 would stand.
 */
function goodsContent(type: string, table: FieldTable): Content {
  const dates = { orderTime: '订单日期', outTime: '单据日期', putTime: '单据日期' }
  const partner = { companyName: among(purchaseTypes, type) ? '供应商' : '往来单位', phone: '电话', address: '地址' }
  const business = { footAddress: '地址', footPhone: '电话' }
  // The page labels this field 本次收款 (received) even on a refund, so refunds are printed without it.
  const foot = Object.values(table.billFoot).filter(({ name }) => name !== '本次退款')
  return [
    keyed({ ...partner, ...dates, ...labelsOf(table.billHead) }),
    { columnData: columns(goodsColumns(type, table)) },
    keyed({ ...business, ...labelsOf(foot), ...creation }),
  ]
}

/** Fields whose formatted value the page sends in another field, with `Show` after the name. */
const withDisplayCopy = ['price', 'goodsPrice', 'updateNumber', 'newPrice', 'trimPrice']
/**
 * Renames { price: '单价', unit: '单位' } to { priceShow: '单价', unit: '单位' }. Widths are looked up
 * after this, under the new name.
 */
const withDisplayFields = (labels: Labels): Labels =>
  Object.fromEntries(
    Object.entries(labels).map(([props, name]) => [withDisplayCopy.includes(props) ? `${props}Show` : props, name]),
  )

/**
 * The total is put in front of the foot under a field with a formatted value, and so totalMoney is
 * dropped from the table's own foot to avoid printing it twice. Head fields are left out by name,
 * columns by props.
 */
function stockContent(type: string, table: FieldTable): Content {
  const head = Object.values(table.billHead).filter(({ name }) => name !== '单据编号')
  const titles = columnTitlesOf(table, ({ props, morenState }) => morenState && props !== 'goodsCode')
  const total = among(balanceTypes, type) ? 'totalMoneyShow' : 'allPriceShow'
  const foot = Object.values(table.billFoot).filter(({ props }) => props !== 'totalMoney')
  return [head, { columnData: columns(withDisplayFields(titles)) }, [...listed({ [total]: '合计金额' }), ...foot]]
}

/**
 * Types among settlementTypes print every column of the table, whatever its morenState. The others
 * get fixed columns: a transfer shows the receiving account, other income 收入名称, and the rest 费用名称.
 */
function settlementContent(type: string, table: FieldTable): Content {
  const fees =
    type === '转账单'
      ? { inBankId_dictText: '转入账户', inPrice: '金额' }
      : { costName: type === '其他收入单' ? '收入名称' : '费用名称', price: '金额' }
  const titles = among(settlementTypes, type) ? columnTitlesOf(table, () => true) : { ...fees, remark: '备注' }
  // The account is the only field taken from the foot of the table, and it moves to the head.
  // Without it, undefined is spread, which adds nothing.
  const { bankId_dictText } = labelsOf(table.billFoot)
  return [
    keyed({ ...labelsOf(table.billHead), ...(bankId_dictText && { bankId_dictText }) }),
    {
      columnData: columns({ ...rowNumber, ...(titles as Labels) }),
      topColumnData: columns({ ...rowNumber, bankName: '账户名称', price: '金额', remark: '备注' }),
    },
    keyed({ sysUserId_dictText: '经手人', ...creation, ...notes }),
  ]
}

/**
 * The keys have to match the results of cloudDocumentOf, which select the function.
 */
const contentOf = { goods: goodsContent, stock: stockContent, settlement: settlementContent }

/**
 * typeValue goes into the template and its id, name only into the title that is shown. For 转账单 on
 * A4 these are 转账单-A4 and 转账单（A4横向）.
 */
const paperFormats = [
  { typeValue: '二等分', name: '二等分' },
  { typeValue: '三等分', name: '三等分' },
  { typeValue: 'A4', name: 'A4横向' },
]

/**
 * Gives an empty list for a type that has no cloud document or no field table.
 */
export function cloudTemplatesOf(orderType: string, companyName: string) {
  const [document, table] = [cloudDocumentOf(orderType), bill[orderType]]
  if (!document || !table) return []
  const [head, lines, foot] = contentOf[document](orderType, table)
  // Documents with goods need font sizes with the unit 号, all others need plain numbers.
  const font = (size: number, bold = false) => ({ size: document === 'goods' ? `${size}号` : size, bold })
  return paperFormats.map(({ typeValue, name }) => {
    const template: CloudTemplate = [
      { type: orderType },
      { typeValue, padding: { top: 10, bottom: 10, left: 20, right: 20 } },
      {
        logo: { selected: false, url: '' },
        titleStyle: { ...font(20, true), underline: false, content: companyName },
        subTitleStyle: { ...font(16), underline: false, content: orderType },
        tableHead: font(12, true),
        tableBody: font(12),
      },
      { headHeight: 28, rowHeight: 26, footHeight: 26 },
      { columnData: head },
      { ...lines, tableData: [] },
      { columnData: foot },
      { qrList: [] },
    ]
    return {
      id: `${orderType}-${typeValue}`,
      orderType,
      name: `${orderType}（${name}）`,
      isNew: 0,
      value: JSON.stringify(template),
    }
  })
}
