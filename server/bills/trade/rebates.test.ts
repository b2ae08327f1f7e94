/*
 * Checks how the rebate of an order or receipt is divided among the bills that execute or return
 * it. The first test plays random histories of partial, corrected and generated bills and demands
 * that the rebate is used up to the cent. The later ones fix single cases with figures that can be
 * worked out by hand. They build on business, which makes a shop with an owner and a clerk without
 * the right to see costs, and on calling, which makes a line that refers to a line of another
 * bill.
 */
import { sumOfLines } from '@rules/bill/amounts'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { billStatus, execution, type BillLine, type TradeBill } from '@rules/bill/types'
import { accAddMoreParam, round } from '@rules/exact'
import { expect, test } from 'vitest'
import { transaction } from '../../core/database'
import { seededRandom } from '../../sample/seededRandom'
import { bill, createBusiness, line } from '../../testing'
import { progressIn, waitingBills } from '../bill/execution'
import { generateFrom } from './generation'
import { rebateLeft } from './rebates'
import { saveBill } from '../bill/saving'
import { bills, type StoredBill } from '../bill/store'

type Order = StoredBill<TradeBill>
const { audit, unaudit } = commandCodes
/**
 * Accepts beforehand what saving or auditing would otherwise refuse, since the random deliveries
 * go out with nothing in stock.
 */
const consent = { negativeInventory: true, compulsory: true, allowZeroCost: true }

function business() {
  // Negative stock is allowed because the sales orders below are delivered without any receipt
  // before them. The clerk is a second user of the same shop: his call is the owner's with another
  // user and member.
  const shop = createBusiness()
  shop.setParameter('allow_negative_inventory', '1')
  const sales = { 销售订单: ['view'], 销售出库: ['view', 'enter', 'edit'], 补录单据: ['view'] }
  const clerk = shop.hire({
    采购入库: ['view', 'enter', 'edit'],
    采购退货: ['view', 'enter'],
    采购订单: ['view'],
    ...sales,
  })
  return {
    shop,
    supplier: shop.addPartner('老街'),
    goods: ['钉子', '螺丝', '合页'].map((name) => shop.addGoods(name)),
    owner: shop.call,
    clerk: { ...shop.call, user: clerk.user, member: clerk.member },
  }
}

/**
 * The link consists of the source line's id and the source bill's kind as a string. The price is
 * copied from the source line. What is passed in more comes last, so a delivery or return can
 * replace the side.
 */
const calling = ({ id, goodsId, taxUnitPrice }: BillLine, kind: number, number: number, more = {}) =>
  line(goodsId, number, taxUnitPrice, { side: 'in', callDocumentId: id, callDocumentType: String(kind), ...more })

/** What is left of the rebate of a bill for its open goods. */
const restOf = ({ id }: { id: string }) =>
  round(accAddMoreParam([...rebateLeft(id).values()].map((one) => one.amount)), 2)

/**
 * Covers the whole business, which is enough because every test makes a new one with only its own
 * orders.
 */
const rebatesOf = (kind: number) =>
  accAddMoreParam(bills.find<TradeBill>({ kinds: [kind], status: [billStatus.audited] }).map(({ rebate }) => rebate))

const { purchaseOrder, receipt, purchaseReturn, salesOrder, delivery } = billTypes
const orders = [
  { orderKind: purchaseOrder, kind: receipt, side: 'in' },
  { orderKind: salesOrder, kind: delivery, side: 'out' },
] as const

// Even seeds run purchase orders with receipts, odd ones sales orders with deliveries. The seed is
// part of the test's name, so a failing history can be repeated.
test.each(Array.from({ length: 40 }, (_, seed) => ({ ...orders[seed % 2], seed })))(
  'the bills that execute an order take exactly its rebate, by whatever road they were entered: %o',
  ({ orderKind, kind, side, seed }) => {
    const { shop, supplier, goods, owner, clerk } = business()
    const { roll, pick } = seededRandom(seed + 1)
    /** On a delivery, this user sees the amounts and enters the rebate himself. */
    const hidesRebate = (user: typeof owner) => user === clerk && kind === receipt
    // Three lines of at least 3 pieces at 30 or more come to at least 270, so the rebate of at
    // most 19.99 stays well below the goods.
    const ordered = goods.map((id) => line(id, 3 + roll(9), 30 + roll(5000) / 100, { side: 'none' }))
    const { id } = shop.save(orderKind, bill(supplier, ordered, { rebate: 1 + roll(1900) / 100 }), consent)
    shop.command(id, audit)
    // Reads the order anew on each call, since every audit of an executing bill can change its
    // execution.
    const order = () => bills.get<TradeBill>(id) as Order
    const executing = (status: number) => bills.find<TradeBill>({ kinds: [kind], status: [status] })

    /** What is on no other bill yet. */
    function openLines(): [BillLine, number][] {
      const waiting = executing(billStatus.saved).flatMap(({ lines }) => lines)
      const progressOf = progressIn(order())
      return order().lines.flatMap((one) => {
        const called = waiting.filter(({ callDocumentId }) => callDocumentId === one.id)
        // Saved bills are not yet part of the progress and are taken off here. With 8 ordered, 3
        // on an audited bill and 2 on a saved one, 5 are open and 3 are left to enter.
        const open = progressOf(one).open - accAddMoreParam(called.map(({ number }) => number))
        return open > 0 ? [[one, open]] : []
      })
    }

    function execute(isLast: boolean): void {
      const open = openLines()
      if (!open.length) return
      // The last bill takes whatever is left. An earlier one takes the first few open lines, with
      // at least one piece of each, and may by chance take everything.
      const parts = isLast ? open : open.slice(0, 1 + roll(open.length)).map(([one, most]) => [one, 1 + roll(most)])
      const lines = (parts as typeof open).map(([one, number]) => calling(one, orderKind, number, { side }))
      const isComplete = lines.length === open.length && lines.every(({ number }, index) => number === open[index][1])
      // Must be asked before the new bill is saved, because that bill then counts among those that
      // have taken their part.
      const named = restOf(order())
      const road = pick(['by hand', 'called in', 'generated'])
      const made = transaction(() => {
        // generateFrom takes all open lines and refuses while a saved bill waits, so this road is
        // open only for the last bill with none waiting. Otherwise the draw falls through to the
        // two roads below.
        if (road === 'generated' && isLast && !waitingBills(order()).length)
          return generateFrom(pick([owner, clerk]), orderKind, order().orderNumber)
        // The clerk sends no rebate, so the server has to work out the share.
        if (road !== 'by hand' && hidesRebate(clerk))
          return saveBill(clerk, kind, bill(supplier, lines, { isSupplement: false }), consent)
        // The user deducts what the page names, or a part of it if more goods will come.
        const rebate = isComplete ? named : round((named * roll(100)) / 100, 2)
        return saveBill(owner, kind, bill(supplier, lines, { rebate }), consent)
      })
      // About a third of the bills stay saved, so that later ones meet bills that still wait.
      if (roll(3)) shop.command(made.id, audit, consent)
    }

    /** Somebody takes a bill back and finds that it had fewer goods. */
    function correct(): void {
      const [executed] = executing(billStatus.audited)
      if (!executed) return
      shop.command(executed.id, unaudit, consent)
      const editor = pick([owner, clerk])
      // Read after the audit was taken back, so that the stored fields sent along are the current
      // ones.
      const { rebate, lines, ...stored } = bills.get<TradeBill>(executed.id)!
      const fewer = lines.map((one) => ({ ...one, number: 1 + roll(one.number) }))
      // Who may not see the rebate sends 0, and the server must not take that for a typed rebate.
      const sent = { ...stored, lines: fewer, rebate: hidesRebate(editor) ? 0 : rebate }
      if (roll(2)) transaction(() => saveBill(editor, kind, sent, consent))
      if (roll(3)) shop.command(executed.id, audit, consent)
    }

    for (let parts = roll(5); parts > 0; parts--) {
      execute(false)
      if (!roll(3)) correct()
    }
    execute(true)
    // Audits what execute and correct left saved. Only then is the order completed and its rebate
    // comparable with that of the audited bills.
    executing(billStatus.saved).forEach((saved) => shop.command(saved.id, audit, consent))
    expect(order()).toMatchObject({ execution: execution.completed })
    expect([rebatesOf(kind), restOf(order())]).toEqual([order().rebate, 0])
  },
)

/** Audited orders, one for each rebate and goods, and a receipt of a part of each. */
function orderEach(
  { shop, supplier, goods }: ReturnType<typeof business>,
  rebates: number[],
  number: number,
  price: number,
) {
  // Each order has goods of its own, so the index of a rebate, an order and its goods is the same.
  const saved = rebates.map((rebate, index) => {
    const ordered = [line(goods[index], number, price, { side: 'none' })]
    const order = shop.save(purchaseOrder, bill(supplier, ordered, { rebate }))
    shop.command(order.id, audit)
    return order
  })
  // Numbers stand in the order of the orders. A 0 leaves that order out of the receipt.
  const received = (rebate: number, ...numbers: number[]) => {
    const lines = numbers.map((number, index) => calling(saved[index].lines[0], purchaseOrder, number))
    const called = lines.filter(({ number }) => number)
    return bill(supplier, called, { rebate, isSupplement: false })
  }
  return { saved, received }
}

test('a receipt of several orders takes the share of each, and the last one of each the rest', () => {
  const ordering = business()
  const { shop, clerk } = ordering
  const { received } = orderEach(ordering, [10, 5, 0], 3, 50)
  const receive = (...numbers: number[]) => {
    const { id } = transaction(() => saveBill(clerk, receipt, received(0, ...numbers)))
    shop.command(id, audit)
    return bills.get<TradeBill>(id)!.rebate
  }
  // The first receipt takes a third of 10 and a third of 5, 3.33 and 1.67, and nothing for the
  // third order. The next two take the rest of their goods and with it the remaining 6.67 and
  // 3.33.
  expect([receive(1, 1, 3), receive(2), receive(0, 2)]).toEqual([5, 6.67, 3.33])
})

test('rebates of several orders that were deducted at once are not deducted again with the rest of the goods', () => {
  const ordering = business()
  const { shop, clerk } = ordering
  const { saved, received } = orderEach(ordering, [50, 20, 30], 10, 20)
  // By goods, the first receipt's share would be 5 + 18 = 23. As 70 is more, it is split by what
  // is left, 50 and 20, which uses up both orders. The 30 of the second receipt then falls to the
  // third order, as the first has nothing left.
  for (const sent of [received(70, 1, 9), received(30, 4, 0, 3)]) shop.command(shop.save(receipt, sent).id, audit)
  expect(saved.map(({ id }) => restOf({ id }))).toEqual([0, 0, 0])
  expect(transaction(() => saveBill<TradeBill>(clerk, receipt, received(0, 5, 1, 7))).rebate).toBe(0)
})

// Both orders have 10 pieces and a rebate of 10. If the typed rebate equals the share of the goods
// before the change, the new one follows the goods: 5 for 5 pieces becomes 10 for 10. If it
// differs, as 7 does from 5 + 5, it counts as typed by somebody and stays.
test.each([
  { change: 'calls in another order', typed: 10, before: [10], after: [10, 10], expected: 20 },
  { change: 'calls in the rest of an order', typed: 5, before: [5], after: [10], expected: 10 },
  {
    change: 'calls in the rest of an order whose whole rebate was typed',
    typed: 10,
    before: [5],
    after: [10],
    expected: 10,
  },
  { change: 'deletes the goods of an order', typed: 20, before: [10, 10], after: [10], expected: 10 },
  {
    change: 'deletes the goods of an order after more was typed',
    typed: 25,
    before: [10, 10],
    after: [0, 10],
    expected: 25,
  },
  { change: 'calls in more after none was typed', typed: 0, before: [5, 5], after: [10, 5], expected: 0 },
  { change: 'changes no goods', typed: 7, before: [5, 5], after: [5, 5], expected: 7 },
])('a user who may not see a typed rebate $change', ({ typed, before, after, expected }) => {
  const ordering = business()
  const { received } = orderEach(ordering, [10, 10], 10, 30)
  const { id, revision } = ordering.shop.save(receipt, received(typed, ...before))
  // The id and revision make this a change of the stored bill. The 0 is what the clerk's page
  // sends, not his wish.
  const changed = transaction(() =>
    saveBill<TradeBill>(ordering.clerk, receipt, { ...received(0, ...after), id, revision }),
  )
  expect(changed.rebate).toBe(expected)
})

test('a user who may not see costs returns goods at what was paid for them', () => {
  const { shop, supplier, goods, clerk } = business()
  const lines = [line(goods[0], 10, 10, { side: 'in' })]
  const received = shop.save(receipt, bill(supplier, lines, { rebate: 10 }))
  shop.command(received.id, audit)
  const giveBack = (number: number) => {
    const returned = [calling(received.lines[0], receipt, number, { side: 'out' })]
    const { id } = transaction(() => saveBill(clerk, purchaseReturn, bill(supplier, returned, { isSupplement: false })))
    shop.command(id, audit)
    return bills.head(id)!.due
  }
  // Goods for 100 less a rebate of 10 cost 9 apiece, so 4 pieces give back 36. The second return
  // takes the remaining 6 and the rest of the rebate, 60 - 6 = 54.
  expect([giveBack(4), giveBack(6)]).toEqual([36, 54])
  expect(restOf(received)).toBe(0)
  // The receipt's lines keep their amounts before the rebate.
  expect(sumOfLines(received.lines)).toBe(100)
})
