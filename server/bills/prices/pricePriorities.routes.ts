import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { hiddenFigure } from '@rules/exact'
import { isOn, may, seesCosts, type Member } from '../../access/books'
import { anyMember, needs, Success, type Call, type Routes } from '../../core/api'
import { field, read } from '../../core/input'
import { goods, type StoredGoods } from '../../records/goods'
import { refuseOutdated, withNextRevision } from '../../records/masters'
import { partners } from '../../records/partners'
import { warehouses } from '../../records/warehouses'
import {
  configTypes,
  firstProposal,
  off,
  on,
  placesFor,
  priorities,
  purchaseProposal,
  sourcesInOrder,
  sourceIds,
} from './pricePriorities'
import { priceSources } from './priceSources'

const menu = '价格优先级设置'
const path = '/hmxPriorityConfig/hmxPriorityConfig'

function listSources({ data }: Call) {
  const configType = field.oneOf('优先级类型', configTypes)(data.configType)
  const entries = sourcesInOrder(configType).map(({ source, ...entry }) => ({
    ...entry,
    configType,
    priorityName: source.name,
  }))
  const { revision = 0 } = priorities.first({ source: entries[0].id }) ?? {}
  return { hmxPriorityConfigList: entries, revision }
}

const entryFields = {
  id: field.oneOf('价格来源', sourceIds),
  status: field.oneOf('状态', [on, off]),
  idx: field.figure('顺序'),
}

function save({ data }: Call) {
  const entries = field.list('优先级', field.record('优先级', entryFields))(data.hmxPriorityConfigList)
  const stored = priorities.first({ source: entries[0]?.id }) ?? {}
  refuseOutdated(stored, data)
  for (const { id: source, ...entry } of entries) {
    priorities.remove({ source })
    priorities.add({ source, ...withNextRevision(stored, entry, data) })
  }
  return new Success('保存成功')
}

const queryFields = {
  hmxGoodsId: field.found('商品', goods),
  hmxCompanyId: field.id('往来单位', partners),
  hmxStorehouseId: field.id('仓库', warehouses),
  unit: field.text('单位'),
  afterDiscount: field.optional(field.flag('折后价')),
  isReturned: field.optional(field.flag('退货')),
}

const tradingKinds = (trade: 'sells' | 'buys', otherMove: number) =>
  Object.values(billKinds).filter((kind) => kind.trade === trade || kind.type === otherMove)
const [sales, purchases] = [tradingKinds('sells', billTypes.otherOut), tradingKinds('buys', billTypes.otherIn)]
/** The kinds of bill for whose lines each type of proposal is made. */
const kindsFor: Record<number, typeof sales> = {
  1: sales,
  2: purchases,
  3: sales,
  4: purchases,
  5: [billKinds[billTypes.finishedGoods]],
}

/** Whether the member enters or changes such bills. To others, the proposals would tell what partners have last paid. */
const needsProposals = (member: Member, type: number) =>
  kindsFor[type].some(({ menu }) => may(member, menu, 'enter') || may(member, menu, 'edit'))

/**
 * The proposals for a new line, by type, and the price of a purchase, with or without price tracking. From a price that
 * is a cost, users who may not see costs learn only the unit. The server puts it in when they save the bill.
 */
function proposals({ data, member }: Call) {
  const { hmxGoodsId, hmxCompanyId, hmxStorehouseId, unit: name, ...terms } = read(queryFields, data)
  const record = hmxGoodsId as StoredGoods
  const unit = record.goodsManyNorms.find((row) => row.unit === name)
  const partner = partners.get(hmxCompanyId)
  const query = { goods: record, partner, unit, ...terms, ...placesFor({ member }, hmxStorehouseId) }
  const masked = { val: hiddenFigure, valAuxiliary: hiddenFigure }
  const purchase = purchaseProposal(query)
  const sale = isOn('enable_price_tracking') ? firstProposal(1, query) : undefined
  /** A new line takes the unit of its proposed price, and the discount has to fit this unit, too. */
  const pricedUnits: Record<number, string | undefined> = { 3: sale?.unitAuxiliary, 4: purchase.unit }
  const unitFor = (type: number) => unit ?? record.goodsManyNorms.find((row) => row.unit === pricedUnits[type])
  const proposalOf = (type: number) => {
    const proposal = needsProposals(member, type) && firstProposal(type, { ...query, unit: unitFor(type) })
    if (!proposal) return null
    return priceSources[type].isCost && !seesCosts(member) ? { ...proposal, ...masked } : proposal
  }
  return {
    ...Object.fromEntries(configTypes.map((type) => [type, proposalOf(type)])),
    purchasePrice: seesCosts(member) ? purchase : { ...purchase, price: hiddenFigure },
  }
}

export default {
  [`GET ${path}/queryById`]: needs(menu, 'view', listSources),
  [`PUT ${path}/edit`]: needs(menu, 'edit', save),
  [`POST ${path}/getAppPriorityConfValById`]: anyMember(proposals),
} satisfies Routes
