import { accMul, fixed, round } from '@rules/exact'
import { billStatus } from '@rules/bill/types'
import { needs, paging, Refusal, Said, text, type Call, type Routes } from '../core/api'
import { goods, units, type KeptGoods } from './goods'
import { inBook } from './masters'
import { now } from '../core/time'
import { openingBills, openingLines, saveOpeningBill, type OpeningLine } from './openingStock'
import { moneyAccounts } from './moneyAccounts'
import { partners } from './partners'
import { warehouses } from './warehouses'

/** Entering what an account book starts with: stock, debts and balances. */

const path = '/hmxInitialInventory/hmxInitialInventory'
const stockMenu = '期初库存'

type Bill = NonNullable<ReturnType<typeof openingBills.get>>
type Line = NonNullable<ReturnType<typeof openingLines.get>>

/** The cells as a goods with its colours and their sizes. */
const attributesOf = ({ goodsId, cells }: OpeningLine) => ({
  id: goodsId,
  attributeList: [...new Set(cells.map(({ colorId }) => colorId))].map((colorId) => ({
    colorId,
    sizeList: cells.filter((cell) => cell.colorId === colorId),
  })),
})

function shownLine({ cells, serials, ...line }: Line) {
  const record = goods.get(line.goodsId) as KeptGoods
  const { goodsName, goodsNumber, goodsManyNorms, specialFunctionType } = record
  const unit = goodsManyNorms.find(({ id }) => id === line.unitId)
  const assist = goodsManyNorms.find(({ id }) => id === line.assistUnit)
  const zsNumber = accMul(line.number, line.scale)
  return {
    ...line,
    ...{ goodsName, goodsNumber, goodsManyNorms, specialFunctionType, zsNumber },
    baseUnit_dictText: text(units.get(record.baseUnit)?.unitName),
    goodsCode: text(unit?.barCode),
    norms: text(unit?.specs),
    ...(assist && { assistScale: assist.scale, assistNumber: fixed(zsNumber / Number(assist.scale), 2) }),
    attributeGoodsResponse: [attributesOf({ ...line, cells, serials })],
    serialNumberList: serials,
  }
}

const shown = (bill: Bill, opened: boolean | undefined, lines: Line[]) => ({
  ...bill,
  orderNumber: `QCKC${bill.id.padStart(6, '0')}`,
  status: opened ? billStatus.audited : billStatus.saved,
  hmxStorehouseId_dictText: warehouses.get(bill.hmxStorehouseId)?.storehouseName,
  infoList: lines.map(shownLine),
})

const whole = (bill: Bill, { book }: Call) =>
  shown(bill, book.opened, openingLines.find({ hmxStorehouseId: bill.hmxStorehouseId }))

/** A list shows the first goods of each bill. */
function page({ data, book }: Call) {
  const found = openingBills.page({ match: { hmxAccountBookId: book.id }, ...paging(data) })
  const records = found.records.map((bill) =>
    shown(bill, book.opened, [openingLines.first({ hmxStorehouseId: bill.hmxStorehouseId })!]),
  )
  return { ...found, records }
}

const oneBill = (call: Call) => {
  const bill = openingBills.get(call.data.id)
  if (bill?.hmxAccountBookId !== call.book.id) throw new Refusal('单据不存在或已删除')
  return bill
}

/** Those in use that have no bill yet. */
const freeWarehouses = ({ book }: Call) =>
  warehouses
    .find({ hmxAccountBookId: book.id, disableStatus: '1' })
    .filter(({ id }) => !openingBills.first({ hmxStorehouseId: id }))
    .map(({ id, storehouseName }) => ({ id, storehouseName }))

function refuseOpened({ book }: Call): void {
  if (book.opened) throw new Refusal('账套已经开账，期初数据不能修改')
}

const records = (value: unknown) => (Array.isArray(value) ? value : []) as Record<string, unknown>[]

function saveBill(call: Call, stored?: Bill) {
  refuseOpened(call)
  const { data, book } = call
  const { id: hmxStorehouseId } = stored
    ? { id: stored.hmxStorehouseId }
    : inBook(warehouses, call, data.hmxStorehouseId)
  const lines = records(data.hmxInitialInventoryInfoList).map((sent) => ({
    goods: inBook(goods, call, sent.goodsId) as KeptGoods,
    sent,
  }))
  const head = {
    hmxAccountBookId: book.id,
    hmxStorehouseId,
    putTime: text(data.putTime) || now(),
    isReplacementOrder: data.isReplacementOrder === 0 ? 0 : 1,
    remark: text(data.remark),
    postscript: text(data.postscript),
  }
  const id = saveOpeningBill(head, lines, stored?.id)
  return new Said('单据保存成功！', whole(openingBills.get(id)!, call))
}

/** Changes the named figures of the records that are sent, and nothing else. */
function enterFigures(
  call: Call,
  records: { get: typeof partners.get; change: typeof partners.change },
  name: string,
  figures: Record<string, string>,
) {
  refuseOpened(call)
  for (const sent of Array.isArray(call.body) ? (call.body as Record<string, unknown>[]) : []) {
    const record = inBook(records, call, sent.id)
    for (const [field, label] of Object.entries(figures).filter(([field]) => field in sent)) {
      const figure = Number(text(sent[field]).replaceAll(',', ''))
      if (Number.isNaN(figure)) throw new Refusal(`“${text(record[name])}”的${label}不是数字`)
      records.change(record.id, { [field]: round(figure, 2) })
    }
  }
  return new Said('保存成功')
}

export default {
  [`GET ${path}/getByPage`]: needs(stockMenu, 'view', page),
  [`GET ${path}/queryById`]: needs(stockMenu, 'view', (call) => whole(oneBill(call), call)),
  [`GET ${path}/unUseStorehouse`]: freeWarehouses,
  'POST /openAccount/enterOpeningInventory': needs(stockMenu, 'enter', (call) => saveBill(call)),
  'POST /openAccount/editOpeningInventory': needs(stockMenu, 'edit', (call) => saveBill(call, oneBill(call))),

  'POST /openAccount/enterOpeningCollectionAndPay': needs('期初应收应付', 'edit', (call) =>
    enterFigures(call, partners, 'companyName', {
      beginReceivable: '期初应收款',
      beginPayable: '期初应付款',
      receivableQuota: '应收信用额度',
      payableQuota: '应付信用额度',
    }),
  ),
  'POST /openAccount/enterOpeningBankBalance': needs('期初账户余额', 'edit', (call) =>
    enterFigures(call, moneyAccounts, 'bankName', { initialBalance: '期初余额' }),
  ),
} satisfies Routes
