import { Refusal } from '../core/api'
import { refuseTaken } from '../ledger/guard'
import { presentSerial, type SerialMove } from '../ledger/serials'
import { goodsName } from './checks'

/** Goods with serial numbers move by their numbers, one for each piece. */

const serialsRepeated = 721

function refuseRepeated(moves: SerialMove[], where: string): void {
  if (!moves.length) return
  const list = moves.map((move) => ({ errorMessage: `商品[${goodsName(move.goods)}]序列号1[${move.first}]${where}` }))
  throw new Refusal(JSON.stringify(list), serialsRepeated)
}

const keyOf = ({ goods, first }: SerialMove) => `${goods}/${first}`

export function refuseRepeatedSerials(moves: SerialMove[]): void {
  const leaving = new Set<string>()
  const coming = new Set<string>()
  const repeated = moves.filter((move) => {
    const known = move.leaves ? leaving : coming
    return known.size === known.add(keyOf(move)).size
  })
  refuseRepeated(repeated, '在单据中重复')
}

/** What leaves must lie in its warehouse, promised to no other bill; what comes must not be there already. */
export function checkSerials(moves: SerialMove[], bill: string): void {
  refuseRepeatedSerials(moves)

  const isFree = ({ goods, storehouse, first }: SerialMove) => {
    const present = presentSerial(goods, first)
    return present?.storehouse === storehouse && [null, bill].includes(present.holder)
  }
  const taken = moves.filter((move) => move.leaves && !isFree(move))
  refuseTaken(taken, goodsName)

  const leaving = new Set(moves.filter(({ leaves }) => leaves).map(keyOf))
  const stays = (move: SerialMove) => !leaving.has(keyOf(move)) && presentSerial(move.goods, move.first)
  const doubled = moves.filter((move) => !move.leaves && stays(move))
  refuseRepeated(doubled, '已在库存中')
}
