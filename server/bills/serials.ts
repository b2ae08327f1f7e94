import type { BillLine } from '@rules/bill/types'
import { accMul } from '@rules/exact'
import { hasSerialNumbers } from '@rules/goods/record'
import { Refusal, text } from '../core/api'
import { goods } from '../records/goods'
import { presentSerial, type SerialMove } from '../ledger/serials'
import type { Master } from '../records/masters'
import { goodsMoved } from './moves'

/** Goods with serial numbers move by their numbers, one for each piece. */

const codes = { taken: 720, repeated: 721 }

const nameOf = (id: string) => goods.get(id)?.goodsName

/** The pages show such a refusal as a list. */
const refuseTaken = (moves: Pick<SerialMove, 'goods' | 'first' | 'second'>[]) => {
  if (!moves.length) return
  const list = moves.map((move) => ({
    goodsName: nameOf(move.goods),
    serialNumberName1: move.first,
    serialNumberName2: move.second,
  }))
  throw new Refusal(JSON.stringify(list), codes.taken)
}

const refuseRepeated = (moves: SerialMove[], where: string) => {
  if (!moves.length) return
  const list = moves.map((move) => ({ errorMessage: `商品[${nameOf(move.goods)}]序列号1[${move.first}]${where}` }))
  throw new Refusal(JSON.stringify(list), codes.repeated)
}

export function checkSerialCount(line: BillLine, record: Master): void {
  const wanted = hasSerialNumbers({ specialFunctionType: text(record.specialFunctionType) })
    ? accMul(line.number, line.unitScale)
    : 0
  if (
    line.side !== 'none' &&
    line.serialNumberList.filter((serial) => text(serial.hmxSerialNumber1).trim()).length !== wanted
  )
    throw new Refusal(`${record.goodsName}的序列号个数与数量不一致`)
}

const keyOf = ({ goods, first }: SerialMove) => `${goods}/${first}`

/** What leaves must lie in its warehouse, promised to no other bill; what comes must not be there already. */
export function checkSerials(lines: BillLine[], bill?: string): void {
  const moves = goodsMoved(lines, () => ({})).serials
  const leaving = new Set<string>()
  const coming = new Set<string>()
  const repeated = moves.filter((move) => {
    const known = move.leaves ? leaving : coming
    return known.size === known.add(keyOf(move)).size
  })
  refuseRepeated(repeated, '在单据中重复')

  const isFree = ({ goods, storehouse, first }: SerialMove) => {
    const present = presentSerial(goods, first)
    return present?.storehouse === storehouse && [null, bill].includes(present.holder)
  }
  refuseTaken(moves.filter((move) => move.leaves && !isFree(move)))

  const stays = (move: SerialMove) => !leaving.has(keyOf(move)) && presentSerial(move.goods, move.first)
  const doubled = moves.filter((move) => !move.leaves && stays(move))
  refuseRepeated(doubled, '已在库存中')
}
