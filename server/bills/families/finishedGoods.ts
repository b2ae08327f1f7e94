import { billTypes } from '@rules/bill/numbers'
import { fixed } from '@rules/exact'
import { placesOfPrice } from '@rules/goods/units'
import { fromUnits, sumUnits, toUnits } from '../../ledger/units'
import { seesCosts } from '../../access/books'
import type { Call } from '../../core/api'
import {
  doubtAboutByProducts,
  doubtAboutForgotten,
  doubtAboutMadeOfRests,
  doubtAboutResold,
  doubtAboutScarce,
  doubtAboutSpare,
  doubtAboutUnpicked,
  goodsName,
} from '../checks'
import { atComputedValue, isUnpriced, typedValue } from '../computedCosts'
import { defineFamily } from '../family'
import { nestedRecord } from '../head'
import { findLastLine } from '../lastLine'
import { movesStock } from '../moves'
import { boughtBesideProducts, isBought, pickingsFor } from '../pickedMaterials'
import { withWarehouse, productionFamily, readProduction, type Production } from '../productionFamily'
import { readProductionLine, productionLineConverter } from '../productionLines'
import type { ProductionBill, ProductionLine } from '../productionLines'
import { computeProducts, takesMaterials } from '../proposedCosts'
import { bills, type StoredBill } from '../store'
import { mostUnusual, productValues, templateFor } from '../workInProduction'

/** Finished goods receipt: brings products into stock at a typed or a computed cost, and executes a plan. */

const definition: Production = {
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
  sourceKind: billTypes.plan,
  readLine: (sent, storehouse) => withWarehouse(readProductionLine(sent, 'in'), storehouse),
  valuation: (line) => ({ value: toUnits(typedValue(line)) }),
}
const shared = productionFamily(definition)

const isUnusual = ({ value, usual }: { value: number; usual: number }) =>
  usual > 0 && (value > mostUnusual * usual || value < usual / mostUnusual)

/**
 * Products that are much dearer or cheaper than by their template, or than the former pieces of their plan: too much or
 * too little was picked, or the pickings name other pieces than these.
 */
function doubtAboutCosts(
  products: { line: ProductionLine; value: number; usual: number }[],
  isShown: boolean,
): string | undefined {
  const costOf = (value: number, { number }: ProductionLine) => {
    const cost = fromUnits(value) / number
    return fixed(cost, placesOfPrice(cost, 2))
  }
  const doubts = products.filter(isUnusual).map(({ line, value, usual }) => {
    const costs = isShown ? `为${costOf(value, line)}，通常约${costOf(usual, line)}` : '与通常相差很大'
    return `${goodsName(line.goodsId)}的成本${costs}`
  })
  const remedy = isShown ? '，或填写单价' : ''
  return doubts.length
    ? `${[...new Set(doubts)].join('；')}。请核对领料数量、已入库数量和生产模板${remedy}。`
    : undefined
}

/**
 * Whether it is bought goods of a plan for which nothing was picked: no picking names them, or only beside products that are made, as the
 * page proposes. Their purchase can be noted later, so none need be in stock.
 */
function isUnpickedBought(line: ProductionLine): boolean {
  const pickings = pickingsFor(line.callDocumentId)
  if (!pickings || !isBought(line)) return false
  return pickings.every(({ bill }) =>
    boughtBesideProducts(bills.get<ProductionBill>(bill)!.lines).includes(line.goodsId),
  )
}

/**
 * Whether materials were picked without a plan for a product that has not come in since. Those that were picked for a plan are in its other
 * products.
 */
function wasPickedWithoutPlan(goods: string): boolean {
  const picked = findLastLine({ goods, kind: billTypes.picking, side: 'none' })
  const made = findLastLine({ goods, kind: billTypes.finishedGoods })
  const isPlanned = ({ bill, id }: { bill: string; id: string }) =>
    Boolean(bills.line<ProductionLine>(bill, id)!.callDocumentId)
  if (!picked || isPlanned(picked)) return false
  return !made || isPlanned(made) || Number(made.bill) < Number(picked.bill) || made.number < picked.number
}

/** The products without a plan that come in beside those of a plan, though nothing was picked for them. */
function besidePicked(products: ProductionLine[]): ProductionLine[] {
  if (!products.some(({ callDocumentId }) => pickingsFor(callDocumentId)?.length)) return []
  return products.filter((line) => !line.callDocumentId && takesMaterials(line) && !wasPickedWithoutPlan(line.goodsId))
}

/** Products without a typed cost are worth the materials that went into them. */
function completeAtAudit(bill: StoredBill<ProductionBill>, { member }: Call) {
  const { lines } = bill
  const products = lines.filter(movesStock)
  const unpriced = products.filter(isUnpriced)
  const { valueLine } = productValues(bill)
  const valued = new Map(products.map((line) => [line.id, valueLine(line)]))
  const computed = unpriced.map((line) => ({ ...valued.get(line.id)!, line }))
  const worthOf = (some: ProductionLine[]) => sumUnits(some, ({ id }) => valued.get(id)!.value)
  const doubtOfCosts = doubtAboutCosts(
    computed.filter(({ isEvened }) => !isEvened),
    seesCosts(member),
  )
  const byProducts = products.filter((line) => !takesMaterials(line))
  const goodsOfNotable = (some: ProductionLine[]) =>
    worthOf(some) > 0.05 * worthOf(products) && some.length < products.length ? some.map(({ goodsId }) => goodsId) : []
  return {
    lines: lines.map((line) => {
      const one = valued.get(line.id)
      if (!one) return line
      const { isResold, costOfUnknown } = one
      return {
        ...(isUnpriced(line) ? atComputedValue(line, one.value) : line),
        isResold: isResold || undefined,
        costOfUnknown,
      }
    }),
    basis: computed.map(({ basis }) => basis),
    withoutCost: unpriced.filter(({ id }) => !valued.get(id)!.isComplete).map(({ goodsId }) => goodsId),
    // The first of them explains an unusual cost, but not that of other products.
    doubt: [
      doubtAboutResold(
        products
          .filter((line) => valued.get(line.id)!.isResold || isUnpickedBought(line))
          .map(({ goodsId }) => goodsId),
      ) ??
        doubtAboutUnpicked(computed.flatMap(({ unpicked }) => unpicked)) ??
        doubtAboutForgotten(computed.flatMap(({ forgotten }) => forgotten)) ??
        doubtAboutSpare(computed.flatMap(({ spare }) => spare)) ??
        doubtAboutScarce(computed.flatMap(({ scarce }) => scarce)),
      doubtAboutByProducts(goodsOfNotable(byProducts), seesCosts(member)),
      doubtAboutMadeOfRests(goodsOfNotable(besidePicked(unpriced))),
      doubtOfCosts,
    ]
      .filter(Boolean)
      .join('\n'),
    isUnusual: computed.some(isUnusual),
    // What is dearer than by its template can have got more than that, such as lights.
    isPreliminary: computed.some((one) => isUnusual(one) && (one.value < one.usual || !templateFor(one.line.goodsId))),
  }
}

export default defineFamily<ProductionBill>({
  kinds: [billTypes.finishedGoods],
  ...shared,
  read: (body) => readProduction(nestedRecord(body.productReceivePage), body, definition),
  compute: computeProducts,
  completeAtAudit,
  toReply: (bill, call) => ({
    productReceiveOrderPage: {
      ...shared.headToReply(bill, call),
      [definition.names.lines]: bill.lines.map(productionLineConverter(bill.id, call)),
    },
    extendFields: bill.extendFields,
  }),
})
