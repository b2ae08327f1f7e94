/*
 * Tests how stock counts get along with trade that is entered around them, and with losses and
 * overflows that are corrected by hand. The first test runs random steps against a model that it
 * keeps itself: the pieces moved so far and the result of each count. The others follow one serial
 * number through a count that disagrees with the books, then un-audit and cancel the resulting
 * bill so that the forgotten one can be entered.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import type { SerialNumber } from '@rules/goods/types'
import { expect, onTestFinished, test, vi } from 'vitest'
import { stockOf } from '../../ledger/stock'
import { seededRandom } from '../../sample/seededRandom'
import { bill, createBusiness, line } from '../../testing'
import type { Difference } from './differences'
import { bills } from '../bill/store'
import { unlessRefused } from '../testing/randomBills'

const path = '/hmxCheckOrder/hmxCheckOrder'
const { audit, unaudit, cancel } = commandCodes
const { saved, voided } = billStatus

interface Counted {
  id: string
  /** By goods: the counted quantity, less what had been bought and sold by then. */
  pieces: Map<string, number>
  confirmed?: boolean
}

/**
 * Several people count the same goods, trade goes on, and the bills of the counts are generated, audited and voided by hand
 * in any order. Once the count that was pre-audited last is confirmed, the stock must be what it has found and what has
 * moved since. What the user has voided stays voided.
 */
test.for([3, 5])(
  'counts that are confirmed in random order end at the one that was pre-audited last (seed %i)',
  async (seed) => {
    // The seed fixes the sequence of choices, so a failing run can be repeated.
    const { roll, pick } = seededRandom(seed)
    const shop = createBusiness()
    const partner = shop.addPartner('甲')
    const consent = { negativeInventory: true, allowZeroCost: true }
    let checked = 0

    async function tryOrder(round: number) {
      const goods = ['茶', '糖'].map((name) => shop.addGoods(`${name}${round}`))
      // The net pieces per goods in this round, including the first 60.
      const moved = new Map(goods.map((id) => [id, 0]))
      const counts: Counted[] = []
      const steps: string[] = []

      function trade(goodsId: string, number: number) {
        // The sign selects the bill: 4 becomes a receipt of 4, and -3 a delivery of 3.
        const [kind, side] = number > 0 ? ([billTypes.receipt, 'in'] as const) : ([billTypes.delivery, 'out'] as const)
        const { id } = shop.save(
          kind,
          bill(partner, [line(goodsId, Math.abs(number), 5, { side })], { isSupplement: false }),
        )
        shop.command(id, audit)
        moved.set(goodsId, moved.get(goodsId)! + number)
      }
      async function count() {
        // A roll of 0 counts both goods and a roll of 1 only the second, so counts can overlap in
        // part.
        const found = goods.slice(roll(2)).map((goodsId) => ({ goodsId, number: 50 + roll(30), unitId: '1' }))
        const { id } = await shop.ask(`POST ${path}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList: found })
        await shop.ask(`GET ${path}/preAudit`, { id })
        // Taking off what has moved makes the result independent of time. With 57 moved and 55
        // counted, -2 is kept; after 4 more are received, 61 - 2 = 59 is expected. The push
        // follows the pre-audit, so the order of counts is the order of pre-audits, on which
        // confirm relies.
        counts.push({ id, pieces: new Map(found.map((one) => [one.goodsId, one.number - moved.get(one.goodsId)!])) })
      }
      // All rounds share one shop, so the bills are narrowed to those that belong to counts of
      // this round.
      const differences = (states: number[], goodsId?: string) =>
        bills
          .find<Difference>({ kinds: [billTypes.loss, billTypes.overflow], status: states })
          .filter(({ count }) => counts.some(({ id }) => id === count))
          .filter(({ lines }) => !goodsId || lines.some((one) => one.goodsId === goodsId))
      const correct = (code: number, states: number[]) => {
        // There may be no bill in the wanted state, in which case the step does nothing.
        const one = pick(differences(states))
        if (one) unlessRefused(() => shop.command(one.id, code, consent))
      }
      async function confirm() {
        const one = pick(counts.filter(({ confirmed }) => !confirmed))
        if (!one) return
        await shop.ask(`GET ${path}/audit`, { id: one.id })
        one.confirmed = true
        for (const [goodsId, pieces] of one.pieces) {
          // Only the newest count of a goods determines its stock, so older ones are not compared.
          // A count whose difference for this goods was voided is skipped too, because the user
          // has then overruled its result.
          const newest = counts.filter((other) => other.pieces.has(goodsId)).at(-1)
          if (newest !== one || differences([voided], goodsId).some(({ count }) => count === one.id)) continue
          expect(stockOf(goodsId, '1').number, steps.join()).toBe(pieces + moved.get(goodsId)!)
          checked++
        }
      }
      const commands = {
        count,
        confirm,
        generate: () => shop.send(`GET ${path}/buildPlusOrMinus`, { id: pick(counts).id }),
        trade: () => trade(pick(goods), pick([-3, -2, 4])),
        audit: () => correct(audit, [saved]),
        void: () => correct(cancel, [saved]),
      }
      // Nine steps sell at most 27 pieces, so trade alone cannot use up these 60.
      goods.forEach((id) => trade(id, 60))
      // One count has to exist before the random steps, since generate reads the id of a picked
      // count.
      await count()
      for (let step = 0; step < 9; step++) {
        // Names that occur more often are drawn more often: of the 12 entries, confirm has three
        // and void has one, while the others have two each.
        const name = pick(['count', 'confirm', 'confirm', 'generate', 'audit', 'trade', ...Object.keys(commands)])
        steps.push(name)
        await commands[name as keyof typeof commands]()
      }
    }
    for (let round = 0; round < 50; round++) await tryOrder(round)
    // Many confirmations skip the comparison. This keeps the test from passing without having
    // compared enough.
    expect(checked).toBeGreaterThan(50)
  },
)

/** A shop whose count has found a drone that a customer had returned, before the return is entered. */
async function shopWithReturnedDrone() {
  // Only Date is faked, so timers and promises go on working while the test jumps between days.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  vi.setSystemTime('2026-12-28T10:00')
  const shop = createBusiness()
  const [partner, drone] = [shop.addPartner('甲'), shop.addGoods('无人机', { specialFunctionType: '2' })]
  const piece = { serialNumberList: [{ hmxSerialNumber1: 'A1' }] }
  const enter = (kind: number, side: 'in' | 'out', more = {}) =>
    shop.save(kind, bill(partner, [line(drone, 1, 900, { side, ...piece })], { isSupplement: false, ...more })).id
  // A1 is received and sold again, so the books no longer have it when the count finds it.
  for (const [kind, side] of [
    [billTypes.receipt, 'in'],
    [billTypes.delivery, 'out'],
  ] as const)
    shop.command(enter(kind, side), audit)

  vi.setSystemTime('2026-12-30T18:00')
  const hmxCheckOrderInfoList = [{ goodsId: drone, number: 1, unitId: '1', ...piece }]
  const { id } = await shop.ask(`POST ${path}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList })
  for (const action of ['preAudit', 'audit']) await shop.ask(`GET ${path}/${action}`, { id, compulsory: '1' })
  vi.setSystemTime('2027-01-02T09:00')
  // Handed out as a function because the test calls it twice: first to be refused, then to
  // succeed. The return is dated one day before the count, although it is entered in the following
  // year.
  const enterReturn = () => enter(billTypes.salesReturn, 'in', { isSupplement: true, date: '2026-12-29' })
  return { shop, drone, enter, enterReturn }
}

test('the refusal of a returned serial number that a count has found names the overflow to correct', async () => {
  const { shop, drone, enterReturn } = await shopWithReturnedDrone()
  const [{ id, orderNumber }] = bills.find({ kinds: [billTypes.overflow] })
  expect(enterReturn).toThrow(`已在库存中：盘点后由${orderNumber}报溢。请先反审并修改该单据或报损该序列号。`)
  // Un-auditing and cancelling the overflow takes A1 out of stock, so the same return is now
  // accepted. The stock ends at 1, not 2.
  for (const code of [unaudit, cancel]) shop.command(id, code)
  shop.command(enterReturn(), audit)
  expect(stockOf(drone, '1').number).toBe(1)
})

test('the serial number of a forgotten sale that a count has written off is listed with the loss to correct', async () => {
  const shop = createBusiness()
  const [partner, phone] = [shop.addPartner('甲'), shop.addGoods('手机', { specialFunctionType: '2' })]
  const numbered = (...numbers: string[]) => ({
    serialNumberList: numbers.map((hmxSerialNumber1) => ({ hmxSerialNumber1 })),
  })
  const enter = (kind: number, side: 'in' | 'out', ...numbers: string[]) =>
    shop.command(
      shop.save(kind, bill(partner, [line(phone, numbers.length, 900, { side, ...numbered(...numbers) })])).id,
      audit,
    )
  // Shows a number alone if it is free, or followed by the order number of the bill that holds it.
  const listed = async () => {
    const query = { goodsId: phone, hmxStorehouseId: '1' }
    const serials = await shop.ask('GET /hmxserialnumber/hmxSerialNumber/listSerailNumber', query)
    return serials.map((one: SerialNumber) => [one.hmxSerialNumber1, one.orderNumber].filter(Boolean).join(' '))
  }
  enter(billTypes.receipt, 'in', 'A1', 'A2', 'A3')
  enter(billTypes.delivery, 'out', 'A3')
  // The books have A1 and A2, as A3 was sold. Finding just A1 makes A2 a loss.
  const hmxCheckOrderInfoList = [{ goodsId: phone, number: 1, unitId: '1', ...numbered('A1') }]
  const { id } = await shop.ask(`POST ${path}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList })
  for (const action of ['preAudit', 'audit']) await shop.ask(`GET ${path}/${action}`, { id, compulsory: '1' })

  const [loss] = bills.find({ kinds: [billTypes.loss] })
  expect(await listed()).toEqual(['A1', `A2 ${loss.orderNumber}`])
  // Cancelling the loss frees A2, so its order number disappears from the list and the forgotten
  // sale can go through.
  for (const code of [unaudit, cancel]) shop.command(loss.id, code)
  expect(await listed()).toEqual(['A1', 'A2'])
  enter(billTypes.delivery, 'out', 'A2')
  expect(await listed()).toEqual(['A1'])
})
