import { billKinds } from '@rules/bill/kinds'
import { billGroups, billTypes } from '@rules/bill/numbers'
import {
  accountState,
  carrierState,
  goodsState,
  isStopped,
  partnerState,
  serviceState,
  warehouseState,
} from '@rules/states'
import { staff, staffName } from '../access/books'
import { Refusal } from '../core/api'
import { accountName, moneyAccounts } from '../records/moneyAccounts'
import { carrierName, carriers } from '../records/carriers'
import { goods } from '../records/goods'
import { partnerName, partners } from '../records/partners'
import { warehouseName, warehouses } from '../records/warehouses'
import { goodsName } from './checks'
import { familyOf } from './family'
import { bills, lineRowWithId, type StoredBill } from './store'

/** Stopped records can still be used to return, finish and settle what exists, but not on anything new. */

interface RecordReference {
  kind: keyof typeof recordKinds
  id: string
  /** The goods of the line that names the record, for the message. */
  goods?: string
}

/** For each kind of record: whether it is stopped, and its name in a refusal. */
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
    stopped: (id: string) => isStopped(serviceState, staff.get(id)),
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

/** Refuses a handler who has left the business, unless he was the handler before. */
export function refuseStoppedHandler(id: string, before?: string): void {
  if (id && id !== before && recordKinds.handler.stopped(id))
    throw new Refusal(recordKinds.handler.refusal({ kind: 'handler', id }))
}

/** Refuses a stopped goods when it is scanned into a bill. */
export function refuseStoppedGoods(id: string, bill: number): void {
  if (!allowingStopped.has(bill) && recordKinds.goods.stopped(id))
    throw new Refusal(recordKinds.goods.refusal({ kind: 'goods', id }))
}

function recordsNamedIn(bill: StoredBill): RecordReference[] {
  const { returned } = billKinds[bill.kind]
  const { entries = [] } = familyOf(bill.kind).posting(bill)
  const { partner, carrier, storehouse, outStorehouse, lines } = familyOf(bill.kind).columns(bill)
  const named: { kind: RecordReference['kind']; id?: string; goods?: string }[] = [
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
  return named.filter((one): one is RecordReference => Boolean(one.id))
}

/** The bills from which lines were called in. */
function sourceBills(bill: StoredBill): StoredBill[] {
  const sources = familyOf(bill.kind)
    .columns(bill)
    .lines.flatMap(({ source }) => (source && lineRowWithId(source)?.bill) || [])
  return [...new Set(sources)].flatMap((id) => bills.get(id) ?? [])
}

/** Refuses a stopped record that neither the stored version of the bill nor a called-in bill already used. */
export function refuseStopped(bill: StoredBill, before?: StoredBill): void {
  const allowed = allowingStopped.has(bill.kind) ? ['partner', 'carrier', 'goods'] : []
  const distinct = new Map(recordsNamedIn(bill).map((named) => [`${named.kind} ${named.id}`, named]))
  const stopped = [...distinct].filter(([, { kind, id }]) => !allowed.includes(kind) && recordKinds[kind].stopped(id))
  if (!stopped.length) return
  const known = new Set(
    [...(before ? [before] : []), ...sourceBills(bill)].flatMap(recordsNamedIn).map(({ kind, id }) => `${kind} ${id}`),
  )
  const taken = stopped.find(([name]) => !known.has(name))
  if (taken) throw new Refusal(recordKinds[taken[1].kind].refusal(taken[1]))
}
