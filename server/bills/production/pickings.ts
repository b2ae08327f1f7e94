/*
 * Sets up the bill that takes materials from stock by laying a few overrides over the shared
 * production family. A line's side decides its part: 'out' lines move stock and make up the total,
 * while products have 'none'. Reading adds the plan's partner and warehouse, the audit fixes each
 * product's share, and posting then hands the products to the ledger with those shares.
 */
import { sumOfLines } from '@rules/bill/amounts'
import { billTypes } from '@rules/bill/numbers'
import { nature } from '@rules/goods/choices'
import { Refusal, type Call } from '../../core/api'
import { field } from '../../core/input'
import { partnerName, partners } from '../../records/partners'
import { warehouses } from '../../records/warehouses'
import { callersIn } from '../lines/callers'
import { defineFamily } from '../bill/family'
import { productsFor, withShares } from './productCosts'
import { withDictText, type RequestRecord } from '../bill/head'
import { productionFamily, readProduction, type Production } from './productionFamily'
import type { Head } from '../bill/store'
import { bookedLines, readPlainLine, productionLineConverter, type ProductionBill } from './productionLines'
import type { ProductionLine } from './productionLines'

/**
 * Material picking: takes materials out of stock at average cost. It also has lines for the products that are to be
 * made, which do not move stock.
 */

interface Picking extends ProductionBill {
  /** The partner and the warehouse of the plan that was called in last. */
  plan?: { hmxCompanyId: string; hmxStorehouseId: string }
}

const [product, material] = [1, 2]

const definition: Production = {
  names: {
    status: 'orderStatus',
    date: 'outTime',
    storehouse: 'hmxOutStorehouseId',
    department: 'hmxOutDeptId',
    lines: 'hmxClaimMaterialOrderInfoList',
    total: 'allPrice',
  },
  warehouse: '出库仓库',
  load: 'queryById',
  side: 'out',
  sourceKind: billTypes.plan,
  readLine(sent, hmxStorehouseId) {
    // A line sent without a type counts as material, so it takes stock; a product has to say 1.
    const type = field.oneOf('明细类型', [product, material], material)(sent.claimMaterialType)
    // The head's warehouse is spread last and replaces that of the line: a line sent with '2'
    // under a head with '1' leaves from '1'.
    return { ...readPlainLine(sent, type === product ? 'none' : 'out'), hmxStorehouseId }
  },
}
const shared = productionFamily(definition)

/** Services on a plan, such as the delivery, and goods without cost take no materials. */
const isProduct = ({ side, goodsNatureId }: ProductionLine) => side === 'none' && goodsNatureId === nature.goods

/**
 * An id that is not in the records is stored as '', not as it was sent.
 */
const readPlan = ({ hmxCompanyId, hmxStorehouseId }: RequestRecord) => ({
  hmxCompanyId: partners.get(hmxCompanyId)?.id ?? '',
  hmxStorehouseId: warehouses.get(hmxStorehouseId)?.id ?? '',
})

const headToReply = ({ plan, ...head }: Head<Picking>, call: Call) => ({
  ...shared.headToReply(head, call),
  ...(plan && { ...plan, ...withDictText('hmxCompanyId', plan.hmxCompanyId, partnerName(plan.hmxCompanyId)) }),
})

export default defineFamily<Picking>({
  kinds: [billTypes.picking],
  ...shared,
  read(body) {
    const { bill, consent } = readProduction(body, body, definition)
    return { bill: { ...bill, plan: readPlan(body) }, consent }
  },
  completeAtAudit: ({ lines }) => withShares(lines, isProduct),
  posting(bill) {
    // The rows come first because their links tell productsFor which plan each product belongs to;
    // one without a link is batched by its goods.
    const [rows, products] = [shared.posting(bill), bill.lines.filter(isProduct)]
    return { ...rows, made: productsFor(products, rows.links) }
  },
  checkSave(bill) {
    shared.checkSave(bill)
    // Products alone would move no stock, so at least one material is required.
    if (!bill.lines.some(({ side }) => side === 'out')) throw new Refusal('请选择领料商品')
  },
  headToReply,
  toReply(bill, call) {
    const [lines, lineToReply] = [bookedLines(bill), productionLineConverter(bill.id, call)]
    const callersOf = callersIn(bill)
    // The total is worked out again from the booked 'out' lines: 10 boards that cost 20 give 200,
    // whatever price was sent.
    return {
      ...headToReply({ ...bill, total: sumOfLines(lines, 'out') }, call),
      [definition.names.lines]: lines.map((line) => ({
        ...lineToReply(line),
        calledIn: callersOf(line),
        claimMaterialType: line.side === 'out' ? material : product,
      })),
      extendFields: bill.extendFields,
    }
  },
})
