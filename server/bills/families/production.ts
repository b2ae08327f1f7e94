/*
 * Handles three kinds of production bills as one family: materials picked, materials returned and
 * finished goods received. What differs between them lies in `kinds`, and the functions look up
 * their row there by the bill's kind. `read` turns a request into lines with a side, `posting`
 * turns these into movements against the production account, and `write` gives the stored bill
 * back under the field names of its kind. A further kind needs a row in `kinds` and a place in the
 * family's own list.
 */
import { sumOfLines } from '@rules/bill/amounts'
import { billTypes } from '@rules/bill/numbers'
import type { Side } from '@rules/bill/types'
import { staff } from '../../access/books'
import { departmentName, departments } from '../../access/staff'
import { Refusal, type Call } from '../../core/api'
import { field } from '../../core/input'
import { accounts } from '../../ledger/entries'
import { toUnits } from '../../ledger/figures'
import type { Link } from '../../ledger/links'
import type { Move } from '../../ledger/movements'
import { partnerName, partners } from '../../records/partners'
import { warehouseName, warehouses } from '../../records/warehouses'
import { browse, changeStatusByCode, load, postscript, save } from '../actions'
import { linksOf } from '../calls'
import { defineFamily } from '../family'
import { checkGoodsLines, summaryOf } from '../goodsLines'
import { coded, part, readConsent, readHead, shownHead } from '../head'
import type { HeadNames, Sent } from '../head'
import { goodsMoved } from '../moves'
import { pricedFacts } from '../prices'
import { costMask, namedWarehouse } from '../stockBills'
import type { Head, Kept } from '../store'
import { bookedLines, readPlainLine, readWorkLine, typedValue, workLineWriter, workOutLines } from '../works'
import type { Work, WorkLine } from '../works'

/** Materials go into production and some come back from it; finished goods come out of it. */

const { plan, picking, materialReturn, finishedGoods: receipt } = billTypes
/**
 * The values of `claimMaterialType` in requests and replies. `readLine` turns them into a side and
 * `write` turns the side back, so both must use the same numbers.
 */
const [product, material] = [1, 2]

interface ProductionKind {
  names: HeadNames & { storehouse: string; department: string; lines: string; total: string }
  load: string
  /** The way that its goods go, and the kind of bill that its lines call. */
  side: Side
  calls: number
  readLine(sent: Sent, storehouse: string): WorkLine
  /**
   * `call` is undefined for a line that has no link to a called bill.
   */
  valued(line: WorkLine, call?: Link): Partial<Move>
}

/**
 * The line's own warehouse wins. `||` rather than `??` lets an empty string fall back to the
 * warehouse of the head too.
 */
const inWarehouse = (line: WorkLine, usual: string) => ({ ...line, hmxStorehouseId: line.hmxStorehouseId || usual })

const kinds: Record<number, ProductionKind> = {
  [picking]: {
    names: {
      ...{ status: 'orderStatus', date: 'outTime', storehouse: 'hmxOutStorehouseId', department: 'hmxOutDeptId' },
      ...{ lines: 'hmxClaimMaterialOrderInfoList', total: 'allPrice' },
    },
    load: 'queryById',
    side: 'out',
    calls: plan,
    // Its products move nothing: they say what the materials are for.
    readLine(sent, hmxStorehouseId) {
      const type = field.oneOf('明细类型', [product, material], material)(sent.claimMaterialType)
      // The head's warehouse is spread last and replaces one that the line names, so a picking
      // takes all its materials from one warehouse.
      return { ...readPlainLine(sent, type === product ? 'none' : 'out'), hmxStorehouseId }
    },
    valued: () => ({}),
  },
  [materialReturn]: {
    names: {
      ...{ status: 'orderStatus', date: 'inStorehouseDate', storehouse: 'hmxStorehouseId', department: 'hmxInDeptId' },
      ...{ lines: 'returnedMaterialOrderInfoList', total: 'allPrice' },
    },
    load: 'queryById',
    side: 'in',
    calls: picking,
    readLine: (sent, storehouse) => inWarehouse(readPlainLine(sent, 'in'), storehouse),
    // A line with a link takes its value from the line that the link names as its source; without
    // a link the source stays undefined.
    valued: (_, call) => ({ source: call && { bill: call.sourceBill, line: call.sourceLine } }),
  },
  [receipt]: {
    names: {
      ...{ status: 'orderState', date: 'putTime', backDated: 'isSupplement', creator: 'createUserName' },
      ...{ storehouse: 'hmxStorehouseId', department: 'sysOrgCode' },
      ...{ lines: 'hmxProductReceiveInfoList', total: 'orderAllPrice' },
    },
    load: 'getBuyOrderById',
    side: 'in',
    calls: plan,
    readLine: (sent, storehouse) => inWarehouse(readWorkLine(sent, 'in'), storehouse),
    // Finished goods bring the value typed on their line, converted to ledger units, and need no
    // source.
    valued: (line) => ({ value: toUnits(typedValue(line)) }),
  },
}

/**
 * An id without a record becomes an empty string here instead of a refusal.
 */
const planIn = ({ hmxCompanyId, hmxStorehouseId }: Sent) => ({
  hmxCompanyId: partners.get(hmxCompanyId)?.id ?? '',
  hmxStorehouseId: warehouses.get(hmxStorehouseId)?.id ?? '',
})

/**
 * A finished goods receipt nests its head, with the lines in it, in `productReceivePage`; the
 * other kinds send both at the top of the body. The warehouse must be read before the lines, since
 * `readLine` gives it to them.
 */
function read(body: Sent, kind: number) {
  const { names, side, readLine } = kinds[kind]
  const head = kind === receipt ? part(body.productReceivePage) : body
  const hmxStorehouseId = namedWarehouse(side === 'out' ? '出库仓库' : '入库仓库')(head[names.storehouse])
  const bill = {
    ...readHead(head, body, names),
    ...{ hmxStorehouseId, hmxOutStorehouseId: '', plan: kind === picking ? planIn(head) : undefined },
    department: field.id('部门', departments)(head[names.department]),
    callType: field.optional(field.text('调用的单据类型'))(head.callType),
    lines: field.list('商品', (sent) => readLine(part(sent), hmxStorehouseId))(head[names.lines]),
  }
  return { bill, consent: readConsent(head) }
}

/**
 * A picking shows its own warehouse as `hmxOutStorehouseId`, which leaves `hmxStorehouseId` free
 * for the warehouse of its plan. The other kinds use `hmxStorehouseId` for themselves, and `read`
 * gives them no plan that could collide with it.
 */
function writeHead(head: Head<Work>, call: Call) {
  const { names } = kinds[head.kind]
  const { hmxStorehouseId, department = '', plan: planned, callType } = head
  const [storehouse, sysOrgName] = [warehouseName(hmxStorehouseId), departmentName(department)]
  return {
    ...shownHead(head, names),
    ...{ hmxAccountBookId: call.book.id, orderType: head.kind, status: 0, callType, verifyDate: head.auditTime },
    ...(planned && { ...planned, ...coded('hmxCompanyId', planned.hmxCompanyId, partnerName(planned.hmxCompanyId)) }),
    ...coded(names.storehouse, hmxStorehouseId, storehouse),
    ...coded(names.department, department, sysOrgName),
    ...{ hmxStorehouseName: storehouse, sysOrgName, sysUserName: staff.get(head.sysUserId)?.realname },
    [names.total]: costMask(call)(head.total),
  }
}

/** Finished goods keep the prices that they were given; materials are worth what the books say. */
function write(bill: Kept<Work>, call: Call) {
  const { kind, extendFields } = bill
  const { names, side } = kinds[kind]
  // Summing by `side` below keeps the products of a picking out of its total, since their side is
  // 'none'.
  const lines = kind === receipt ? bill.lines : bookedLines(bill)
  const shownLine = workLineWriter(bill.id, call)
  // The type is not read from the line but follows from its side: 'out' gives 2, 'none' gives 1.
  // For other kinds this is `false`, and spreading that adds no field.
  const typeOf = (line: WorkLine) => kind === picking && { claimMaterialType: line.side === 'out' ? material : product }
  const head = {
    ...writeHead({ ...bill, total: sumOfLines(lines, side) }, call),
    [names.lines]: lines.map((line) => ({ ...shownLine(line), ...typeOf(line) })),
  }
  // Mirrors `read`: the head of a receipt is nested, while `extendFields` stays beside it.
  return kind === receipt ? { productReceiveOrderPage: head, extendFields } : { ...head, extendFields }
}

/**
 * The lines that move goods the way of their bill. A picking with one product and three materials
 * yields the three materials.
 */
const moving = ({ kind, lines }: Work & { kind: number }) => lines.filter(({ side }) => side === kinds[kind].side)

export default defineFamily<Work>({
  kinds: [picking, materialReturn, receipt],
  read,
  workOut: workOutLines,
  // Total and summary cover the moving lines, but `lines` keeps the products of a picking as well.
  facts: (bill) => ({
    storehouse: bill.hmxStorehouseId,
    department: bill.department,
    total: sumOfLines(bill.lines, kinds[bill.kind].side),
    summary: summaryOf(moving(bill)),
    lines: bill.lines.map(pricedFacts),
  }),
  checkSave(bill) {
    checkGoodsLines(bill.lines)
    // A picking that names a product but no material has lines and still moves nothing, so
    // counting the lines would not be enough.
    if (!moving(bill).length) throw new Refusal('请选择领料商品')
  },
  // The links are found first, because `valued` needs the one that belongs to its line. `against`
  // is spread last, so no kind can replace the production account.
  posting({ kind, lines }) {
    const { calls, valued } = kinds[kind]
    const links = linksOf(lines, calls)
    const callOf = new Map(links.map((link) => [link.line, link]))
    const moved = goodsMoved(lines, (line) => ({ ...valued(line, callOf.get(line.id)), against: accounts.production }))
    return { ...moved, links }
  },
  writeHead,
  write,
  // The name of the load request differs: `getBuyOrderById` for finished goods, `queryById` for
  // the other two.
  actions: (kind) => ({
    'POST add': save,
    'PUT edit': save,
    [`GET ${kinds[kind].load}`]: load,
    'GET changeStatus': changeStatusByCode,
    'GET preOrNextOrder': browse,
    'GET addPostScript': postscript,
  }),
})
