/*
 * Pushes purchase orders with a rebate through receipts, corrections and returns, and checks that
 * the shares taken by the bills add up to the rebate of their source to the cent. `business` sets
 * up an owner, who types rebates, and a clerk, for whom the save works them out. `calling` ties a
 * new line to a source line, and the tests then save, audit and read back the stored bills. The
 * first test mixes these steps at random by seed, while the other two follow fixed numbers.
 */
import { sumOfLines } from '@rules/bill/amounts'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { billStatus, execution, type BillLine, type TradeBill } from '@rules/bill/types'
import { accAddMoreParam, round } from '@rules/exact'
import { expect, test } from 'vitest'
import { transaction } from '../core/database'
import { seededRandom } from '../sample/seededRandom'
import { bill, createBusiness, line } from '../testing'
import { progressIn, waitingBills } from './execution'
import { generateFrom } from './generation'
import { rebateLeft } from './rebates'
import { saveBill } from './saving'
import { bills, type StoredBill } from './store'

type Order = StoredBill<TradeBill>
const { audit, unaudit } = commandCodes
const consent = { negativeInventory: true, compulsory: true, allowZeroCost: true }

function business() {
  const shop = createBusiness()
  shop.setParameter('allow_negative_inventory', '1')
  const clerk = shop.hire({ 采购入库: ['view', 'enter', 'edit'], 采购退货: ['view', 'enter'], 采购订单: ['view'] })
  return {
    shop,
    supplier: shop.addPartner('老街'),
    goods: ['钉子', '螺丝', '合页'].map((name) => shop.addGoods(name)),
    owner: shop.call,
    clerk: { ...shop.call, user: clerk.user, member: clerk.member },
  }
}

/**
 * Links the new line to the id of the source line, not of the source bill. `more` is spread last,
 * so that a return can replace the side `in` with `out`.
 */
const calling = ({ id, goodsId, taxUnitPrice }: BillLine, kind: number, number: number, more = {}) =>
  line(goodsId, number, taxUnitPrice, { side: 'in', callDocumentId: id, callDocumentType: String(kind), ...more })

const rebatesOf = (kind: number) =>
  accAddMoreParam(bills.find<TradeBill>({ kinds: [kind], status: [billStatus.audited] }).map(({ rebate }) => rebate))

test.each(Array.from({ length: 40 }, (_, seed) => seed))(
  'the receipts of an order take exactly its rebate, by whatever road they were entered: %i',
  (seed) => {
    const { shop, supplier, goods, owner, clerk } = business()
    const { roll, pick } = seededRandom(seed + 1)
    const { purchaseOrder, receipt } = billTypes
    const ordered = goods.map((id) => line(id, 3 + roll(9), 30 + roll(5000) / 100, { side: 'none' }))
    const { id } = shop.save(purchaseOrder, bill(supplier, ordered, { rebate: 1 + roll(1900) / 100 }))
    shop.command(id, audit)
    // Read again at each use, because every audit or un-audit of a receipt changes the progress of
    // the order.
    const order = () => bills.get<TradeBill>(id) as Order
    const receipts = (status: number) => bills.find<TradeBill>({ kinds: [receipt], status: [status] })

    /** What is neither received nor on a saved receipt. */
    function openLines(): [BillLine, number][] {
      const waiting = receipts(billStatus.saved).flatMap(({ lines }) => lines)
      const progressOf = progressIn(order())
      return order().lines.flatMap((one) => {
        const called = waiting.filter(({ callDocumentId }) => callDocumentId === one.id)
        // Saved receipts are subtracted here on top of the progress. With 6 pieces still open and
        // 3 on a saved receipt, another receipt may take 3.
        const open = progressOf(one).open - accAddMoreParam(called.map(({ number }) => number))
        return open > 0 ? [[one, open]] : []
      })
    }

    function receive(isLast: boolean): void {
      const open = openLines()
      if (!open.length) return
      const parts = isLast ? open : open.slice(0, 1 + roll(open.length)).map(([one, most]) => [one, 1 + roll(most)])
      const lines = (parts as typeof open).map(([one, number]) => calling(one, purchaseOrder, number))
      // Can also become true by chance before the last round. The owner then has to deduct the
      // whole rest, since no later receipt would take it.
      const isComplete = lines.length === open.length && lines.every(({ number }, index) => number === open[index][1])
      const named = rebateLeft(order())
      const road = pick(['by hand', 'called in', 'generated'])
      const made = transaction(() => {
        // Generation is tried only in the last round and while no saved bill waits. Otherwise this
        // road falls through to the clerk's save below, like a receipt that is called in.
        if (road === 'generated' && isLast && !waitingBills(order()).size)
          return generateFrom(pick([owner, clerk]), purchaseOrder, order().orderNumber)
        if (road !== 'by hand') return saveBill(clerk, receipt, bill(supplier, lines, { isSupplement: false }), consent)
        // The owner deducts what the page names, or a part of it if more goods will come.
        const rebate = isComplete ? named : round((named * roll(100)) / 100, 2)
        return saveBill(owner, receipt, bill(supplier, lines, { rebate }), consent)
      })
      // A receipt that is not audited here stays saved. `openLines` then leaves out its goods
      // until it is audited after the last round.
      if (roll(3)) shop.command(made.id, audit, consent)
    }

    /** Somebody takes a receipt back and finds that fewer goods have come. */
    function correct(): void {
      const [received] = receipts(billStatus.audited)
      if (!received) return
      shop.command(received.id, unaudit, consent)
      const editor = pick([owner, clerk])
      const { rebate, lines, ...stored } = bills.get<TradeBill>(received.id)!
      const fewer = lines.map((one) => ({ ...one, number: 1 + roll(one.number) }))
      // The owner sends back the rebate that he sees. The clerk sends 0, so the save has to find
      // the rebate from the stored bill and the changed lines.
      const sent = { ...stored, lines: fewer, rebate: editor === owner ? rebate : 0, isSupplement: editor === owner }
      if (roll(2)) transaction(() => saveBill(editor, receipt, sent, consent))
      if (roll(3)) shop.command(received.id, audit, consent)
    }

    for (let parts = roll(5); parts > 0; parts--) {
      receive(false)
      if (!roll(3)) correct()
    }
    receive(true)
    // If saved receipts already held all the goods, the last `receive` returned early, and these
    // audits are what completes the order.
    receipts(billStatus.saved).forEach((saved) => shop.command(saved.id, audit, consent))
    expect(order()).toMatchObject({ execution: execution.completed })
    expect([rebatesOf(receipt), rebateLeft(order())]).toEqual([order().rebate, 0])
  },
)

test('a receipt of several orders takes the share of each, and the last one of each the rest', () => {
  const { shop, supplier, goods, clerk } = business()
  const { purchaseOrder, receipt } = billTypes
  const orders = [10, 5, 0].map((rebate, index) => {
    const saved = shop.save(purchaseOrder, bill(supplier, [line(goods[index], 3, 50, { side: 'none' })], { rebate }))
    shop.command(saved.id, audit)
    return saved
  })
  // The position of a number chooses the order. Zeros are dropped only after the lines are made,
  // so `receive(0, 2)` still calls in the second order.
  const receive = (...numbers: number[]) => {
    const lines = numbers.map((number, index) => calling(orders[index].lines[0], purchaseOrder, number))
    const called = lines.filter(({ number }) => number)
    const { id } = transaction(() => saveBill(clerk, receipt, bill(supplier, called, { isSupplement: false })))
    shop.command(id, audit)
    return bills.get<TradeBill>(id)!.rebate
  }
  // First a third of 10 and a third of 5, 3.33 + 1.67 = 5, while the third order has no rebate.
  // Then come the remainders: 10 - 3.33 = 6.67 and 5 - 1.67 = 3.33.
  expect([receive(1, 1, 3), receive(2), receive(0, 2)]).toEqual([5, 6.67, 3.33])
})

test('a user who may not see costs returns goods at what was paid for them', () => {
  const { shop, supplier, goods, clerk } = business()
  const { receipt, purchaseReturn } = billTypes
  const lines = [line(goods[0], 10, 10, { side: 'in' })]
  const received = shop.save(receipt, bill(supplier, lines, { rebate: 10 }))
  shop.command(received.id, audit)
  const giveBack = (number: number) => {
    const returned = [calling(received.lines[0], receipt, number, { side: 'out' })]
    const { id } = transaction(() => saveBill(clerk, purchaseReturn, bill(supplier, returned, { isSupplement: false })))
    shop.command(id, audit)
    return bills.head(id)!.due
  }
  // The receipt cost 100 less 10. Four pieces are worth 40 and take 4 of the rebate, which leaves
  // 36. The last six are worth 60 and take the remaining 6, which leaves 54.
  expect([giveBack(4), giveBack(6)]).toEqual([36, 54])
  expect(rebateLeft(bills.get<TradeBill>(received.id)!)).toBe(0)
  expect(sumOfLines(received.lines)).toBe(100)
  // The returns do not keep the receipt from being taken back.
  shop.command(received.id, unaudit, { negativeInventory: true })
})
