/*
 * Brings materials back into stock against the picking that took them out. It shares the handlers
 * of productionFamily, but values each line by its source line instead of by a cost of its own.
 * Lines that point at a product of a picking are refused both on saving and at audit.
 */
import { sumOfLines } from '@rules/bill/amounts'
import { billTypes } from '@rules/bill/numbers'
import { Refusal } from '../../core/api'
import { goodsNames } from '../bill/checks'
import { defineFamily } from '../bill/family'
import { withWarehouse, productionFamily, readProduction, type Production } from './productionFamily'
import { lineRowWithId } from '../bill/store'
import { bookedLines, readPlainLine, productionLineConverter, type ProductionBill } from './productionLines'

/** Material return: brings materials back into stock, at the value with which the called-in picking took them. */

const definition: Production = {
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
  sourceKind: billTypes.picking,
  readLine: (sent, storehouse) => withWarehouse(readPlainLine(sent, 'in'), storehouse),
  // The link names the bill and line whose value is taken over. A line without a link gets an
  // undefined source.
  valuation: (_, link) => ({ source: link && { bill: link.sourceBill, line: link.sourceLine } }),
}
const shared = productionFamily(definition)

/** Refuses the product lines of a picking. A picking only takes out materials, so its products cannot be returned. */
function refuseProducts({ lines }: ProductionBill): void {
  // A line whose callDocumentId finds no row passes this filter unrefused, since the optional
  // chaining then compares undefined with the picking kind. Side 'none' counts only together with
  // that kind, so such lines of other bills are not refused here.
  const products = lines.filter(({ callDocumentId }) => {
    const source = lineRowWithId(callDocumentId)
    return source?.kind === billTypes.picking && source.side === 'none'
  })
  // All offending goods are named in one message, so the user can delete them together.
  const names = goodsNames(products.map(({ goodsId }) => goodsId))
  if (names) throw new Refusal(`${names}是领料单要生产的成品，没有领出，不能退料，请删除`)
}

export default defineFamily<ProductionBill>({
  kinds: [billTypes.materialReturn],
  ...shared,
  read: (body) => readProduction(body, body, definition),
  // This handler replaces the shared checkSave from the spread, so it must call that one itself or
  // its checks would be lost.
  checkSave(bill) {
    shared.checkSave(bill)
    refuseProducts(bill)
  },
  checkAudit: refuseProducts,
  toReply(bill, call) {
    const lines = bookedLines(bill)
    return {
      ...shared.headToReply({ ...bill, total: sumOfLines(lines) }, call),
      [definition.names.lines]: lines.map(productionLineConverter(bill.id, call)),
      extendFields: bill.extendFields,
    }
  },
})
