import { refusalCodes } from '@rules/bill/numbers'
import { Refusal } from '../core/api'
import { cellsOf, type CellMove } from './cells'
import { invoiceNumberOf } from './invoiced'
import { settlementNumberOf } from './items'
import { callingBillNumberOf } from './links'
import { movementsOf } from './movements'
import { serialsMovedAgain, type SerialMove } from './serials'
import { shortCellsInStock, shortInStock } from './shortage'

/**
 * The checks before a bill is un-audited or red-reversed. If later bills depend on it, it is refused, and the user has
 * to take those back first.
 */

const { serialsTaken, goodsGone } = refusalCodes

/** Functions that find the number of a dependent bill, each with the refusal that names it. */
const dependents: [find: (posting: number) => string | undefined, refusal: (number: string) => string][] = [
  [settlementNumberOf, (number) => `单据已被${number}核销，请先红冲该结算单`],
  [callingBillNumberOf, (number) => `单据已被${number}调用，请先反审或红冲该单据`],
  [invoiceNumberOf, (number) => `单据已开发票${number}，请先作废该发票`],
]

/** The name of a goods, with those of its colours and sizes that are in `short`. */
type NameOf = (goods: string, short?: CellMove[]) => string

/** Refuses if the list has any serial numbers. The code of the refusal makes the phone show them. */
export function refuseUnavailableSerials(
  moves: Pick<SerialMove, 'goods' | 'first' | 'second'>[],
  nameOf: NameOf,
): void {
  if (!moves.length) return
  const list = moves.map(({ goods, first, second }) => ({
    goodsName: nameOf(goods),
    serialNumberName1: first,
    serialNumberName2: second,
  }))
  throw new Refusal(JSON.stringify(list), serialsTaken)
}

const opposite = <M extends { number: number }>(moves: M[]) => moves.map((move) => ({ ...move, number: -move.number }))

/**
 * Refuses to take a posting back if another bill has settled, called in or invoiced its bill, or if its serial numbers have
 * moved since. If its goods are gone, the user is asked whether he accepts stock below zero. A client that cannot ask gets
 * refusals without a code (`asks`).
 */
export function checkTakingBack(posting: number, nameOf: NameOf, options: { asks: boolean; accepted?: boolean }): void {
  for (const [find, refusal] of dependents) {
    const number = find(posting)
    if (number !== undefined) throw new Refusal(refusal(number))
  }
  const moved = serialsMovedAgain(posting)
  if (options.asks) refuseUnavailableSerials(moved, nameOf)
  const pieces = moved.map(({ goods, first }) => `${nameOf(goods)}的序列号${first}`).join('、')
  if (pieces) throw new Refusal(`${pieces}已再次出入库，请先反审或红冲后来的单据`)

  const changes = { moves: opposite(movementsOf(posting)), cells: opposite(cellsOf(posting)) }
  const short = shortInStock(changes)
  if (!short.length || options.accepted) return
  const shortCells = shortCellsInStock(changes)
  const names = short.map((goods) => nameOf(goods, shortCells)).join('、')
  throw options.asks ? new Refusal(names, goodsGone) : new Refusal(`商品${names}库存不足`)
}
