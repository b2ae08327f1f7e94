import { billAmounts } from '@rules/bill/amounts'
import { blankTradeBill } from '@rules/bill/blank'
import { billStatus, type AccountShare, type BillLine, type Logistics, type TradeBill } from '@rules/bill/types'
import { accAddMoreParam, accSubMoreParam, round } from '@rules/exact'
import { text, type Call } from '../core/api'
import { changeStatus } from '../bills/commands'
import '../bills/families'
import { saveBill } from '../bills/saving'
import { members } from '../access/books'
import type { Stored } from '../core/collection'
import { goods, goodsCategories, type KeptGoods } from '../records/goods'
import { fromUnits } from '../ledger/figures'
import { balance } from '../ledger/entries'
import { inStock } from '../ledger/stock'
import { type Master } from '../records/masters'
import { now } from '../core/time'
import { carriers } from '../records/carriers'
import { moneyAccounts } from '../records/moneyAccounts'
import { partnerCategories, partners } from '../records/partners'
import { warehouses } from '../records/warehouses'
import { arriving, leaving, lineOf, type Terms } from './billLines'

/** Half a year of trade: suppliers fill up what has run low, and customers buy of what is there. */

const receipt = 2
const delivery = 6
const days = 180

/** The shelves that each supplier fills, in the order of their visits. */
const suppliers: Record<string, string[]> = {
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

const handlers: Record<number, string[]> = { [receipt]: ['何静'], [delivery]: ['陈立', '方敏'] }

/** Numbers that look random and are the same in every run. */
let seed = 7
function roll(sides: number): number {
  seed = (seed * 1103515245 + 12345) % 2147483648
  return Math.floor((seed / 2147483648) * sides)
}
const pick = <T>(choices: T[]) => choices[roll(choices.length)]

const shareOf = ({ id, bankName }: Master & Stored, price: number): AccountShare => ({
  bankId: id,
  bankName: text(bankName),
  price,
})

/** Customers pay at once, in part or later, now and then in two ways. */
function collected(accounts: (Master & Stored)[], due: number): AccountShare[] {
  const paid = pick([due, due, due, Math.floor(due / 20) * 10, 0])
  if (!paid) return []
  const [first, second] = [pick(accounts), pick(accounts)]
  const part = Math.floor(paid / 2)
  if (first === second || !part || roll(3)) return [shareOf(first, paid)]
  return [shareOf(first, part), shareOf(second, accSubMoreParam([paid, part]))]
}

/** Suppliers get theirs from the account that holds most, as far as it goes. */
function spent(accounts: (Master & Stored)[], due: number): AccountShare[] {
  const [{ account, holds }] = accounts
    .map((account) => ({ account, holds: fromUnits(balance('account', account.id)) }))
    .sort((a, b) => b.holds - a.holds)
  const paid = Math.min(pick([due, due, Math.floor(due / 2000) * 1000, 0]), Math.floor(holds / 1000) * 1000)
  return paid > 0 ? [shareOf(account, paid)] : []
}

/** A carrier takes its freight, now or later, and may collect a part of the money. */
function carriage(accounts: (Master & Stored)[], due: number): Logistics {
  const expressPrice = 20 + 10 * roll(10)
  const expressPayStatus = Boolean(roll(2))
  return {
    hmxExpressId: pick(carriers.find()).id,
    expressNumber: `YD${String(roll(1e8)).padStart(8, '0')}`,
    expressPrice,
    expressPayStatus,
    accounts: expressPayStatus ? [shareOf(accounts[0], expressPrice)] : [],
    expressPayPrice: roll(2) ? Math.floor(due / 20) * 10 : 0,
  }
}

function write(call: Call, kind: number, partner: Master & Stored, lines: BillLine[], time: string): string {
  const accounts = moneyAccounts.find()
  const { total } = billAmounts({ lines, rebate: 0, paid: 0, logistics: null })
  const rebate = roll(5) ? 0 : round(total % 10, 2)
  const due = accSubMoreParam([total, rebate])
  const logistics = kind === delivery && !roll(8) ? carriage(accounts, due) : null
  const left = accSubMoreParam([due, logistics?.expressPayPrice])
  const shares = kind === receipt ? spent(accounts, left) : collected(accounts, left)

  const staff = members.find().filter(({ realname }) => handlers[kind].includes(realname))
  const handler = roll(5) ? call.member : pick(staff)
  const bill = {
    ...blankTradeBill(),
    date: time.slice(0, 10),
    hmxCompanyId: partner.id,
    hmxCompanyName: text(partner.companyName),
    hmxStorehouseId: lines[0].hmxStorehouseId,
    sysUserId: handler.userId,
    sysUserName: handler.realname,
    discountRate: lines[0].discountRate,
    rebate,
    paid: accAddMoreParam(shares.map(({ price }) => price)),
    accounts: shares,
    logistics,
    lines,
  }
  return saveBill<TradeBill>(call, kind, bill, {}, time).id
}

/** Most bills are audited at once; a few are voided or taken back, and the last ones still wait. */
function finish(call: Call, id: string, time: string, waits: boolean): void {
  const { audited, voided, reversed } = billStatus
  if (waits) return
  if (!roll(40)) return void changeStatus(call, id, voided, {}, time)
  changeStatus(call, id, audited, {}, time)
  if (!roll(40)) changeStatus(call, id, reversed, {}, time)
}

interface Ware {
  record: KeptGoods
  shelf: string
  /** How much a full shelf holds, in basic units. */
  full: number
}

const waresOf = (): Ware[] =>
  (goods.find() as KeptGoods[]).map((record) => ({
    record,
    shelf: text(goodsCategories.get(record.hmxGoodsTypeId)?.goodsTypeName),
    full: Number(record.goodsWarnings[0].highStock),
  }))

/** With what a supplier fills up a warehouse. */
function supplied(wares: Ware[], place: string, date: string): BillLine[] {
  const terms: Terms = { price: 'presetBidPrice', discountRate: 96 + roll(5), taxRate: 0 }
  return wares
    .filter(({ record, full }) => fromUnits(inStock(record.id, place)) < full / 3)
    .slice(0, 30)
    .map(({ record, full }) => lineOf(record, 'in', place, arriving(record, Math.ceil(full / 4), date), terms))
}

/** What a customer takes of the goods in a warehouse; the last one may be a gift. */
function sold(wares: Ware[], place: string, { most, ...terms }: (typeof customers)[string]): BillLine[] {
  const chosen = new Set(Array.from({ length: 1 + roll(6) }, () => pick(wares)))
  const lines = [...chosen].flatMap(({ record, full }) => {
    const wanted = Math.max(1, Math.round((full * (1 + roll(most))) / 100))
    const pieces = leaving(record, wanted, place, pick)
    return pieces.number > 0 ? lineOf(record, 'out', place, pieces, terms) : []
  })
  if (lines.length > 2 && !roll(10)) Object.assign(lines.at(-1)!, { isGive: true, allPrice: 0 })
  return lines
}

/** Needs everything else of the sample. */
export function sampleBills(call: Call): void {
  const wares = waresOf()
  const on = (shelves?: string[]) => (shelves ? wares.filter(({ shelf }) => shelves.includes(shelf)) : wares)
  const buyers = partners.find().filter(({ hmxCompanyNatureId }) => hmxCompanyNatureId !== '1')
  const [main, ...others] = warehouses.find().map(({ id }) => id)
  const place = () => (roll(6) ? main : pick(others))
  const visits = Object.keys(suppliers)

  for (let day = 0; day <= days; day++) {
    const date = new Date(Date.now() - (days - day) * 24 * 3600_000).toLocaleDateString('sv')
    const trade = (kind: number, hour: number, partner: Master & Stored, lines: BillLine[], waits = false) => {
      const planned = `${date} ${String(hour).padStart(2, '0')}:${10 + roll(50)}:${10 + roll(50)}`
      const time = planned < now() ? planned : now()
      if (lines.length) finish(call, write(call, kind, partner, lines, time), time, waits)
    }

    if (day % 3 === 0) {
      const companyName = visits.shift()!
      visits.push(companyName)
      const supplier = partners.first({ companyName })!
      trade(receipt, 9, supplier, supplied(on(suppliers[companyName]), place(), date))
    }
    for (let hour = 10; hour < 18; hour += 2 + roll(5)) {
      const buyer = pick(buyers)
      const category = text(partnerCategories.get(buyer.hmxCompanyTypeId)?.companyTypeName)
      const lines = sold(on(trades[text(buyer.companyName)]), place(), customers[category])
      trade(delivery, hour, buyer, lines, day > days - 4 && !roll(2))
    }
  }
}
