/*
 * Runs purchase and sales bills through saving, auditing and taking back, and compares stock,
 * debts and money with figures worked out by hand or summed again from the bills. `createBusiness`
 * gives each test its own business, whose `save` stores a bill and whose `command` then moves it
 * on by a numeric code, so a bill must be saved before it can be commanded. Two tests trace exact
 * amounts and refusal codes, one plays thousands of repeatable random steps, and the last cuts the
 * rights of the member in the shared `call` and saves again.
 */
import { expect, test } from 'vitest'
import { billStatus } from '../src/common/bill/types'
import { roles } from './books'
import { bills } from './bills/store'
import { sql } from './database'
import { fromUnits, toUnits } from './ledger/figures'
import { balance } from './ledger/postings'
import { stockOf } from './ledger/stock'
import billRoutes from './routes/bills'
import { bill, createBusiness, line } from './testing'

const receipt = 2
const delivery = 6
const incoming = { side: 'in' } as const

test('auditing moves stock at moving average cost, debts and money; taking it back restores every figure', () => {
  const { id, addGoods, addPartner, save, command } = createBusiness()
  const [nail, maker, buyer] = [addGoods('钉子'), addPartner('厂家'), addPartner('客户')]
  // The order is stock of the nail in A, what the buyer owes, what is owed to the maker, and cash.
  // The expected arrays below rely on it.
  const figures = () => [
    stockOf(nail, 'A'),
    ...(['receivable', 'payable'] as const).map((ledger) =>
      fromUnits(balance(id, ledger, ledger === 'payable' ? maker : buyer)),
    ),
    fromUnits(balance(id, 'account', 'cash')),
  ]
  // Code 5 audits the saved bill, and only then do the figures move.
  const buy = (number: number, price: number) =>
    command(save(receipt, bill(maker, [line(nail, number, price, incoming)]), {}).id, 5, {})

  buy(3, 10)
  buy(1, 20)
  // 3 × 10 + 1 × 20 = 50 is owed for 4 nails, so one costs 50 / 4 = 12.5.
  expect(figures()).toEqual([{ number: 4, useNumber: 4, costPrice: 12.5 }, 0, 50, 0])

  // Taken before the sale is saved, since an unaudited sale already lowers `useNumber`.
  const before = figures()
  const accounts = [{ bankId: 'cash', bankName: '现金', price: 20 }]
  const sale = save(
    delivery,
    bill(buyer, [line(nail, 1, 30, { unitScale: 3 })], { rebate: 2.5, paid: 20, accounts }),
    {},
  ).id
  expect(() => command(sale, 5, {})).not.toThrow()
  // One unit of 3 nails leaves 4 - 3 = 1. The buyer owes 30 - 2.5 rebate - 20 paid = 7.5, and the
  // 20 is in cash.
  expect(figures()).toEqual([{ number: 1, useNumber: 1, costPrice: 12.5 }, 7.5, 50, 20])
  expect(() => command(sale, 5, {})).toThrow('不能审核')

  // Code 15 takes back the audit, but the bill still holds its 3 nails: 4 are in stock and 1 is
  // usable. Code 10 then frees them too.
  command(sale, 15, {})
  expect(figures()).toEqual([{ ...(before[0] as object), useNumber: 1 }, ...before.slice(1)])
  command(sale, 10, {})
  expect(figures()).toEqual(before)
})

test('what the server refuses, and what lifts it', () => {
  const { addGoods, addPartner, setParameter, save, command } = createBusiness()
  const [nail, buyer] = [addGoods('钉子'), addPartner('客户', { receivableQuota: '100' })]
  // Gives the code of the error that the action throws, or undefined if it returns.
  const refusal = (action: () => unknown) => {
    try {
      action()
    } catch (error) {
      return (error as { code: number }).code
    }
  }
  const stocked = save(receipt, bill(buyer, [line(nail, 5, 10, incoming)]), {}).id
  command(stocked, 5, {})

  const sell = (number: number, price: number, consent = {}) =>
    save(delivery, bill(buyer, [line(nail, number, price)]), consent)
  expect(refusal(() => sell(6, 20))).toBe(48)
  // Consent alone does not lift the refusal: 6 of 5 nails can be sold only once the parameter
  // allows it as well.
  expect(refusal(() => sell(6, 20, { negativeInventory: true }))).toBe(48)
  setParameter('allow_negative_inventory', '1')
  expect(refusal(() => sell(6, 20, { negativeInventory: true }))).toBeUndefined()

  setParameter('prompt_sales_lower_cost', '1')
  setParameter('prompt_credit_limit', '1')
  const lenient = { negativeInventory: true }
  // 9 is below the cost of 10. In the next check the price of 101 exceeds the buyer's quota of
  // 100, and the expected 101 is the refusal's code, not that price.
  expect(refusal(() => sell(1, 9, lenient))).toBe(303)
  expect(refusal(() => sell(1, 101, lenient))).toBe(101)
  expect(refusal(() => sell(1, 101, { ...lenient, compulsoryCredit: true }))).toBeUndefined()

  // Goods received free have a cost of zero. Their sale can be saved, and is refused only when
  // audited without consent.
  const gift = save(receipt, bill(buyer, [line(addGoods('样品'), 1, 0, { ...incoming, isGive: true })]), {})
  command(gift.id, 5, {})
  const free = save(delivery, bill(buyer, [line(gift.lines[0].goodsId, 1, 5)]), lenient)
  expect(refusal(() => command(free.id, 5, {}))).toBe(50)
  expect(refusal(() => command(free.id, 5, { allowZeroCost: true }))).toBeUndefined()
})

/** Numbers that look random and are the same in every run. */
function dice(seed: number) {
  return (sides: number) => {
    // The product can exceed 2^53 and be rounded, but equally in every run. Seed 7 becomes
    // 1282168116, about 0.597 of the modulus, so a first `roll(2)` gives 1.
    seed = (seed * 1103515245 + 12345) % 2147483648
    return Math.floor((seed / 2147483648) * sides)
  }
}

test('after thousands of bills every ledger equals the sum of the audited ones', () => {
  const { id, addGoods, addPartner, save, command } = createBusiness()
  const roll = dice(7)
  const pick = <T>(list: T[]) => list[roll(list.length)]
  const wares = Array.from({ length: 12 }, (_, index) => addGoods(`商品${index}`))
  const companies = Array.from({ length: 6 }, (_, index) => addPartner(`单位${index}`))
  const known: string[] = []
  let refused = 0

  const randomBill = () => {
    const kind = roll(5) < 2 ? receipt : delivery
    const side = kind === receipt ? ('in' as const) : ('out' as const)
    const lines = Array.from({ length: 1 + roll(4) }, () =>
      line(pick(wares), (1 + roll(900)) / 100, (1 + roll(99999)) / 100, {
        side,
        unitScale: pick([1, 1, 12]),
        hmxStorehouseId: pick(['A', 'B']),
        isGive: roll(20) === 0,
      }),
    )
    const paid = roll(3) ? 0 : (1 + roll(99999)) / 100
    const accounts = paid ? [{ bankId: pick(['cash', 'bank']), bankName: '', price: paid }] : []
    // The id is added only if saving succeeds, so later commands never pick a refused bill.
    known.push(save(kind, bill(pick(companies), lines, { rebate: roll(100) / 100, paid, accounts }), {}).id)
  }

  const check = () => {
    const sums = new Map<string, number>()
    // Amounts are converted to the ledgers' units before they are added, because the comparison
    // below is strict.
    const add = (key: string, amount: number) => sums.set(key, (sums.get(key) ?? 0) + toUnits(amount))
    for (const { kind, lines, hmxCompanyId, due, paid, accounts } of bills.find({
      hmxAccountBookId: id,
      kinds: [receipt, delivery],
      status: [billStatus.audited],
    })) {
      // Receipts add stock and deliveries take it. Money moves the other way, hence `-sign` for
      // the accounts.
      const sign = kind === receipt ? 1 : -1
      lines.forEach((one) => add(`${one.goodsId}/${one.hmxStorehouseId}`, sign * one.number * one.unitScale))
      add(`${kind === receipt ? 'payable' : 'receivable'}/${hmxCompanyId}`, due)
      add(`${kind === receipt ? 'payable' : 'receivable'}/${hmxCompanyId}`, -paid)
      accounts.forEach((account) => add(`account/${account.bankId}`, -sign * account.price))
    }
    // The keys must be built exactly like those in `sums`. A kept row without a matching sum has
    // to be 0, as after an audit was taken back.
    const kept = [
      ...(sql("SELECT goods || '/' || storehouse AS key, number AS sum FROM stock").all() as {
        key: string
        sum: number
      }[]),
      ...(sql("SELECT ledger || '/' || subject AS key, sum(amount) AS sum FROM entry GROUP BY 1").all() as {
        key: string
        sum: number
      }[]),
    ]
    const differing = kept.filter(({ key, sum }) => sum !== (sums.get(key) ?? 0))
    expect(differing).toEqual([])
    // The value of each stock must also equal the sum of its movements, which the quantities above
    // would not reveal.
    const worth = sql(`SELECT s.goods FROM stock s WHERE value <>
      (SELECT sum(value) FROM movement m WHERE m.goods = s.goods AND m.storehouse = s.storehouse)`)
    expect(worth.all()).toEqual([])
  }

  for (let step = 1; step <= 4000; step++) {
    try {
      // About half of the steps save a new bill, and half of the commands are audits. Refusals are
      // expected, as when an audited bill is audited again.
      if (roll(2) || !known.length) randomBill()
      else command(pick(known), pick([5, 5, 5, 10, 15, 20]), { allowZeroCost: true })
    } catch {
      refused++
    }
    // Stands outside the `try`, where a failed expectation would be counted as a refusal.
    if (step % 500 === 0) check()
  }
  // Too few refusals would mean that the forbidden paths were hardly tried, too many that the
  // ledgers stayed nearly empty.
  expect(refused).toBeGreaterThan(100)
  expect(refused).toBeLessThan(3000)
})

test('who may not see costs buys without reading or setting prices', () => {
  const { addGoods, addPartner, save, command, call } = createBusiness()
  const [nail, maker] = [addGoods('钉子'), addPartner('厂家')]
  command(save(receipt, bill(maker, [line(nail, 10, 3, incoming)]), {}).id, 5, {})
  // Saved at a price of 4 while the member still has full rights, and left unaudited so that it
  // can be edited below.
  const open = save(receipt, bill(maker, [line(nail, 2, 4, incoming)]), {})

  const clerk = roles.add({
    hmxAccountBookId: call.book.id,
    roleName: '仓库',
    permissions: { 采购入库: ['view', 'enter', 'edit'], 补录单据: ['view'] },
  } as never)
  // Changes the member in place, so that the route and `save` both see the clerk's rights from
  // here on.
  Object.assign(call.member, { isLeader: 0, userRoleId: clerk.id })
  const read = (billRoutes[`GET /hmxBuyOrder/hmxBuyOrder/getBuyOrderById`] as (call: object) => object)({
    ...call,
    data: { id: open.id },
  })
  expect(read).toMatchObject({ buyOrderPage: { allPrice: '******', hmxBuyOrderInfoList: [{ salePrice: '******' }] } })
  const sent = {
    ...open,
    lines: [{ ...open.lines[0], number: 5, salePrice: 0, taxUnitPrice: 0 }, line(nail, 1, 999, incoming)],
  }
  // The prices sent, 0 and 999, are ignored. The existing line keeps its 4, so 5 × 4 = 20, and the
  // new one gets the 3 at which the audited receipt bought the nails.
  expect(save(receipt, sent, {}).lines).toMatchObject([
    { salePrice: 4, allPrice: 20 },
    { salePrice: 3, allPrice: 3 },
  ])
})
