/*
 * Describes the return of materials to the code that production bills share: `own` holds the field
 * names and line rules of this kind, `producing` makes the common members from it, and `read` and
 * `write` are added here. Since `usual` is spread first, members written below it replace those of
 * the same name.
 */
import { sumOfLines } from '@rules/bill/amounts'
import { billTypes } from '@rules/bill/numbers'
import { defineFamily } from '../family'
import { inWarehouse, producing, readProduction, type Production } from '../producing'
import { bookedLines, readPlainLine, workLineWriter, type Work } from '../works'

/** Materials come back from production at the value with which they were picked. */

const own: Production = {
  names: {
    status: 'orderStatus',
    date: 'inStorehouseDate',
    storehouse: 'hmxStorehouseId',
    department: 'hmxInDeptId',
    lines: 'returnedMaterialOrderInfoList',
    total: 'allPrice',
  },
  warehouse: '入库仓库',
  load: 'queryById',
  side: 'in',
  calls: billTypes.picking,
  readLine: (sent, storehouse) => inWarehouse(readPlainLine(sent, 'in'), storehouse),
  valued: (_, call) => ({ source: call && { bill: call.sourceBill, line: call.sourceLine } }),
}
const usual = producing(own)

export default defineFamily<Work>({
  kinds: [billTypes.materialReturn],
  ...usual,
  read: (body) => readProduction(body, body, own),
  // The total is summed from the same booked lines that the reply shows, and replaces
  // `bill.total`.
  write(bill, call) {
    const lines = bookedLines(bill)
    return {
      ...usual.writeHead({ ...bill, total: sumOfLines(lines) }, call),
      [own.names.lines]: lines.map(workLineWriter(bill.id, call)),
      extendFields: bill.extendFields,
    }
  },
})
