/*
 * Serves two routes that both draw their figures from turnoverBy but page at different moments.
 * The bill list pages the bills first and then fetches turnover for that page alone. The sums load
 * every matching row, because zero rows, the name search, the sorting and the merging into
 * categories must be finished before a page can be cut. An entry of the views table decides the
 * grouping key, the permission and the descriptive columns. Both paths end in withoutCosts, so
 * cost and profit columns are masked last.
 */
import { round } from '@rules/exact'
import { list, needs, paging, Refusal, text, type Call, type Routes } from '../core/api'
import { may, members, type Member } from '../access/books'
import { bills } from '../bills/store'
import { goods, goodsCategories, type KeptGoods } from '../records/goods'
import { fromUnits } from '../ledger/figures'
import {
  noTurnover,
  profitOf,
  turnoverBy,
  type Turnover,
  type TurnoverFilter,
  type TurnoverKey,
} from '../ledger/turnover'
import { withBelow } from '../records/categories'
import { billFilter, day, given, isSet, partnersNamed, statuses } from './filter'
import { extensions, goodsExtensions, pageOf, rowsOfBills, withoutCosts } from './rows'
import { costFigures, sales, salesFigures } from './sales'
import { partnerCategories, partners } from '../records/partners'
import { departments } from '../access/staff'

/** What was sold: bill by bill, and summed up by customer, goods or handler. */

const path = '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder'

/**
 * Compared strictly with hmxCompanyNatureId, so it has to stay a string.
 */
const supplier = '1'

/**
 * Narrows to sales kinds and never widens: asking for 6 and 9 gives [6], asking for nothing gives
 * all of them.
 */
const kindsOf = (value: unknown) => {
  const asked = list(value).map(Number)
  return asked.length ? sales.filter((kind) => asked.includes(kind)) : sales
}

function salesBills(call: Call) {
  const { data, book } = call
  const { orderTypeStr, orderStatusStr, isShowHcdj, isShowZfdj } = data
  const status = statuses(text(orderStatusStr), isShowHcdj, isShowZfdj)
  const filter = {
    ...billFilter(call, kindsOf(orderTypeStr), status),
    from: day(data, 'beginTime'),
    to: day(data, 'endTime'),
  }
  const { records, ...counts } = bills.page(filter, paging(data))
  const ids = records.map(({ id }) => id)
  // One query covers the whole page. The keys become strings so that they match head.id below; a
  // bill without turnover is not in the map and shows 0.
  const sums = new Map(turnoverBy(['bill'], { kinds: sales, bills: ids }).map((row) => [String(row.bill), row]))
  // Made once per request, outside the loop, so that its readers look up each partner, warehouse
  // and handler only once.
  const row = rowsOfBills(book.id)
  // What is settled is the difference of due and owed: 100 due with 30 still owed gives a
  // settlementPrice of 70.
  const rows = records.map((head) => {
    const sold = sums.get(head.id)
    const shown = row(head)
    return {
      ...shown,
      settlement: head.due,
      settlementPrice: round(head.due - head.owed, 2),
      balance: head.owed,
      status_dictText: shown.closingStatus_dictText,
      costPrice: sold ? fromUnits(sold.cost) : 0,
      salesMargin: sold ? fromUnits(profitOf(sold)) : 0,
    }
  })
  return { ...counts, records: withoutCosts(call, rows, ['costPrice', 'salesMargin']) }
}

/** In the order in which the pages number their views. */
interface View {
  menu: string
  key: TurnoverKey
  about(id: string, call: Call): object
  /** The category of a row, where the user asks for the sums of categories. */
  category?(id: string): string
}
const views: Record<string, View> = {
  1: {
    menu: '销售统计(按客户)',
    key: 'partner',
    category: (id) => text(partnerCategories.get(partners.get(id)?.hmxCompanyTypeId)?.companyTypeName),
    about(id) {
      const partner = partners.get(id)
      return {
        companyName: partner?.companyName,
        companyNumber: partner?.companyNumber,
        realname: partner?.companyUserName,
        phone: partner?.companyPhone,
        ...extensions(partner, 'companyExtendField'),
      }
    },
  },
  2: {
    menu: '销售统计(按商品)',
    key: 'goods',
    category: (id) => text(goodsCategories.get(goods.get(id)?.hmxGoodsTypeId)?.goodsTypeName),
    about(id) {
      const record = goods.get(id) as KeptGoods | undefined
      // Only the first entry of goodsManyNorms is shown; without one, both texts are empty.
      const { specs = '', barCode = '' } = record?.goodsManyNorms[0] ?? {}
      return {
        goodsName: record?.goodsName,
        goodsNumber: record?.goodsNumber,
        defaultUnit: record?.defaultUnit,
        specs,
        barCode,
        goodsExtendFields: goodsExtensions(record),
      }
    },
  },
  3: {
    menu: '销售统计(按经手人)',
    key: 'handler',
    about(userId, { book }) {
      const member = members.first({ hmxAccountBookId: book.id, userId })
      const department = departments.get(member?.userDeptId)
      return { personName: member?.realname, personNo: member?.phone, deptId_dictText: department?.deptName ?? '' }
    },
  },
}

/** The goods, or the partners, of a category and all below it. */
function inCategory(call: Call, id: string, kind: 'goods' | 'partners'): string[] | undefined {
  // No category asked means undefined, no restriction. A category that holds nothing gives an
  // empty list instead, which must not be confused with it.
  if (!id) return
  const match = { hmxAccountBookId: call.book.id }
  if (kind === 'goods') {
    const hmxGoodsTypeId = withBelow(goodsCategories, 'pid', id)
    return goods.ids({ match: { ...match, hmxGoodsTypeId } })
  }
  const hmxCompanyTypeId = withBelow(partnerCategories, 'pid', id)
  return partners.ids({ match: { ...match, hmxCompanyTypeId } })
}

/**
 * Undefined stands for no restriction, so the other list wins; two lists are intersected: [a, b]
 * and [b, c] give [b]. An empty list counts as a restriction and stays empty.
 */
const both = (one?: string[], other?: string[]) =>
  one && other ? one.filter((id) => other.includes(id)) : (one ?? other)
const only = (id: string) => (id ? [id] : undefined)

function salesSums(call: Call) {
  const { data } = call
  const { menu, key, about, category } = views[text(data.countType)] ?? views[1]
  // Checked here because the menu depends on the view asked for, which the route table cannot
  // know.
  if (!may(call.member, menu, 'view')) throw new Refusal('没有权限！')
  const search = given(data, 'orderNumberParam', 'companyName')
  const filter = {
    kinds: kindsOf(data.countRange),
    from: day(data, 'beginTime') || undefined,
    to: day(data, 'endTime') || undefined,
    goods: both(only(text(data.goodsId)), inCategory(call, text(data.goodsTypeId), 'goods')),
    partners: both(only(text(data.companyId)), inCategory(call, text(data.companyTypeIds), 'partners')),
    handler: text(data.userId) || undefined,
    storehouse: text(data.storehouseId) || undefined,
  }
  const sums = turnoverBy([key], filter)
  const known = new Set(sums.map((row) => row[key]))
  const wanted = search
    ? new Set(key === 'partner' ? partnersNamed(call, search) : idsNamed(call, key, search))
    : undefined
  // Candidates that already have a turnover row are left out, or they would appear twice.
  const idle = isSet(data.showZero) ? allOf(call, key, filter).filter((id) => !known.has(id)) : []
  // Idle rows join before the search and the sort, so both apply to them as well.
  const rows = [...sums, ...idle.map((id) => ({ ...noTurnover, [key]: id }) as Turnover & Record<TurnoverKey, string>)]
    .filter((row) => !wanted || wanted.has(row[key]))
    .sort((one, other) => other.gross - one.gross)
  // Sums the rows left after the search. The fallback text also keeps each name non-empty, which
  // the test of row.name below relies on. Handlers have no category and stay single rows.
  const named =
    category && isSet(data.showCompanyType) ? sumsOf(rows, (row) => category(row[key]) || '未分类') : undefined
  const { records, ...counts } = pageOf<Turnover & { name?: string }>(data, named ?? rows)
  // Only the rows of the page are described. A category's name fills both columns, whichever view
  // is shown.
  const shown = records.map((row) => ({
    ...(row.name
      ? { companyName: row.name, goodsName: row.name }
      : about((row as Turnover & Record<TurnoverKey, string>)[key], call)),
    ...salesFigures(row),
  }))
  return { ...counts, records: withoutCosts(call, shown, [...costFigures]) }
}

function sumsOf<Row extends Turnover>(rows: Row[], nameOf: (row: Row) => string) {
  const sums = new Map<string, Turnover & { name: string }>()
  for (const row of rows) {
    const name = nameOf(row)
    // Starts from a copy, since the loop below adds in place and would otherwise change the shared
    // noTurnover.
    const sum = sums.get(name) ?? { ...noTurnover, name }
    // Adds raw figures, so averages and rates are worked out later from the totals: 100 for 10
    // pieces and 900 for 30 give 25 apiece, not the mean of 10 and 30.
    for (const figure of Object.keys(noTurnover) as (keyof Turnover)[]) sum[figure] += row[figure]
    sums.set(name, sum)
  }
  return [...sums.values()].sort((one, other) => other.gross - one.gross)
}

/** Everybody and everything that could have a row: suppliers alone buy nothing. */
function allOf({ book }: Call, key: TurnoverKey, filter: Pick<TurnoverFilter, 'goods' | 'partners' | 'handler'>) {
  const match = { hmxAccountBookId: book.id }
  if (key === 'goods') return filter.goods ?? goods.ids({ match })
  if (key === 'handler') return filter.handler ? [filter.handler] : members.find(match).map(({ userId }) => userId)
  const buyers = partners.find(match).filter(({ hmxCompanyNatureId }) => hmxCompanyNatureId !== supplier)
  const wanted = filter.partners && new Set(filter.partners)
  return buyers.map(({ id }) => id).filter((id) => !wanted || wanted.has(id))
}

/**
 * Covers goods and handlers; partners go through partnersNamed. Case is ignored for pinYinCode but
 * not for realname.
 */
function idsNamed({ book }: Call, key: TurnoverKey, search: string): string[] {
  const match = { hmxAccountBookId: book.id }
  if (key === 'goods') return goods.ids({ match, search })
  const isMeant = ({ realname, pinYinCode = '' }: Member) =>
    realname.includes(search) || pinYinCode.toLowerCase().includes(search.toLowerCase())
  return members.find(match).flatMap((member) => (isMeant(member) ? member.userId : []))
}

/**
 * The second route has no needs around it, since salesSums checks the permission itself.
 */
export default {
  [`POST ${path}/saleStorehouseCountList`]: needs('销售单汇总表', 'view', salesBills),
  [`GET ${path}/saleStorehouseCount`]: salesSums,
} satisfies Routes as Routes
