import { billAmounts, sumOfShares } from '@rules/bill/amounts'
import { blankTradeBill } from '@rules/bill/blank'
import { billKinds } from '@rules/bill/kinds'
import type { AccountShare, BillLine, Logistics, TradeBill } from '@rules/bill/types'
import { accSubMoreParam, round } from '@rules/exact'
import { members } from '../access/books'
import { saveBill } from '../bills/saving'
import { text, type Call } from '../core/api'
import { balance } from '../ledger/entries'
import { fromUnits } from '../ledger/figures'
import { inStock } from '../ledger/stock'
import { carriers } from '../records/carriers'
import { goods, goodsCategories, type StoredGoods } from '../records/goods'
import { moneyAccounts } from '../records/moneyAccounts'
import { partnerCategories, partners } from '../records/partners'
import { warehouses } from '../records/warehouses'
import { arriving, leaving, lineOf, type Terms } from './billLines'
import type { Dice } from './dice'

/** Who trades what with the sample business, and how it is paid. */

/** The shelves that each supplier fills, in the order of their visits. */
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

/** The shelves that customers with a trade of their own buy from; the others buy from all. */
const trades: Record<string, string[]> = {
  老街水暖店: ['管材管件', '阀门龙头', '手动工具'],
  新港灯具店: ['光源', '灯具', '开关插座'],
  南山路电器维修部: ['开关插座', '电线线管', '配电器材', '量具'],
  滨江建筑劳务队: ['手套', '工作服', '防护用品', '钻头磨具'],
}

/** What each category of customers pays, and how much it takes at most, in per cent of a full shelf. */
const customers: Record<string, Terms & { most: number }> = {
  零售门店: { price: 'presetPriceTwo', discountRate: 100, taxRate: 0, most: 8 },
  工程装修: { price: 'retailPrice', discountRate: 95, taxRate: 13, most: 12 },
  批发商: { price: 'presetPriceOne', discountRate: 100, taxRate: 0, most: 20 },
}

const handlers = { buys: ['何静'], sells: ['陈立', '方敏'] }

const shareOf = (bankId: string, price: number): AccountShare => ({ bankId, bankName: '', price })
const accountIds = () => moneyAccounts.find().map(({ id }) => id)

/** Customers pay at once, in part or later, now and then in two ways. */
export function collected({ roll, pick }: Dice, due: number): AccountShare[] {
  const paid = pick([due, due, due, Math.floor(due / 20) * 10, 0])
  if (!paid) return []
  const accounts = accountIds()
  const [first, second] = [pick(accounts), pick(accounts)]
  const part = Math.floor(paid / 2)
  if (first === second || !part || roll(3)) return [shareOf(first, paid)]
  return [shareOf(first, part), shareOf(second, accSubMoreParam([paid, part]))]
}

/** Money goes out from the account that holds most, as far as that goes. */
export function spent(wanted: number): AccountShare[] {
  const [{ id, holds }] = accountIds()
    .map((id) => ({ id, holds: fromUnits(balance('account', id)) }))
    .sort((a, b) => b.holds - a.holds)
  const paid = Math.min(wanted, Math.floor(holds / 1000) * 1000)
  return paid > 0 ? [shareOf(id, paid)] : []
}

/** A carrier takes its freight, now or later, and may collect a part of the money. */
export function carriage({ roll, pick }: Dice, due: number): Logistics {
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

/** What a bill is about. `terms` says, for the amount that is due, how it is paid and whatever else is its own. */
export interface Deal {
  partner: string
  lines: BillLine[]
  terms?(due: number): Partial<TradeBill>
}

export function writeTrade(call: Call, { roll, pick }: Dice, kind: number, deal: Deal, time: string) {
  const { partner, lines, terms } = deal
  const { total } = billAmounts({ lines, rebate: 0, paid: 0, logistics: null }, billKinds[kind])
  const rebate = total < 10 || roll(5) ? 0 : round(total % 10, 2)
  const own = terms?.(accSubMoreParam([total, rebate])) ?? {}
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
    paid: sumOfShares(own.accounts ?? []),
    ...own,
  }
  return saveBill<TradeBill>(call, kind, bill, {}, time)
}

/** The partners, goods and warehouses, from which chance makes deals. */
export function market({ roll, pick }: Dice) {
  const wares = (goods.find() as StoredGoods[]).map((record) => ({
    record,
    shelf: text(goodsCategories.get(record.hmxGoodsTypeId)?.goodsTypeName),
    /** How much a full shelf holds, in basic units. */
    full: Number(record.goodsWarnings[0].highStock),
  }))
  const on = (shelves?: string[]) => (shelves ? wares.filter(({ shelf }) => shelves.includes(shelf)) : wares)
  const buyers = partners.find().filter(({ hmxCompanyNatureId }) => hmxCompanyNatureId !== '1')
  const [main, ...others] = warehouses.find().map(({ id }) => id)
  const place = () => (roll(6) ? main : pick(others))

  /** With what a supplier fills up a warehouse. */
  function supply(companyName: string, date: string): Deal {
    const terms: Terms = { price: 'presetBidPrice', discountRate: 96 + roll(5), taxRate: 0 }
    const warehouse = place()
    const lines = on(suppliers[companyName])
      .filter(({ record, full }) => fromUnits(inStock(record.id, warehouse)) < full / 3)
      .slice(0, 30)
      .map(({ record, full }) => lineOf(record, 'in', warehouse, arriving(record, Math.ceil(full / 4), date), terms))
    return { partner: partners.first({ companyName })!.id, lines }
  }

  /** What a customer takes of the goods in a warehouse; the last one may be a gift. */
  function sale(buyer = pick(buyers), warehouse = place()): Deal {
    const { most, ...terms } = customers[text(partnerCategories.get(buyer.hmxCompanyTypeId)?.companyTypeName)]
    const offered = on(trades[text(buyer.companyName)])
    const chosen = new Set(Array.from({ length: 1 + roll(6) }, () => pick(offered)))
    const lines = [...chosen].flatMap(({ record, full }) => {
      const wanted = Math.max(1, Math.round((full * (1 + roll(most))) / 100))
      const pieces = leaving(record, wanted, warehouse, pick)
      return pieces.number > 0 ? lineOf(record, 'out', warehouse, pieces, terms) : []
    })
    if (lines.length > 2 && !roll(10)) Object.assign(lines.at(-1)!, { isGive: true, allPrice: 0 })
    return { partner: buyer.id, lines }
  }

  return { supply, sale }
}
