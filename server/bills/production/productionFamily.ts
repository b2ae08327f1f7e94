import { sumOfLines } from '@rules/bill/amounts'
import type { Side } from '@rules/bill/types'
import { staff } from '../../access/books'
import { departmentName, departments } from '../../access/departments'
import type { Call } from '../../core/api'
import { field } from '../../core/input'
import { accounts } from '../../ledger/entries'
import type { Link } from '../../ledger/links'
import type { Move } from '../../ledger/movements'
import { warehouseName } from '../../records/warehouses'
import { browse, changeStatusByCode, load, postscript, save } from '../bill/actions'
import { linksOf } from '../bill/execution'
import type { Family } from '../bill/family'
import { checkGoodsLines, linesField, summaryOf } from '../lines/goodsLines'
import {
  withDictText,
  readConsent,
  readHead,
  commonHeadToReply,
  type HeadNames,
  type RequestRecord,
} from '../bill/head'
import { stockMovements } from '../lines/moves'
import { pricedLineColumns } from '../lines/pricedLines'
import { costMask, namedWarehouse } from '../stock/stockBills'
import type { Head } from '../bill/store'
import { computeLines, type ProductionBill, type ProductionLine } from './productionLines'

/** The parts of a family that pickings, material returns and finished goods receipts share. */

/** What is special about one of these kinds of bills. */
export interface Production {
  names: HeadNames & { storehouse: string; department: string; lines: string; total: string }
  /** The name of the warehouse in refusals. */
  warehouse: string
  /** The name of the action that reads a bill. */
  load: string
  side: Side
  /** The kind of bill from which lines are called in. */
  sourceKind: number
  readLine(sent: RequestRecord, storehouse: string): ProductionLine
  /** The value of a movement. By default goods move at average cost. */
  valuation?(line: ProductionLine, link?: Link): Partial<Move>
}

/** Gives a line the warehouse of its bill, unless it has its own. */
export const withWarehouse = (line: ProductionLine, warehouseOfBill: string) => ({
  ...line,
  hmxStorehouseId: line.hmxStorehouseId || warehouseOfBill,
})

export function readProduction(head: RequestRecord, body: RequestRecord, { names, warehouse, readLine }: Production) {
  const hmxStorehouseId = namedWarehouse(warehouse)(head[names.storehouse])
  const bill = {
    ...readHead(head, body, names),
    hmxStorehouseId,
    hmxOutStorehouseId: '',
    department: field.id('部门', departments)(head[names.department]),
    callType: field.optional(field.text('调用的单据类型'))(head.callType),
    lines: linesField((sent) => readLine(sent, hmxStorehouseId))(head[names.lines]),
  }
  return { bill, consent: readConsent(head) }
}

function productionHeadToReply(head: Head<ProductionBill>, call: Call, { names }: Production) {
  const { hmxStorehouseId, department = '', callType } = head
  const [storehouse, sysOrgName] = [warehouseName(hmxStorehouseId), departmentName(department)]
  return {
    ...commonHeadToReply(head, names),
    hmxAccountBookId: call.book.id,
    orderType: head.kind,
    status: 0,
    callType,
    verifyDate: head.auditTime,
    ...withDictText(names.storehouse, hmxStorehouseId, storehouse),
    ...withDictText(names.department, department, sysOrgName),
    hmxStorehouseName: storehouse,
    sysOrgName,
    sysUserName: staff.get(head.sysUserId)?.realname,
    [names.total]: costMask(call)(head.total),
  }
}

function postingOf({ lines }: ProductionBill, { sourceKind, valuation }: Production) {
  const links = linksOf(lines, sourceKind)
  const linkOf = new Map(links.map((link) => [link.line, link]))
  const moved = stockMovements(lines, (line) => ({
    ...valuation?.(line, linkOf.get(line.id)),
    counterAccount: accounts.production,
  }))
  return { ...moved, links }
}

/** Each family adds its kinds, and how it reads bills from requests and converts them for replies. */
export const productionFamily = (definition: Production) =>
  ({
    compute: computeLines,
    columns: ({ hmxStorehouseId, department, lines }) => ({
      storehouse: hmxStorehouseId,
      department,
      total: sumOfLines(lines, definition.side),
      summary: summaryOf(lines.filter(({ side }) => side === definition.side)),
      lines: lines.map(pricedLineColumns),
    }),
    checkSave: ({ lines }) => checkGoodsLines(lines),
    posting: (bill) => postingOf(bill, definition),
    headToReply: (head, call) => productionHeadToReply(head, call, definition),
    actions: () => ({
      'POST add': save,
      'PUT edit': save,
      [`GET ${definition.load}`]: load,
      'GET changeStatus': changeStatusByCode,
      'GET preOrNextOrder': browse,
      'GET addPostScript': postscript,
    }),
  }) satisfies Partial<Family<ProductionBill>>
