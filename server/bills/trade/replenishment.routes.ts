/*
 * Serves the page that suggests what to buy. An analysis computes suggestions for the sent
 * conditions and stores them under the user's id, in place of his earlier ones. Listing and
 * accepting then work on these stored rows and compute nothing anew, so they show the state of the
 * last analysis. Costs are masked only when a row is turned into a reply; the stored rows hold the
 * real prices.
 */
import { accMul, hiddenFigure, round } from '@rules/exact'
import { seesCosts } from '../../access/books'
import { needs, pageOf, Success, text, type Call, type Routes } from '../../core/api'
import { field, read } from '../../core/input'
import { goods, goodsCategories, stockedGoodsFilter, type StoredGoods } from '../../records/goods'
import { partnerName, partners } from '../../records/partners'
import { placeName, usableWarehouse } from '../../records/warehouses'
import { placesFor } from '../prices/pricePriorities'
import { suggest, suggestions, type Suggestion } from './replenishment'

const menu = '智能补货'
const path = '/smartReplenishment'

/**
 * The warehouse is missing here because its check, usableWarehouse, depends on the call.
 */
const fields = {
  goodType: field.id('商品类别', goodsCategories),
  replenishmentType: field.oneOf('补货方式', [1, 2, 3], 1),
  isConsiderPending: field.flag('考虑待审核数量'),
  isConsiderPendingOrder: field.flag('考虑待执行订单数量'),
  purchasePriceStart: field.day('开始时间'),
  purchasePriceEnd: field.day('结束时间'),
  companyId: field.id('供应商', partners),
}

/** Replaces the suggestions of the user by those for new conditions. */
function analyse(call: Call) {
  // Conditions and warehouse are read before the old rows are removed, so a refused input does not
  // get as far as the removal.
  const conditions = read(fields, call.data)
  const storehouseId = usableWarehouse(call)(call.data.storehouseId)
  const userId = call.user.id
  suggestions.remove({ userId })
  const goodsIds = goods.ids({ match: stockedGoodsFilter(conditions.goodType) })
  for (const suggestion of suggest(goodsIds, { ...conditions, ...placesFor(call, storehouseId) }))
    suggestions.add({ ...suggestion, storehouseId, userId })
  return true
}

/** The stored suggestions for a supplier and a category. */
function storedSuggestions({ data, user }: Call) {
  const goodsId = goods.ids({ match: stockedGoodsFilter(data.goodsTypeIds) })
  // Without a supplier the condition is left out altogether, so that suggestions for any supplier
  // match.
  return suggestions.find({ userId: user.id, goodsId, ...(data.companyId ? { companyId: text(data.companyId) } : {}) })
}

function suggestionToReply(row: Suggestion, withCosts: boolean) {
  const { goodsName, goodsNumber, goodsNatureId, specialFunctionType, goodsManyNorms } = goods.get(
    row.goodsId,
  ) as StoredGoods
  // The first unit serves as the basic one, so goods need at least one entry here.
  const [{ unit, specs }] = goodsManyNorms
  // The row is spread first so that the masked price replaces the real one. The fund uses the
  // accepted quantity, not the suggested one: 20 pieces at 2.5 give 50, and 0 accepted pieces give
  // 0.
  return {
    ...row,
    goodsName,
    goodsNumber,
    goodsNatureId,
    specialFunctionType,
    goodsManyNorms,
    goodSpecification: specs,
    baseUnit_dictText: unit,
    companyName: partnerName(row.companyId),
    storehouseName: placeName(row.storehouseId),
    purchasePrice: withCosts ? row.purchasePrice : hiddenFigure,
    estimatePurchaseFund: withCosts ? round(accMul(row.purchaseNumber, row.purchasePrice), 2) : hiddenFigure,
  }
}

function listSuggestions(call: Call) {
  // Cuts out the page first, so goods, partner and warehouse are looked up only for the rows sent.
  const page = pageOf(storedSuggestions(call), call.data)
  return { ...page, records: page.records.map((row) => suggestionToReply(row, seesCosts(call.member))) }
}

/** Sets the quantities to buy to the suggested ones. */
function acceptSuggestions(call: Call) {
  // Takes the same supplier and category filters as the list, so rows outside them keep their
  // quantity.
  storedSuggestions(call).forEach(({ id, suggestPurchaseNumber }) =>
    suggestions.change(id, { purchaseNumber: suggestPurchaseNumber }),
  )
  return new Success('设置成功')
}

export default {
  [`POST ${path}/analyse`]: needs(menu, 'view', analyse),
  [`GET ${path}/getAnalyseResult`]: needs(menu, 'view', listSuggestions),
  [`GET ${path}/setSuggestCount`]: needs(menu, 'view', acceptSuggestions),
} satisfies Routes
