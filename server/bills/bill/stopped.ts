import { billKinds } from '@rules/bill/kinds'
import { billGroups, billTypes } from '@rules/bill/numbers'
import {
  accountState,
  carrierState,
  goodsState,
  isStopped,
  partnerState,
  employeeState,
  warehouseState,
} from '@rules/states'
import { staff, staffName } from '../../access/books'
import { Refusal } from '../../core/api'
import { accountName, moneyAccounts } from '../../records/moneyAccounts'
import { carrierName, carriers } from '../../records/carriers'
import { goods } from '../../records/goods'
import { partnerName, partners } from '../../records/partners'
import { warehouseName, warehouses } from '../../records/warehouses'
import { goodsName } from './checks'
import { familyOf } from './family'
import { bills, lineRowWithId, type StoredBill } from './store'

/**
 * Refuses stopped records, such as a disabled partner, on new bills. They can still be used to return, finish and
 * settle earlier business.
 */

/** A record that a bill names. */
interface RecordReference {
  kind: keyof typeof recordKinds
  id: string
  /** For a warehouse: the goods of the line that names it, for the refusal. */
  goods?: string
}

/** For each kind of record: whether it is stopped, and the refusal. */
const recordKinds = {
  partner: {
    stopped: (id: string) => isStopped(partnerState, partners.get(id)),
    refusal: ({ id }: RecordReference) => `往来单位“${partnerName(id)}”已停用，请先启用，或改选其他单位`,
  },
  carrier: {
    stopped: (id: string) => isStopped(carrierState, carriers.get(id)),
    refusal: ({ id }: RecordReference) => `物流公司“${carrierName(id)}”已停用，请先启用，或改选其他公司`,
  },
  account: {
    stopped: (id: string) => isStopped(accountState, moneyAccounts.get(id)),
    refusal: ({ id }: RecordReference) => `账户“${accountName(id)}”已停用，请先启用，或改选其他账户`,
  },
  handler: {
    stopped: (id: string) => isStopped(employeeState, staff.get(id)),
    refusal: ({ id }: RecordReference) => `经手人“${staffName(id)}”已离职，请改选其他经手人`,
  },
  goods: {
    stopped: (id: string) => isStopped(goodsState, goods.get(id)),
    refusal: ({ id }: RecordReference) => `商品“${goodsName(id)}”已停用，请先启用，或删除该商品`,
  },
  warehouse: {
    stopped: (id: string) => isStopped(warehouseState, warehouses.get(id)),
    refusal: ({ id, goods: of }: RecordReference) =>
      `${of ? `商品“${goodsName(of)}”的` : ''}仓库“${warehouseName(id)}”已停用，请先启用，或改选其他仓库`,
  },
}

/** The kinds of bills that may name stopped partners, carriers and goods: they return, settle, count or correct. */
const allowingStopped = new Set([
  ...[billTypes.purchaseReturn, billTypes.salesReturn, billTypes.materialReturn],
  ...[billTypes.collection, billTypes.payment, ...billGroups.carriers, ...billGroups.debts],
  ...[billTypes.count, billTypes.loss, billTypes.overflow, billTypes.transfer],
  ...[billTypes.costAdjustment, billTypes.serialAdjustment],
])

/** Refuses a handler who has left the business, unless the stored version already has him. */
export function refuseStoppedHandler(id: string, storedId?: string): void {
  if (id && id !== storedId && recordKinds.handler.stopped(id))
    throw new Refusal(recordKinds.handler.refusal({ kind: 'handler', id }))
}

/** Refuses a stopped goods when it is scanned into a bill. */
export function refuseStoppedGoods(id: string, kindOfBill: number): void {
  if (!allowingStopped.has(kindOfBill) && recordKinds.goods.stopped(id))
    throw new Refusal(recordKinds.goods.refusal({ kind: 'goods', id }))
}

function recordsNamedIn(bill: StoredBill): RecordReference[] {
  const { returned } = billKinds[bill.kind]
  const { entries = [] } = familyOf(bill.kind).posting(bill)
  const { partner, carrier, storehouse, outStorehouse, lines } = familyOf(bill.kind).columns(bill)
  const references: { kind: RecordReference['kind']; id?: string; goods?: string }[] = [
    { kind: 'partner', id: partner },
    { kind: 'carrier', id: carrier },
    { kind: 'handler', id: bill.sysUserId },
    { kind: 'warehouse', id: storehouse },
    { kind: 'warehouse', id: outStorehouse },
    // The returned goods of an exchange may be stopped.
    ...lines.flatMap(({ side, goods: id }) => (side === returned ? [] : { kind: 'goods' as const, id })),
    ...lines.map((line) => ({ kind: 'warehouse' as const, id: line.storehouse, goods: line.goods })),
    ...entries.flatMap(({ ledger, subject }) => (ledger === 'account' ? { kind: ledger, id: subject } : [])),
  ]
  return references.filter((reference): reference is RecordReference => Boolean(reference.id))
}

/** The bills from which lines were called in. */
function sourceBills(bill: StoredBill): StoredBill[] {
  const sources = familyOf(bill.kind)
    .columns(bill)
    .lines.flatMap(({ source }) => (source && lineRowWithId(source)?.bill) || [])
  return [...new Set(sources)].flatMap((id) => bills.get(id) ?? [])
}

/**
 * Refuses a stopped record, unless the stored version of the bill or a bill from which it was called in also names it.
 */
export function refuseStopped(bill: StoredBill, stored?: StoredBill): void {
  const allowed = allowingStopped.has(bill.kind) ? ['partner', 'carrier', 'goods'] : []
  const references = new Map(recordsNamedIn(bill).map((reference) => [`${reference.kind} ${reference.id}`, reference]))
  const stopped = [...references].filter(([, { kind, id }]) => !allowed.includes(kind) && recordKinds[kind].stopped(id))
  if (!stopped.length) return
  const usedBefore = new Set(
    [...(stored ? [stored] : []), ...sourceBills(bill)].flatMap(recordsNamedIn).map(({ kind, id }) => `${kind} ${id}`),
  )
  const newlyUsed = stopped.find(([key]) => !usedBefore.has(key))?.[1]
  if (newlyUsed) throw new Refusal(recordKinds[newlyUsed.kind].refusal(newlyUsed))
}
