import { billTypes } from '@rules/bill/numbers'
import { round } from '@rules/exact'
import { seesCosts } from '../../access/books'
import { toUnits } from '../../ledger/figures'
import { costToMake } from '../../records/productionTemplates'
import { refuseUnseenZero } from '../checks'
import { defineFamily } from '../family'
import { formerLines } from '../goodsLines'
import { part } from '../head'
import { knownCost } from '../prices'
import { inWarehouse, producing, readProduction, type Production } from '../producing'
import { atPlainPrice, readWorkLine, typedValue, workLineWriter, type Work, type WorkLine } from '../works'

/** Finished goods come out of production at the prices that they are given, and carry out their plan. */

const own: Production = {
  names: {
    status: 'orderState',
    date: 'putTime',
    backDated: 'isSupplement',
    creator: 'createUserName',
    storehouse: 'hmxStorehouseId',
    department: 'sysOrgCode',
    lines: 'hmxProductReceiveInfoList',
    total: 'orderAllPrice',
  },
  warehouse: '入库仓库',
  load: 'getBuyOrderById',
  side: 'in',
  calls: billTypes.plan,
  readLine: (sent, storehouse) => inWarehouse(readWorkLine(sent, 'in'), storehouse),
  valued: (line) => ({ value: toUnits(typedValue(line)) }),
}
const usual = producing(own)

/**
 * What nobody has priced is worth what such goods cost, else what their materials do. The price of a plan is what the
 * customer pays: who cannot see it in his line could not put the cost in its place.
 */
function withSomePrice(line: WorkLine, former?: WorkLine): WorkLine {
  if (line.salePrice && former?.goodsId === line.goodsId) return line
  return atPlainPrice(line, round((knownCost(line) || costToMake(line.goodsId)) * line.unitScale, 2))
}

export default defineFamily<Work>({
  kinds: [billTypes.finishedGoods],
  ...usual,
  read: (body) => readProduction(part(body.productReceivePage), body, own),
  workOut(sent, from) {
    const bill = usual.workOut(sent, from)
    if (seesCosts(from.call.member)) return bill
    const formerOf = formerLines(from.stored)
    return { ...bill, lines: bill.lines.map((line) => withSomePrice(line, formerOf(line))) }
  },
  checkAudit: refuseUnseenZero,
  write: (bill, call) => ({
    productReceiveOrderPage: {
      ...usual.writeHead(bill, call),
      [own.names.lines]: bill.lines.map(workLineWriter(bill.id, call)),
    },
    extendFields: bill.extendFields,
  }),
})
