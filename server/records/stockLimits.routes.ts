import { limitsOf } from '@rules/goods/stock'
import { anyMember, needs, paging, Refusal, Success, text, type Call, type Routes } from '../core/api'
import { changedSince, field } from '../core/input'
import { goods, stockedGoodsFilter, type StoredGoods } from './goods'
import { setLimits } from './stockLimits'
import { placeName, usableWarehouse } from './warehouses'

const path = '/hmxGoodsWarning/hmxGoodsWarning'

function listLimits(call: Call) {
  const { data } = call
  const storehouse = usableWarehouse(call)(data.hmxStorehouseId)
  const search = text(data.fuzzyQueryParam).trim()
  const page = goods.page({ match: stockedGoodsFilter(data.hmxGoodsTypeId), search, ...paging(data) })
  const hmxStorehouseName = placeName(storehouse)
  const records = (page.records as StoredGoods[]).map((record) => ({
    goodsId: record.id,
    goodsName: record.goodsName,
    baseUnit_dictText: record.goodsManyNorms[0].unit,
    hmxStorehouseName,
    ...limitsOf(record, storehouse),
  }))
  return { ...page, records }
}

/**
 * Saves stock limits. One that is not sent stays as it is: when the upper limits of many goods are set at once, each keeps
 * its own lower limit. 0 removes a limit.
 */
function save(call: Call) {
  const limits = { miniStock: field.figure('库存下限'), highStock: field.figure('库存上限') }
  const entry = field.record('库存上下限', {
    hmxGoodsId: field.required(field.id('商品', goods), '请选择商品'),
    hmxStorehouseId: usableWarehouse(call),
    miniStock: field.optional(limits.miniStock),
    highStock: field.optional(limits.highStock),
    /** What the user saw in place of the limits that he has typed. */
    shownFigures: field.optional(field.changes('库存上下限', limits)),
  })
  const entries = field.list('库存上下限', entry)(call.body)
  for (const { hmxGoodsId, hmxStorehouseId, shownFigures, ...sent } of entries) {
    const record = goods.get(hmxGoodsId) as StoredGoods
    const before = limitsOf(record, hmxStorehouseId)
    if (changedSince(shownFigures, before).length)
      throw new Refusal(`“${record.goodsName}”的库存上下限已被他人修改，请核对后重新设置`)
    const [miniStock, highStock] = [sent.miniStock ?? before.miniStock, sent.highStock ?? before.highStock]
    if (highStock && miniStock > highStock)
      throw new Refusal(`“${record.goodsName}”的库存上限数量必须大于等于下限数量${miniStock}！`)
    setLimits(record, hmxStorehouseId, { miniStock, highStock })
  }
  // 全选 ticks only the goods that the phone has loaded, so the user must see how many there were.
  return new Success(entries.length > 1 ? `设置成功，共${entries.length}个商品` : '设置成功')
}

export default {
  [`GET ${path}/queryWarningStock`]: anyMember(listLimits),
  [`POST ${path}/saveOrUpdate`]: needs('库存上下限设置', 'edit', save),
} satisfies Routes
