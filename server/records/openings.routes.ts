import { billStatus } from '@rules/bill/types'
import { accMul, fixed, hiddenFigure } from '@rules/exact'
import { seesCosts } from '../access/books'
import { anyMember, needs, paging, Refusal, Success, text, type Call, type Routes } from '../core/api'
import type { Collection } from '../core/collection'
import { changedSince, field, onlyTyped, read, readSent, type Description } from '../core/input'
import { memoize } from '../core/memo'
import { now } from '../core/time'
import { attributeName } from './attributes'
import { goods, goodsOfLine, units, type StoredGoods } from './goods'
import { createdBy, refuseOutdated, withNextRevision, type Master } from './masters'
import { accountOpening, moneyAccounts } from './moneyAccounts'
import {
  holdsOpeningStock,
  openingBills,
  openingLineFields,
  openingLines,
  saveOpeningBill,
  type OpeningLine,
} from './openingStock'
import { markChangedGoods } from './openings'
import { partnerOpening, partners } from './partners'
import { refuseForeignWarehouse, warehouses, warehousesOpenTo, warehouseRestriction } from './warehouses'

/** Requests to enter the opening stock, debts and account balances. */

const path = '/hmxInitialInventory/hmxInitialInventory'
const stockMenu = '期初库存'

type Bill = NonNullable<ReturnType<typeof openingBills.get>>
type Line = NonNullable<ReturnType<typeof openingLines.get>>
type NameReader = (id: string) => string

/** The quantities by colour and size in the form that pages read: a goods with its colours, each with its sizes. */
const attributesOf = ({ goodsId, cells }: Pick<OpeningLine, 'goodsId' | 'cells'>, nameOf: NameReader) => ({
  id: goodsId,
  attributeList: [...new Set(cells.map(({ colorId }) => colorId))].map((colorId) => ({
    colorId,
    colorName: nameOf(colorId),
    sizeList: cells
      .filter((cell) => cell.colorId === colorId)
      .map((cell) => ({ ...cell, sizeName: nameOf(cell.sizeId) })),
  })),
})

/** A line as pages read it. */
function shownLine({ cells, serials, ...line }: Line, unitName: NameReader, nameOfAttribute: NameReader) {
  const record = goods.get(line.goodsId) as StoredGoods
  const { goodsName, goodsNumber, goodsManyNorms, specialFunctionType } = record
  const unit = goodsManyNorms.find(({ id }) => id === line.unitId)
  const assist = goodsManyNorms.find(({ id }) => id === line.assistUnit)
  const zsNumber = accMul(line.number, line.scale)
  return {
    ...line,
    goodsName,
    goodsNumber,
    goodsManyNorms,
    specialFunctionType,
    zsNumber,
    baseUnit_dictText: unitName(text(record.baseUnit)),
    goodsCode: text(unit?.barCode),
    norms: text(unit?.specs),
    ...(assist && { assistScale: assist.scale, assistNumber: fixed(zsNumber / Number(assist.scale), 2) }),
    attributeGoodsResponse: [attributesOf({ goodsId: line.goodsId, cells }, nameOfAttribute)],
    serialNumberList: serials,
  }
}

/** An opening stock bill with these lines, as pages read it. There can be a line for every goods of the account book. */
function shownBill(bill: Bill, lines: Line[], { book, member }: Call) {
  const hiddenCosts = seesCosts(member) ? {} : { costPrice: hiddenFigure, stockPrice: hiddenFigure }
  const unitName = memoize((id) => text(units.get(id)?.unitName))
  const nameOfAttribute = memoize((id) => attributeName(id))
  return {
    revision: 0,
    ...bill,
    draft: undefined,
    orderNumber: `QCKC${bill.id.padStart(6, '0')}`,
    status: book.opened ? billStatus.audited : billStatus.saved,
    hmxStorehouseId_dictText: warehouses.get(bill.hmxStorehouseId)?.storehouseName,
    infoList: lines.map((line) => Object.assign(shownLine(line, unitName, nameOfAttribute), hiddenCosts)),
  }
}

const completeBill = (bill: Bill, call: Call) =>
  shownBill(bill, openingLines.find({ hmxStorehouseId: bill.hmxStorehouseId }), call)

/** Lists opening stock bills, each with only its first line. */
function listBills(call: Call) {
  const { storehouseIds } = warehouseRestriction(call)
  const page = openingBills.page({ ...paging(call.data), match: storehouseIds && { hmxStorehouseId: storehouseIds } })
  const firstLine = ({ hmxStorehouseId }: Bill) => openingLines.first({ hmxStorehouseId })!
  return { ...page, records: page.records.map((bill) => shownBill(bill, [firstLine(bill)], call)) }
}

function oneBill(call: Call) {
  const bill = field.found('单据', openingBills)(call.data.id)
  refuseForeignWarehouse(call, bill.hmxStorehouseId)
  return bill
}

/** The warehouses that the user may use and that have no opening stock bill yet. */
function warehousesWithoutBill(call: Call) {
  const usable = warehousesOpenTo(call)
  const withoutBill = warehouses.find().filter(({ id }) => usable.has(id) && !holdsOpeningStock(id))
  return withoutBill.map(({ id, storehouseName }) => ({ id, storehouseName }))
}

/** Refuses changes of opening data once the account book is open. */
function refuseOpened({ book }: Call): void {
  if (book.opened) throw new Refusal('账套已经开账，期初数据不能修改')
}

const headFields = {
  putTime: (sent: unknown) => field.time('单据日期')(sent) || now(),
  isReplacementOrder: field.oneOf('补单', [0, 1], 1),
  remark: field.text('备注'),
  postscript: field.text('附记'),
}
const sentLines = field.list(
  '商品',
  field.record('商品', { ...openingLineFields, goodsId: field.text('商品'), goodsName: field.text('商品') }),
)

function saveBill(call: Call, stored?: Bill) {
  refuseOpened(call)
  const { data, member } = call
  if (stored) refuseOutdated(stored, data)
  const hmxStorehouseId = stored?.hmxStorehouseId ?? field.found('仓库', warehouses)(data.hmxStorehouseId).id
  refuseForeignWarehouse(call, hmxStorehouseId)
  const lines = sentLines(data.hmxInitialInventoryInfoList).map((line) => ({
    ...line,
    goods: goodsOfLine(line),
  }))
  const entered = { ...(!stored && createdBy(call)), ...read(headFields, data), hmxStorehouseId }
  const head = withNextRevision(stored ?? {}, entered, data)
  const before = openingLines.find({ hmxStorehouseId })
  const id = saveOpeningBill(head, lines, seesCosts(member), stored?.id)
  markChangedGoods(before, openingLines.find({ hmxStorehouseId }))
  return new Success('单据保存成功！', completeBill(openingBills.get(id)!, call))
}

/**
 * Refuses figures that somebody else has changed since the page showed them (`shownFigures`), and those of records that he
 * has deleted. When the user saves again, the page leaves out those of which he has been told.
 */
function refuseChangedSince<T extends Master>(
  records: Collection<T>,
  name: string,
  figures: Description,
  entries: Call['data'][],
): void {
  const readShown = field.changes('期初数据', figures)
  const changed = entries.flatMap((sent) => {
    const [record, shown] = [records.get(sent.id), readShown(sent.shownFigures ?? {})]
    if (!record) return Object.keys(shown).length ? `“${text(sent[name])}”已被删除，它的期初不再保存` : []
    return changedSince(shown, record).map((key) => `“${text(record[name])}”已改为${text(record[key])}`)
  })
  if (changed.length) throw new Refusal(`您打开后，${changed.join('，')}。如果仍要保存您填写的，请再次保存`)
}

/** Handles a request that sets the fields in `figures`, and no others, of several records. */
const enterFigures =
  <T extends Master>(records: Collection<T>, name: string, figures: Description) =>
  (call: Call) => {
    refuseOpened(call)
    const entries = field.list('期初数据', (entry) => Object(entry) as Call['data'])(call.body)
    refuseChangedSince(records, name, figures, entries)
    for (const sent of entries) {
      const record = records.get(sent.id)
      if (!record) continue
      try {
        const typed = onlyTyped(readSent(figures, sent), field.typed(sent.typedFigures))
        // Also figures that are as stored, so that an earlier request that is still on its way does not replace them.
        if (Object.keys(typed).length) records.change(record.id, withNextRevision(record, typed as Partial<T>))
      } catch (error) {
        throw error instanceof Refusal ? new Refusal(`“${text(record[name])}”的${error.message}`) : error
      }
    }
    return new Success('保存成功')
  }

const enterDebts = enterFigures(partners, 'companyName', partnerOpening)
const enterBalances = enterFigures(moneyAccounts, 'bankName', accountOpening)

export default {
  [`GET ${path}/getByPage`]: needs(stockMenu, 'view', listBills),
  [`GET ${path}/queryById`]: needs(stockMenu, 'view', (call) => completeBill(oneBill(call), call)),
  [`GET ${path}/unUseStorehouse`]: anyMember(warehousesWithoutBill),
  'POST /openAccount/enterOpeningInventory': needs(stockMenu, 'enter', saveBill),
  'POST /openAccount/editOpeningInventory': needs(stockMenu, 'edit', (call) => saveBill(call, oneBill(call))),

  'POST /openAccount/enterOpeningCollectionAndPay': needs('期初应收应付', 'edit', enterDebts),
  'POST /openAccount/enterOpeningBankBalance': needs('期初账户余额', 'edit', enterBalances),
} satisfies Routes
