import { billAmounts, sumOfShares } from '@rules/bill/amounts'
import { blankTradeBill } from '@rules/bill/blank'
import { billKinds } from '@rules/bill/kinds'
import type { AccountShare, BillLine, Logistics, TradeBill } from '@rules/bill/types'
import { accSubMoreParam, round } from '@rules/exact'
import { members } from '../access/books'
import { saveBill } from '../bills/bill/saving'
import { text, type Call } from '../core/api'
import { balance } from '../ledger/entries'
import { fromUnits } from '../ledger/units'
import { quantityInStock } from '../ledger/stock'
import { carriers } from '../records/carriers'
import { goods, goodsCategories, type StoredGoods } from '../records/goods'
import { moneyAccounts } from '../records/moneyAccounts'
import { partnerCategories, partners } from '../records/partners'
import { warehouses } from '../records/warehouses'
import { inboundPieces, outboundPieces, lineOf, type Terms } from './billLines'
import type { Random } from './seededRandom'

/** Creates random purchases and sales for the sample business, with their payments. */

/** The goods categories that each supplier delivers. The suppliers come in this order. */
export const suppliers: Record<string, string[]> = {
  永康利民工具厂: ['手动工具', '量具'],
  温岭水泵制造厂: ['电动工具', '钻头磨具'],
  海宁紧固件厂: ['螺丝螺栓', '膨胀铆钉'],
  中山照明代理商行: ['光源', '灯具'],
  杭州管业代理处: ['管材管件'],
  佛山卫浴杭州办事处: ['阀门龙头'],
  余姚塑料制品厂: ['开关插座', '电线线管', '配电器材'],
  湖州恒通贸易: ['油漆', '胶粘剂', '手套', '工作服', '防护用品', '锁具合页'],
}

/** The goods categories that specialised customers buy. All others buy from every category. */
const categoriesOfCustomers: Record<string, string[]> = {
  老街水暖店: ['管材管件', '阀门龙头', '手动工具'],
  新港灯具店: ['光源', '灯具', '开关插座'],
  南山路电器维修部: ['开关插座', '电线线管', '配电器材', '量具'],
  滨江建筑劳务队: ['手套', '工作服', '防护用品', '钻头磨具'],
}

/**
 * The prices for each category of customers, and the largest quantity that they buy, in per cent of the upper stock
 * limit.
 */
const customers: Record<string, Terms & { maxPercentage: number }> = {
  零售门店: { price: 'presetPriceTwo', discountRate: 100, taxRate: 0, maxPercentage: 8 },
  工程装修: { price: 'retailPrice', discountRate: 95, taxRate: 13, maxPercentage: 12 },
  批发商: { price: 'presetPriceOne', discountRate: 100, taxRate: 0, maxPercentage: 20 },
}

const handlers = { buys: ['何静'], sells: ['陈立', '方敏'] }

const shareOf = (bankId: string, price: number): AccountShare => ({ bankId, bankName: '', price })
const accountIds = () => moneyAccounts.find().map(({ id }) => id)

/** A payment by a customer: all, a part or nothing of the amount, sometimes to two accounts. */
export function customerPayment({ roll, pick }: Random, due: number): AccountShare[] {
  const paid = pick([due, due, due, Math.floor(due / 20) * 10, 0])
  if (!paid) return []
  const accounts = accountIds()
  const [first, second] = [pick(accounts), pick(accounts)]
  const part = Math.floor(paid / 2)
  if (first === second || !part || roll(3)) return [shareOf(first, paid)]
  return [shareOf(first, part), shareOf(second, accSubMoreParam([paid, part]))]
}

/** A payment by the business, from the account with the highest balance. It may be less than the amount wanted. */
export function ownPayment(wanted: number): AccountShare[] {
  const [{ id, accountBalance }] = accountIds()
    .map((id) => ({ id, accountBalance: fromUnits(balance('account', id)) }))
    .sort((a, b) => b.accountBalance - a.accountBalance)
  const paid = Math.min(wanted, Math.floor(accountBalance / 1000) * 1000)
  return paid > 0 ? [shareOf(id, paid)] : []
}

/** Delivery by a carrier, with freight that is paid now or later. The carrier may collect a part of the money. */
export function randomLogistics({ roll, pick }: Random, due: number): Logistics {
  const expressPrice = 20 + 10 * roll(10)
  const expressPayStatus = Boolean(roll(2))
  return {
    hmxExpressId: pick(carriers.find()).id,
    expressNumber: `YD${String(roll(1e8)).padStart(8, '0')}`,
    expressPrice,
    expressPayStatus,
    accounts: expressPayStatus ? [shareOf(accountIds()[0], expressPrice)] : [],
    expressPayPrice: roll(2) ? Math.floor(due / 20) * 10 : 0,
  }
}

/** A purchase or sale. */
export interface Deal {
  partner: string
  lines: BillLine[]
  /** The payment and other fields of the bill, which may depend on the amount due. */
  terms?(due: number): Partial<TradeBill>
}

/** Saves a bill for a deal, sometimes with a small rebate. */
export function writeTrade(call: Call, { roll, pick }: Random, kind: number, deal: Deal, time: string) {
  const { partner, lines, terms } = deal
  const { total } = billAmounts({ lines, rebate: 0, paid: 0, logistics: null }, billKinds[kind])
  const rebate = total < 10 || roll(5) ? 0 : round(total % 10, 2)
  const termFields = terms?.(accSubMoreParam([total, rebate])) ?? {}
  const staff = members.find().filter(({ realname }) => handlers[billKinds[kind].trade ?? 'sells'].includes(realname))
  const [{ hmxStorehouseId, discountRate }] = lines
  const bill = {
    ...blankTradeBill(),
    hmxCompanyId: partner,
    hmxStorehouseId,
    discountRate,
    rebate,
    lines,
    hmxOutStorehouseId: billKinds[kind].returned ? hmxStorehouseId : '',
    sysUserId: (roll(5) ? call.member : pick(staff)).userId,
    paid: sumOfShares(termFields.accounts ?? []),
    ...termFields,
  }
  return saveBill<TradeBill>(call, kind, bill, {}, time)
}

/** Returns functions that create random purchases and sales from the records of the account book. */
export function dealMaker({ roll, pick }: Random) {
  const items = (goods.find() as StoredGoods[]).map((record) => ({
    record,
    category: text(goodsCategories.get(record.hmxGoodsTypeId)?.goodsTypeName),
    /** The upper stock limit, in basic units. */
    capacity: Number(record.goodsWarnings[0].highStock),
  }))
  const itemsIn = (categories?: string[]) =>
    categories ? items.filter(({ category }) => categories.includes(category)) : items
  const buyers = partners.find().filter(({ hmxCompanyNatureId }) => hmxCompanyNatureId !== '1')
  const [main, ...others] = warehouses.find().map(({ id }) => id)
  const pickWarehouse = () => (roll(6) ? main : pick(others))

  /** A purchase of the goods that have run low in a warehouse. */
  function supply(companyName: string, date: string): Deal {
    const terms: Terms = { price: 'presetBidPrice', discountRate: 96 + roll(5), taxRate: 0 }
    const warehouse = pickWarehouse()
    const lines = itemsIn(suppliers[companyName])
      .filter(({ record, capacity }) => fromUnits(quantityInStock(record.id, warehouse)) < capacity / 3)
      .slice(0, 30)
      .map(({ record, capacity }) =>
        lineOf(record, 'in', warehouse, inboundPieces(record, Math.ceil(capacity / 4), date), terms),
      )
    return { partner: partners.first({ companyName })!.id, lines }
  }

  /** A sale from the stock of a warehouse. The last goods may be a gift. */
  function sale(buyer = pick(buyers), warehouse = pickWarehouse()): Deal {
    const { maxPercentage, ...terms } = customers[text(partnerCategories.get(buyer.hmxCompanyTypeId)?.companyTypeName)]
    const offered = itemsIn(categoriesOfCustomers[text(buyer.companyName)])
    const chosen = new Set(Array.from({ length: 1 + roll(6) }, () => pick(offered)))
    const lines = [...chosen].flatMap(({ record, capacity }) => {
      const wanted = Math.max(1, Math.round((capacity * (1 + roll(maxPercentage))) / 100))
      const pieces = outboundPieces(record, wanted, warehouse, pick)
      return pieces.number > 0 ? lineOf(record, 'out', warehouse, pieces, terms) : []
    })
    if (lines.length > 2 && !roll(10)) Object.assign(lines.at(-1)!, { isGive: true, allPrice: 0 })
    return { partner: buyer.id, lines }
  }

  return { supply, sale }
}
