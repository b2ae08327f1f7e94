/*
 * Checks what happens when stock counts and trade cross: which questions a count or a bill raises,
 * and what stock is left once they are answered. Most stories bring in goods, confirm a count that
 * books a loss or an overflow, and then enter or correct a bill whose goods the count may already
 * have accounted for. A question shows as an error thrown by `shop.command`, or as `success:
 * false` with a message from `shop.send`, and `compulsory` answers it beforehand. Times matter
 * throughout, so most tests set a false clock before each step. A random test at the start
 * compares the stock with a simple model instead.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { billStatus, type BillLine, type TradeBill } from '@rules/bill/types'
import type { SerialNumber } from '@rules/goods/types'
import { expect, onTestFinished, test, vi } from 'vitest'
import { stockedCells } from '../ledger/cells'
import { stockOf } from '../ledger/stock'
import { fromUnits } from '../ledger/units'
import { seededRandom } from '../sample/seededRandom'
import { bill, createBusiness, line } from '../testing'
import type { Difference } from './families/differences'
import { bills } from './store'
import { unlessRefused } from './testing'

const path = '/hmxCheckOrder/hmxCheckOrder'
const { audit, unaudit, reverse, cancel } = commandCodes
const { receipt, delivery, loss, transfer } = billTypes
const { saved, audited, voided, reversed } = billStatus

interface Counted {
  id: string
  /** By goods: the counted quantity, less what had been bought and sold by then. */
  pieces: Map<string, number>
  /**
   * Unset until the audit of the count has gone through. Counts without it have no say in what the
   * stock should be.
   */
  confirmed?: boolean
}

/**
 * Several people count the same goods, trade goes on, and the bills of the counts are generated, audited, un-audited and
 * taken back in any order. Whenever the newest count of some goods is confirmed, their stock must be what it has found
 * and what has moved since. If its correction has been taken back for good, this holds for the count before it.
 */
test.for([3, 5])('counts that are confirmed in random order end at the newest (seed %i)', async (seed) => {
  const { roll, pick } = seededRandom(seed)
  const shop = createBusiness()
  const partner = shop.addPartner('甲')
  const consent = { negativeInventory: true, allowZeroCost: true }
  // Counts the comparisons made, since a random run may confirm a count without reaching one. The
  // end of the test demands more than 50.
  let checked = 0

  async function tryOrder(round: number) {
    const goods = ['茶', '糖'].map((name) => shop.addGoods(`${name}${round}`))
    // The net quantity that trade has moved, by goods. Losses and overflows of counts stay out of
    // it, or the model would contain the very corrections it checks.
    const moved = new Map(goods.map((id) => [id, 0]))
    const counts: Counted[] = []
    const steps: string[] = []

    // The sign of `number` chooses a receipt or a delivery, as the line itself takes a positive
    // quantity.
    function trade(goodsId: string, number: number) {
      const [kind, side] = number > 0 ? ([billTypes.receipt, 'in'] as const) : ([billTypes.delivery, 'out'] as const)
      const { id } = shop.save(
        kind,
        bill(partner, [line(goodsId, Math.abs(number), 5, { side })], { isSupplement: false }),
      )
      // It has nothing to do with the difference of a count.
      shop.command(id, audit, { compulsory: true })
      // Noted after the audit, so that the model has no trade that the server has refused.
      moved.set(goodsId, moved.get(goodsId)! + number)
    }
    async function count() {
      // Counts both goods or just the second one, so that the newest count may differ from goods
      // to goods.
      const found = goods.slice(roll(2)).map((goodsId) => ({ goodsId, number: 50 + roll(30), unitId: '1' }))
      const { id } = await shop.ask(`POST ${path}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList: found })
      await shop.ask(`GET ${path}/preAudit`, { id, compulsory: '1' })
      // Storing the difference makes the result independent of later trade. If 57 pieces were
      // moved so far and 70 are found, this is 13. After 4 more come in, the stock must be 13 + 61
      // = 74, which is the 70 found and the 4 since.
      counts.push({ id, pieces: new Map(found.map((one) => [one.goodsId, one.number - moved.get(one.goodsId)!])) })
    }
    // The store holds the bills of earlier rounds too, hence the filter by the counts of this one.
    const differences = (states: number[], goodsId?: string) =>
      bills
        .find<Difference>({ kinds: [billTypes.loss, billTypes.overflow], status: states })
        .filter(({ count }) => counts.some(({ id }) => id === count))
        .filter(({ lines }) => !goodsId || lines.some((one) => one.goodsId === goodsId))
    // Does nothing if no difference has one of these states.
    const correct = (code: number, states: number[]) => {
      const one = pick(differences(states))
      if (one) unlessRefused(() => shop.command(one.id, code, consent))
    }
    async function confirm() {
      const one = pick(counts.filter(({ confirmed }) => !confirmed))
      if (!one) return
      await shop.ask(`GET ${path}/audit`, { id: one.id, compulsory: '1' })
      // Marked before the loop, as the filter for `valid` below must already include this count.
      one.confirmed = true
      for (const [goodsId, pieces] of one.pieces) {
        // A voided or reversed correction means that the count was wrong about these goods, and
        // the count before it holds again.
        const rejected = new Set(differences([voided, reversed], goodsId).map(({ count }) => count))
        // The `pieces` in this filter are those of the count being looked at and hide the quantity
        // of the outer loop.
        const valid = counts.filter(
          ({ id, confirmed, pieces }) => confirmed && pieces.has(goodsId) && !rejected.has(id),
        )
        // Counts are kept in the order they were made. If a newer valid one is already confirmed,
        // confirming this one must not decide the stock, so its figure is not compared.
        if (valid.at(-1) !== one) continue
        expect(stockOf(goodsId, '1').number, steps.join()).toBe(pieces + moved.get(goodsId)!)
        checked++
      }
    }
    const commands = {
      count,
      confirm,
      // Uses `send`, which returns a refusal as an answer, so the random walk goes on if no bill
      // can be generated for the chosen count.
      generate: () => shop.send(`GET ${path}/buildPlusOrMinus`, { id: pick(counts).id }),
      trade: () => trade(pick(goods), pick([-3, -2, 4])),
      audit: () => correct(audit, [saved]),
      unaudit: () => correct(unaudit, [audited]),
      reverse: () => correct(reverse, [audited]),
      void: () => correct(cancel, [saved]),
    }
    // Each round begins with 60 pieces of both goods and one count, so that `generate` has a count
    // to pick from.
    goods.forEach((id) => trade(id, 60))
    await count()
    for (let step = 0; step < 9; step++) {
      // Names that are listed in front as well are drawn more often: `confirm` has 3 chances in
      // 14, `reverse` and `void` have one each.
      const name = pick(['count', 'confirm', 'confirm', 'generate', 'audit', 'trade', ...Object.keys(commands)])
      steps.push(name)
      await commands[name as keyof typeof commands]()
    }
  }
  for (let round = 0; round < 50; round++) await tryOrder(round)
  expect(checked).toBeGreaterThan(50)
})

/** Counts this many pieces of each goods, and confirms the count. Returns its id. */
async function confirmCount(
  shop: ReturnType<typeof createBusiness>,
  goods: string[],
  number: number,
  hmxStorehouseId = '1',
): Promise<string> {
  const hmxCheckOrderInfoList = goods.map((goodsId) => ({ goodsId, number, unitId: '1' }))
  const { id } = await shop.ask(`POST ${path}/add`, { hmxStorehouseId, hmxCheckOrderInfoList })
  // The order is fixed: a count is pre-audited first and audited afterwards. Without `compulsory`,
  // no question is answered here in advance.
  for (const action of ['preAudit', 'audit']) await shop.ask(`GET ${path}/${action}`, { id })
  return id
}

/** A shop that has bought 100 drills on 28 December. */
function shopWithDrills() {
  // Replaces just `Date`, so real timers keep running for the awaited calls. The reset is
  // registered at once and therefore also happens when the test fails.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  vi.setSystemTime('2026-12-28T10:00')
  const shop = createBusiness()
  const [partner, drills] = [shop.addPartner('甲'), shop.addGoods('钻头')]
  // `more` is spread last and may bring its own `lines`. The given number, and the side of the
  // line, then have no effect, which is why such calls pass 0.
  const enter = (kind: number, number: number, side: 'in' | 'out', more = {}) =>
    shop.save(kind, bill(partner, [line(drills, number, 5, { side })], { isSupplement: false, ...more })).id
  shop.command(enter(billTypes.receipt, 100, 'in'), audit)
  return { shop, drills, enter }
}

// What matters is whether both counts together make up the 100 drills known before the first one.
// 60 + 40 do, and so nearly do 35 and 41, so these may be two shelves. 60 or 61 look like the same
// shelf again, and 100 like both. A week later, 40 may simply be what is left.
test.each([
  ['the other shelf', 40, 0, true],
  ['the other shelf, from which 5 were sold', 35, 2, true],
  ['the other shelf, where one had been overlooked', 41, 0, true],
  ['the same shelf', 60, 0, false],
  ['the same shelf, where one had been overlooked', 61, 0, false],
  ['both shelves', 100, 0, false],
  ['what is left the week after', 40, 7, false],
])('after 60 of 100 drills on one shelf, a stock count finds %s: %i', async (_, number, daysLater, isAsked) => {
  const { shop, drills } = shopWithDrills()
  await confirmCount(shop, [drills], 60)
  // The additional hour puts the second count after the first even if no days pass.
  vi.setSystemTime(Date.now() + (daysLater * 24 + 1) * 3600_000)
  const hmxCheckOrderInfoList = [{ goodsId: drills, number, unitId: '1' }]
  const { id } = await shop.ask(`POST ${path}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList })
  const { message, success } = await shop.send(`GET ${path}/preAudit`, { id })
  expect([success, message.includes('数量不会相加')]).toEqual([!isAsked, isAsked])
})

// Both shelves hold 3 pieces, so by quantity the second count looks like a repetition of the
// first. Colour or serial number must show that other pieces were counted.
test.each([
  {
    name: 'colour',
    record: { specialFunctionType: '1', specialFunctionColorId: '1,2', specialFunctionSizeId: '3' },
    pieces: (goodsId: string, colorId: string) => ({
      attributeOrderInfoRequest: [{ goodsId, colorId, sizeId: '3', number: 3 }],
    }),
  },
  {
    name: 'serial number',
    record: { specialFunctionType: '2' },
    pieces: (_: string, shelf: string) => ({
      serialNumberList: ['a', 'b', 'c'].map((letter) => ({ hmxSerialNumber1: letter + shelf })),
    }),
  },
])(
  'just as many pieces as on the first shelf, but of another $name, lie on a second one',
  async ({ record, pieces }) => {
    const { shop, enter } = shopWithDrills()
    const cards = shop.addGoods('卡片', record)
    const shelves = ['1', '2'].map((shelf) => line(cards, 3, 5, { side: 'in', ...pieces(cards, shelf) }))
    shop.command(enter(billTypes.receipt, 0, 'in', { lines: shelves }), audit)
    const countShelf = async (shelf: BillLine): Promise<string> => {
      const hmxCheckOrderInfoList = [{ ...shelf, unitId: '1' }]
      return (await shop.ask(`POST ${path}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList })).id
    }
    const id = await countShelf(shelves[0])
    // The first count finds 3 of the 6 pieces, and its possible questions are answered in advance.
    // The question under test belongs to the second shelf.
    for (const action of ['preAudit', 'audit']) await shop.ask(`GET ${path}/${action}`, { id, compulsory: '1' })
    vi.setSystemTime('2026-12-28T11:00')
    const { message } = await shop.send(`GET ${path}/preAudit`, { id: await countShelf(shelves[1]) })
    // The message names the earlier count by its number, which begins with PDD.
    expect(message).toMatch(/卡片在PDD\d+中也盘点过/)
  },
)

// The quantity found is compared with what the first count left out. 48 are just the new drills,
// 43 are these less 5 sold ones, and 88 are the 40 that were missed and the 48 new ones. 147 is
// one less than 100 + 48, so everything was counted. After 110 were sold, 38 should be left, and
// 36 are close to that.
test.each([
  { name: 'the new ones on another shelf', first: 100, sold: 0, number: 48, isAsked: true },
  { name: 'them, after a surplus one', first: 101, sold: 0, number: 48, isAsked: true },
  { name: 'what is left of them', first: 100, sold: 5, number: 43, isAsked: true },
  { name: 'them beside those that the first count has missed', first: 60, sold: 0, number: 88, isAsked: true },
  { name: 'them on the same shelf, of which one is missing', first: 100, sold: 0, number: 147, isAsked: false },
  { name: 'all but one on both shelves', first: 10, sold: 0, number: 147, isAsked: false },
  { name: 'the rest of them, after the old ones were sold', first: 100, sold: 110, number: 36, isAsked: false },
])('the day after a stock count, 48 drills come in, and the next count finds $name', async (found) => {
  const { shop, drills, enter } = shopWithDrills()
  await confirmCount(shop, [drills], found.first)
  vi.setSystemTime('2026-12-29T12:00')
  // Consent is given here because this bill and the sale may raise questions of their own, while
  // the test is about the question of the next count.
  shop.command(enter(receipt, 48, 'in'), audit, { compulsory: true })
  if (found.sold) shop.command(enter(delivery, found.sold, 'out'), audit, { compulsory: true })
  vi.setSystemTime('2026-12-29T18:00')
  const hmxCheckOrderInfoList = [{ goodsId: drills, number: found.number, unitId: '1' }]
  const { id } = await shop.ask(`POST ${path}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList })
  const { message } = await shop.send(`GET ${path}/preAudit`, { id })
  expect(message.includes('数量不会相加')).toBe(found.isAsked)
})

// Once the loss of 40 is gone, the books say 100 again. The server must still remember that 60
// were counted on one shelf, or finding 40 would silently become a loss of 60.
test.each([
  ['un-audited', [unaudit]],
  ['voided', [unaudit, cancel]],
  ['red-reversed', [reverse]],
])('a stock count of the other shelf also asks if the loss of the first one was %s', async (_, commands) => {
  // Builds a new shop for each number, so that one count cannot influence the next answer.
  async function isAsked(number: number) {
    const { shop, drills } = shopWithDrills()
    await confirmCount(shop, [drills], 60)
    const [{ id: lossId }] = bills.find({ kinds: [loss] })
    for (const code of commands) shop.command(lossId, code, { compulsory: true })
    const hmxCheckOrderInfoList = [{ goodsId: drills, number, unitId: '1' }]
    const { id } = await shop.ask(`POST ${path}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList })
    const { message } = await shop.send(`GET ${path}/preAudit`, { id })
    return message.includes('数量不会相加')
  }
  // On the other shelf, on the same one again, and on both.
  expect([await isAsked(40), await isAsked(60), await isAsked(100)]).toEqual([true, false, false])
})

const boughtWrong = { kind: billTypes.receipt, side: 'in', number: 10 } as const
const soldWrong = { kind: billTypes.delivery, side: 'out', number: 10 } as const

// In the rows with a correction, the count has already made good the slip. A receipt of 10 instead
// of 100 gives 110 in the books, and 190 on the shelf lead to an overflow of 80. Raising the
// receipt by 90 would then add most of it again. Nothing is asked if the bill is audited
// unchanged, if the count found no difference, or if the receipt shrinks although more was found.
test.each([
  ['a receipt that gets its right quantity', boughtWrong, 190, [unaudit, { number: 100 }, audit], 'BYD'],
  ['a sale that was entered twice, and is reversed', soldWrong, 100, [reverse], 'BYD'],
  ['a sale that was entered twice, and is voided', soldWrong, 100, [unaudit, cancel], 'BYD'],
  ['a sale of too few pieces, which is reversed', soldWrong, 85, [reverse], 'BSD'],
  ['a sale of too few pieces, which is voided', soldWrong, 85, [unaudit, cancel], 'BSD'],
  ['a forgotten sale that is entered with its own day', undefined, 97, [], 'BSD'],
  ['a receipt that is un-audited and audited again', boughtWrong, 190, [unaudit, audit]],
  ['a receipt whose goods were counted as the books say', boughtWrong, 110, [unaudit, { number: 100 }, audit]],
  ['a receipt that loses goods, of which more were found', boughtWrong, 190, [unaudit, { number: 4 }, audit]],
] as [string, typeof boughtWrong | typeof soldWrong | undefined, number, (number | { number: number })[], string?][])(
  'the stock that a count has corrected is not corrected once more without a question: %s',
  async (_name, wrong, shelf, steps, correction) => {
    const { shop, drills, enter } = shopWithDrills()
    const id = wrong && enter(wrong.kind, wrong.number, wrong.side)
    if (id) shop.command(id, audit)

    vi.setSystemTime('2026-12-31T18:00')
    await confirmCount(shop, [drills], shelf)

    vi.setSystemTime('2027-01-04T09:00')
    // An ordinary sale of 3 pieces some days after the count has to pass without a question. In
    // the row with the forgotten sale, 3 pieces are missing too, but there the own earlier day of
    // the bill leads to the question.
    shop.command(enter(billTypes.delivery, 3, 'out'), audit)
    // Without a wrong bill, the slip is a sale that was forgotten, and it is entered now with a
    // day before the count.
    function correct() {
      if (!id)
        return shop.command(enter(billTypes.delivery, 3, 'out', { isSupplement: true, date: '2026-12-30' }), audit)
      // A number is a command, an object holds the fields to change in the first line. The bill is
      // read again at each step, so that it is saved with its current head.
      for (const step of steps) {
        const { kind, lines, ...head } = bills.get<TradeBill>(id)!
        if (typeof step === 'number') shop.command(id, step)
        else shop.save(kind, { ...head, lines: [{ ...lines[0], ...step }] })
      }
    }
    // Numbers of losses begin with BSD and those of overflows with BYD. The pattern thereby also
    // checks that the right correction is named.
    if (correction) expect(correct).toThrow(new RegExp(`^钻头盘点后已由${correction}\\d+调整`))
    else correct()
  },
)

// Time, kind and quantity decide together. A sale of 3 asks on the day of the count but not on the
// next, as new sales are normal then. A breakage or a receipt still asks the day after. A receipt
// of 3 asks about an overflow of 2, since one piece may have been sold, but a sale of 3 does not
// ask about a loss of 2.
test.each([
  { name: 'a sale of the same day', shelf: 97, kind: delivery, entered: '2026-12-30T12:00', asked: 'BSD' },
  { name: 'a sale of the next day', shelf: 97, kind: delivery, entered: '2026-12-31T10:00' },
  { name: 'a breakage of the next day', shelf: 97, kind: loss, entered: '2026-12-31T10:00', sold: 3, asked: 'BSD' },
  { name: 'a receipt without its own day', shelf: 105, kind: receipt, entered: '2026-12-31T09:00', asked: 'BYD' },
  { name: 'a receipt of which a piece was sold', shelf: 102, kind: receipt, entered: '2026-12-30T12:00', asked: 'BYD' },
  { name: 'a sale of more than was missing', shelf: 98, kind: delivery, entered: '2026-12-30T12:00' },
  { name: 'a receipt of the next week', shelf: 105, kind: receipt, entered: '2027-01-06T10:00' },
])(
  'a bill that is entered after a count asks if its goods may have moved before: $name',
  async ({ shelf, kind, entered, sold, asked }) => {
    const { shop, drills, enter } = shopWithDrills()
    vi.setSystemTime('2026-12-30T10:00')
    await confirmCount(shop, [drills], shelf)
    vi.setSystemTime(entered)
    if (sold) shop.command(enter(delivery, sold, 'out'), audit)
    const late = enter(kind, 3, kind === receipt ? 'in' : 'out')
    if (asked) expect(() => shop.command(late, audit)).toThrow(new RegExp(`^钻头盘点后已由${asked}\\d+调整`))
    else shop.command(late, audit)
  },
)

// The bill was saved an hour before the count, the line with the drills was added after it. The
// age of the bill must not hide this, nor may the line count as ordinary new trade: the sale
// completed days later asks, while a new sale asks no more on the next day.
test.each([
  { name: 'a sale that is completed on the same day', shelf: 97, kind: delivery, completed: '2026-12-30T12:00' },
  { name: 'a sale that is completed days later', shelf: 97, kind: delivery, completed: '2027-01-02T10:00' },
  {
    name: 'a receipt whose first goods were unpacked before',
    shelf: 103,
    kind: receipt,
    completed: '2026-12-31T09:00',
  },
  {
    name: 'goods that came in for another warehouse',
    shelf: 103,
    kind: receipt,
    completed: '2026-12-31T09:00',
    from: '2',
  },
])(
  'goods that are added to a waiting bill after a count ask as those of a new bill do: $name',
  async ({ shelf, kind, completed, from }) => {
    const { shop, drills, enter } = shopWithDrills()
    const side = kind === receipt ? 'in' : 'out'
    const hammers = shop.addGoods('锤子')
    shop.command(enter(receipt, 100, 'in', { lines: [line(hammers, 100, 5, { side: 'in' })] }), audit)
    const added = line(drills, 3, 5, { side })
    vi.setSystemTime('2026-12-30T09:00')
    // In the last case the drills are on the bill from the start, but for warehouse 2. For the
    // counted warehouse 1 they are as new as an added line.
    const lines = [line(hammers, 1, 5, { side }), ...(from ? [{ ...added, hmxStorehouseId: from }] : [])]
    const id = enter(kind, 0, side, { lines })
    vi.setSystemTime('2026-12-30T10:00')
    await confirmCount(shop, [drills], shelf)

    vi.setSystemTime(completed)
    const { lines: stored, ...head } = bills.get<TradeBill>(id)!
    // The stored line of hammers is kept, so that the drills are the one thing that changes.
    shop.save(kind, { ...head, lines: [stored[0], from ? { ...stored[1], hmxStorehouseId: '1' } : added] })
    expect(() => shop.command(id, audit)).toThrow(/^钻头盘点后已由B[SY]D\d+调整/)
  },
)

// The correction adds what the count has missed: 3 drills in place of 3 hammers, or 2 more drills
// on a sale of 1, where 98 were left and the loss was 2.
test.each([
  { name: 'the wrong goods', isWrongGoods: true, first: 3, left: 97 },
  { name: 'too few pieces', isWrongGoods: false, first: 1, left: 98 },
])('a forgotten sale that is entered after a count with $name asks when it is corrected', async (slip) => {
  const { shop, drills, enter } = shopWithDrills()
  const hammers = shop.addGoods('锤子')
  shop.command(enter(receipt, 100, 'in', { lines: [line(hammers, 100, 5, { side: 'in' })] }), audit)
  vi.setSystemTime('2026-12-30T10:00')
  await confirmCount(shop, [drills], slip.left)

  vi.setSystemTime('2026-12-31T09:00')
  const sold = line(slip.isWrongGoods ? hammers : drills, slip.first, 5)
  const sale = enter(delivery, 0, 'out', { isSupplement: true, date: '2026-12-29', lines: [sold] })
  // Agrees to what the first entry may ask. The question under test must come again after the
  // correction.
  shop.command(sale, audit, { compulsory: true })
  vi.setSystemTime('2026-12-31T09:30')
  shop.command(sale, unaudit)
  const { kind, lines, ...head } = bills.get<TradeBill>(sale)!
  shop.save(kind, { ...head, lines: [{ ...lines[0], goodsId: drills, number: 3 }] })
  expect(() => shop.command(sale, audit)).toThrow(/^钻头盘点后已由BSD\d+调整/)
})

// A sale of 30 does not resemble a loss of 3, so it passes at first. Corrected to 2 it does, and
// must ask then. If 3 were entered and consented to, the question was answered already.
test.each([
  { name: 'a forgotten one with too many pieces', entered: '2026-12-30T12:00', first: 30, isAsked: true },
  { name: 'a forgotten one that was asked about at once', entered: '2026-12-30T12:00', first: 3, isAsked: false },
  { name: 'one of the next day', entered: '2026-12-31T03:00', first: 30, isAsked: false },
])('after a stock count has missed 3 drills, a sale is corrected to 2: $name', async ({ entered, first, isAsked }) => {
  const { shop, drills, enter } = shopWithDrills()
  vi.setSystemTime('2026-12-30T10:00')
  await confirmCount(shop, [drills], 97)
  vi.setSystemTime(entered)
  const sale = enter(delivery, first, 'out')
  // Consent is given in the row with 3 pieces alone. In the others the audit must succeed without
  // it, which proves that 30 pieces raise no question.
  shop.command(sale, audit, { compulsory: first === 3 })
  shop.command(sale, unaudit)
  const { kind, lines, ...head } = bills.get<TradeBill>(sale)!
  shop.save(kind, { ...head, lines: [{ ...lines[0], number: 2 }] })
  const correct = () => shop.command(sale, audit)
  if (isAsked) expect(correct).toThrow(/^钻头盘点后已由BSD\d+调整/)
  else correct()
})

// Here the bill comes between the pre-audit and the audit of the count, so the question is raised
// by the count and not by the bill. Days later, 4 sold pieces are normal trade, whereas a loss,
// another outgoing bill or a purchase return may explain 4 of the 6 missing drills.
test.each([
  { kind: loss, asks: true },
  { kind: billTypes.otherOut, asks: true },
  { kind: billTypes.purchaseReturn, asks: true },
  { kind: delivery, asks: false },
])(
  'before 6 missing drills are booked, a bill of 4 that was entered days after the count is asked about: %o',
  async ({ kind, asks }) => {
    const { shop, drills, enter } = shopWithDrills()
    const hmxCheckOrderInfoList = [{ goodsId: drills, number: 94, unitId: '1' }]
    const { id } = await shop.ask(`POST ${path}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList })
    // Generates the loss of 6 but leaves it saved, so that it can still be changed without
    // un-auditing it.
    for (const action of ['preAudit', 'buildPlusOrMinus']) await shop.ask(`GET ${path}/${action}`, { id })
    vi.setSystemTime('2027-01-02T10:00')
    shop.command(enter(kind, 4, 'out'), audit)
    const { success, message } = await shop.send(`GET ${path}/audit`, { id })
    expect(success).toBe(!asks)
    if (!asks) return

    // Who takes them off the loss, as the question says, has what lies on the shelf.
    expect(message).toMatch(/^钻头在预审核后录入.*请先修改报损单/)
    const missing = bills.find<Difference>({ kinds: [loss], status: [saved] })[0]
    // 100 drills less the 4 of the late bill and the remaining 2 of the loss are the 94 counted.
    // With the full loss of 6 there would be 90.
    shop.save<Difference>(loss, { ...missing, lines: [{ ...missing.lines[0], number: 2 }] })
    await shop.ask(`GET ${path}/audit`, { id, compulsory: '1' })
    expect(stockOf(drills, '1').number).toBe(94)
  },
)

// Both lines take more than the 2 missing pieces, 5 and 3, and are asked about nevertheless, as a
// bill of a whole day may contain the missed ones. One question names both goods.
test('one bill with all sales of the day asks about each goods that a count has missed before', async () => {
  const { shop, drills, enter } = shopWithDrills()
  const hammers = shop.addGoods('锤子')
  shop.command(enter(billTypes.receipt, 100, 'in', { lines: [line(hammers, 100, 5, { side: 'in' })] }), audit)
  vi.setSystemTime('2026-12-30T10:00')
  await confirmCount(shop, [drills, hammers], 98)
  const sell = (time: string) => {
    vi.setSystemTime(time)
    return enter(delivery, 0, 'out', { lines: [line(drills, 5, 5), line(hammers, 3, 5)] })
  }
  // Both bills are saved before either is audited, so the clock already shows the next day at the
  // first audit. The question thus depends on when a bill was entered, not on when it is audited.
  const [sameDay, nextDay] = [sell('2026-12-30T12:00'), sell('2026-12-31T12:00')]
  expect(() => shop.command(sameDay, audit)).toThrow(/^钻头、锤子盘点后已由BSD\d+调整/)
  shop.command(nextDay, audit)
})

// A transfer touches two warehouses, and here both were counted: 3 drills are missing in the
// first, and 3 too many are in the second beside the one that was moved properly. The late
// transfer of 3 explains both, so the message has two lines.
test('a transfer that was forgotten until the next day asks about the loss and the overflow of the counts', async () => {
  const { shop, drills, enter } = shopWithDrills()
  vi.setSystemTime('2026-12-30T10:00')
  await confirmCount(shop, [drills], 97)
  const toSecond = { hmxOutStorehouseId: '1', hmxStorehouseId: '2', commitType: '1' }
  vi.setSystemTime('2026-12-31T09:00')
  // Goods that are moved every day don't ask about each loss.
  shop.command(enter(transfer, 1, 'out', toSecond), audit)

  await confirmCount(shop, [drills], 4, '2')
  vi.setSystemTime('2027-01-01T09:00')
  const late = enter(transfer, 3, 'out', toSecond)
  expect(() => shop.command(late, audit)).toThrow(/^钻头盘点后已由BSD\d+调整.*\n钻头盘点后已由BYD\d+调整/)
})

// On the next day a transfer asks because its 12 pieces are exactly the loss, unlike the single
// piece in the test above.
test.for([
  ['transfer', 12],
  ['picking', 0],
] as const)('a %s of just the missing pieces asks about the loss of a count on the next day', async ([name, there]) => {
  const { shop, drills, enter } = shopWithDrills()
  vi.setSystemTime('2026-12-30T10:00')
  await confirmCount(shop, [drills], 88)
  vi.setSystemTime('2026-12-31T09:00')
  const moved = enter(billTypes[name], 12, 'out', { hmxOutStorehouseId: '1', hmxStorehouseId: '2', commitType: '1' })
  expect(() => shop.command(moved, audit)).toThrow(/^钻头盘点后已由BSD\d+调整/)

  const [missing] = bills.find<Difference>({ kinds: [loss] })
  // With the loss voided, the bill itself takes the 12 pieces out, and the first warehouse has the
  // counted 88 again. A transfer brings them to the second one, a picking does not.
  for (const code of [unaudit, cancel]) shop.command(missing.id, code)
  shop.command(moved, audit)
  expect(['1', '2'].map((storehouse) => stockOf(drills, storehouse).number)).toEqual([88, there])
})

// The count finds one drill too few: 3 were sold and 2 fetched from the store room. Neither bill
// alone matches this loss, but 3 − 2 = 1 does. So the first bill passes, and the second asks for
// both, whichever comes first.
test.each([
  { name: 'the transfer on the next day', order: [delivery, transfer], entered: '2026-12-31T01:00' },
  { name: 'the transfer first', order: [transfer, delivery], entered: '2026-12-30T12:00' },
])(
  'a sale and the pieces that have replaced it ask together about what a count has missed: $name',
  async ({ order, entered }) => {
    const { shop, drills, enter } = shopWithDrills()
    shop.command(
      enter(receipt, 50, 'in', { lines: [line(drills, 50, 5, { side: 'in', hmxStorehouseId: '2' })] }),
      audit,
    )
    vi.setSystemTime('2026-12-30T10:00')
    // 3 of 100 were sold, and 2 were fetched from the store room.
    await confirmCount(shop, [drills], 99)
    const enterNext = (kind: number) => {
      if (kind === delivery) return enter(kind, 3, 'out')
      const lines = [line(drills, 2, 5, { hmxStorehouseId: '2' })]
      return enter(kind, 2, 'out', { lines, hmxOutStorehouseId: '2', hmxStorehouseId: '1', commitType: '1' })
    }
    vi.setSystemTime('2026-12-30T11:00')
    shop.command(enterNext(order[0]), audit)
    vi.setSystemTime(entered)
    const last = enterNext(order[1])
    expect(() => shop.command(last, audit)).toThrow(/^钻头盘点后已由BSD\d+调整.*本单和盘点后录入的其他单据/)

    const [missing] = bills.find<Difference>({ kinds: [loss] })
    for (const code of [unaudit, cancel]) shop.command(missing.id, code)
    shop.command(last, audit)
    // 100 − 3 + 2 = 99, what was counted, now without the loss.
    expect(stockOf(drills, '1').number).toBe(99)
  },
)

// 2 alone differs from the 5 missing pieces, so the first transfer is audited without a question.
// The second brings the sum to 5.
test('two transfers of the next day ask about a loss if they are together just what the store room has missed', async () => {
  const { shop, drills, enter } = shopWithDrills()
  vi.setSystemTime('2026-12-30T10:00')
  await confirmCount(shop, [drills], 95)
  vi.setSystemTime('2026-12-31T00:30')
  const [first, second] = [2, 3].map((number) =>
    enter(transfer, number, 'out', { hmxOutStorehouseId: '1', hmxStorehouseId: '2', commitType: '1' }),
  )
  shop.command(first, audit)
  expect(() => shop.command(second, audit)).toThrow(/^钻头盘点后已由BSD\d+调整/)
})

// The loss is 5. After it is lowered by 1, that piece stands for the first sale, which passes. The
// loss of 4 that is left still raises the question for the sale of 2.
test('goods that a count has missed ask at their next sale, and at others only if the loss is corrected', async () => {
  const { shop, drills, enter } = shopWithDrills()
  vi.setSystemTime('2026-12-30T10:00')
  await confirmCount(shop, [drills], 95)
  // The minute goes into the time as it is and so needs two digits.
  const sell = (minute: number, number: number) => {
    vi.setSystemTime(`2026-12-30T11:${minute}`)
    return enter(delivery, number, 'out')
  }
  const [first, second] = [sell(10, 1), sell(11, 2)]
  for (const id of [first, second]) expect(() => shop.command(id, audit)).toThrow('调整')
  vi.setSystemTime('2026-12-30T11:12')
  const { id, kind, lines, ...head } = bills.find<Difference>({ kinds: [billTypes.loss] })[0]
  // The loss is un-audited before it is saved with 4 pieces and audited again. The clock was moved
  // on first, so this change is later than both sales.
  shop.command(id, unaudit)
  shop.save<Difference>(kind, { ...head, id, lines: [{ ...lines[0], number: 4 }] })
  shop.command(id, audit)
  shop.command(first, audit)
  expect(() => shop.command(second, audit)).toThrow('调整')

  // The other pieces are really missing.
  const today = sell(20, 2)
  expect(() => shop.command(today, audit)).toThrow('调整')
  // With this consent the user says that the sale does not explain the loss. A following sale of 1
  // therefore passes, but one of 4, the entire loss, is asked about again.
  shop.command(today, audit, { compulsory: true })
  shop.command(sell(30, 1), audit)
  // All of them may have been sold at once.
  expect(() => shop.command(sell(40, 4), audit)).toThrow('调整')
})

// The loss of 2 was asked about once and the sale was not its reason, so the true reason is still
// open. A purchase return or another outgoing bill of 2 may be it. A second sale is not asked
// about, or the shop would be stopped at each sale of the evening.
test.each([
  { kind: billTypes.purchaseReturn, asks: true },
  { kind: billTypes.otherOut, asks: true },
  { kind: delivery, asks: false },
])(
  'after a sale that was not the reason of a loss, the next bill of as many pieces is asked about: %o',
  async (step) => {
    const { shop, drills, enter } = shopWithDrills()
    vi.setSystemTime('2026-12-30T18:00')
    await confirmCount(shop, [drills], 98)
    vi.setSystemTime('2026-12-30T19:00')
    const sale = enter(delivery, 2, 'out')
    expect(() => shop.command(sale, audit)).toThrow('调整')
    shop.command(sale, audit, { compulsory: true })
    vi.setSystemTime('2026-12-30T20:00')
    const late = enter(step.kind, 2, 'out')
    const enterIt = () => shop.command(late, audit)
    if (step.asks) expect(enterIt).toThrow('调整')
    else expect(enterIt).not.toThrow()
  },
)

// The same rule for goods that are too many: 112 instead of 100 gives an overflow of 12. After the
// first carton was consented to, a further receipt or other incoming bill of 12 asks again, a
// return from a customer does not.
test.each([
  { kind: receipt, asks: true },
  { kind: billTypes.otherIn, asks: true },
  { kind: billTypes.salesReturn, asks: false },
])('after a carton that a count has not found, the next bill with as many pieces is asked about: %o', async (step) => {
  const { shop, drills, enter } = shopWithDrills()
  vi.setSystemTime('2026-12-30T10:00')
  await confirmCount(shop, [drills], 112)
  vi.setSystemTime('2026-12-30T12:00')
  const next = enter(receipt, 12, 'in')
  expect(() => shop.command(next, audit)).toThrow('调整')
  shop.command(next, audit, { compulsory: true })
  vi.setSystemTime('2026-12-30T13:00')
  const late = enter(step.kind, 12, 'in')
  const enterIt = () => shop.command(late, audit)
  if (step.asks) expect(enterIt).toThrow('调整')
  else expect(enterIt).not.toThrow()
})

// The receipt raises two doubts at once. Its purchase order has changed since it was called, and
// its 90 additional drills were already booked as overflow, since the count found 100 where 10
// were received. Both must arrive in one message, or a single consent would cover a question that
// nobody has seen.
test('an audit asks about all that is doubtful in one question', async () => {
  const shop = createBusiness()
  const [partner, drills] = [shop.addPartner('甲'), shop.addGoods('钻头')]
  const { purchaseOrder } = billTypes
  const order = shop.save(purchaseOrder, bill(partner, [line(drills, 100, 5, { side: 'none' })]))
  shop.command(order.id, audit)
  // Links the line of the receipt to that of the order, without which a change of the order would
  // not concern the receipt.
  const source = { callDocumentId: order.lines[0].id, callDocumentType: String(purchaseOrder) }
  const wrong = bill(partner, [line(drills, 10, 5, { side: 'in', ...source })], { isSupplement: false })
  const { id } = shop.save(receipt, wrong)
  shop.command(id, audit)
  await confirmCount(shop, [drills], 100)

  // Leaves the bill un-audited. The order is audited again below, while the audit of the receipt
  // is the step under test.
  function correct(billId: string, changes: object) {
    shop.command(billId, unaudit)
    const { kind, lines, ...head } = bills.get<TradeBill>(billId)!
    shop.save(kind, { ...head, lines: [{ ...lines[0], ...changes }] })
  }
  correct(id, { number: 100 })
  correct(order.id, { salePrice: 6, allPrice: 600 })
  shop.command(order.id, audit)
  expect(() => shop.command(id, audit)).toThrow(/在调用后有修改.*\n钻头盘点后已由BYD\d+调整/)
})

// Lowering the loss from 5 to 2 makes room for exactly the 3 pieces of the forgotten sale: 100 − 2
// − 3 = 95. What was taken off may not be used twice, and it holds for drills alone.
test('who lowers the loss of a count, as the question says, can enter the forgotten sale without another one', async () => {
  const { shop, drills, enter } = shopWithDrills()
  const screws = shop.addGoods('螺丝')
  shop.command(enter(billTypes.receipt, 100, 'in', { lines: [line(screws, 100, 5, { side: 'in' })] }), audit)

  vi.setSystemTime('2026-12-30T10:00')
  await confirmCount(shop, [drills, screws], 95)

  vi.setSystemTime('2026-12-31T09:00')
  const forgotten = { isSupplement: true, date: '2026-12-29' }
  const [sale, nextSale] = [3, 2].map((number) => enter(billTypes.delivery, number, 'out', forgotten))
  const saleOfScrews = enter(billTypes.delivery, 1, 'out', { ...forgotten, lines: [line(screws, 1, 5)] })
  expect(() => shop.command(sale, audit)).toThrow('调整')
  vi.setSystemTime('2026-12-31T09:01')
  const { id, kind, lines, ...head } = bills.find<Difference>({ kinds: [billTypes.loss] })[0]
  shop.command(id, unaudit)
  // The line of the screws stays as it was, so their loss of 5 is uncorrected although the bill
  // was saved again.
  shop.save<Difference>(kind, { ...head, id, lines: [{ ...lines[0], number: 2 }, lines[1]] })
  shop.command(id, audit)
  shop.command(sale, audit)
  expect(stockOf(drills, '1').number).toBe(95)
  // The sale of 3 has used up what was taken off the loss, so the next 2 drills ask. The screw
  // asks because its line was not lowered.
  for (const id of [nextSale, saleOfScrews]) expect(() => shop.command(id, audit)).toThrow('调整')

  vi.setSystemTime('2026-12-31T09:02')
  // Entered after the loss was corrected, so the correction cannot have been meant for this sale.
  const another = enter(billTypes.delivery, 1, 'out', forgotten)
  expect(() => shop.command(another, audit)).toThrow('调整')
})

// The forgotten sale of 2 belongs to the first loss, and the second count merely misses one more
// piece. With 97 counted, the first loss goes from 3 to 1. With 98 it was 2 and is voided. In both
// cases the sale must then pass without pointing to the second loss.
test.each([
  ['lowered', 97],
  ['voided', 98],
])('who has %s the loss of the count that missed a sale is not asked about a later count', async (_name, shelf) => {
  const { shop, drills, enter } = shopWithDrills()
  vi.setSystemTime('2026-12-30T10:00')
  await confirmCount(shop, [drills], shelf)
  vi.setSystemTime('2026-12-31T10:00')
  await confirmCount(shop, [drills], shelf - 1)

  vi.setSystemTime('2027-01-02T09:00')
  const sale = enter(billTypes.delivery, 2, 'out', { isSupplement: true, date: '2026-12-29' })
  expect(() => shop.command(sale, audit)).toThrow('调整')
  vi.setSystemTime('2027-01-02T09:01')
  // Both counts have made a loss, and the day tells them apart whatever order the store returns.
  const { id, kind, lines, ...head } = bills
    .find<Difference>({ kinds: [billTypes.loss] })
    .find(({ date }) => date === '2026-12-30')!
  shop.command(id, unaudit)
  if (lines[0].number === 2) shop.command(id, cancel)
  else {
    shop.save<Difference>(kind, { ...head, id, lines: [{ ...lines[0], number: 1 }] })
    shop.command(id, audit)
  }
  shop.command(sale, audit)
  // The stock ends at what the later count has found.
  expect(stockOf(drills, '1').number).toBe(shelf - 1)
})

/** Brings in five pairs of boots of each size. `pieces` returns a line with pairs of size 38 and 39. */
function shopWithBoots() {
  const { shop, enter } = shopWithDrills()
  const boots = shop.addGoods('雨靴', {
    specialFunctionType: '1',
    specialFunctionColorId: '1',
    specialFunctionSizeId: '38,39',
  })
  // The quantity of the line is the sum of both sizes, and the sizes are listed separately. Both
  // have to agree, as the stock is kept in total and by size.
  const pieces = (small: number, large: number, more = {}) => ({
    ...line(boots, small + large, 5, more),
    attributeOrderInfoRequest: Object.entries({ 38: small, 39: large }).map(([sizeId, number]) => ({
      goodsId: boots,
      colorId: '1',
      sizeId,
      number,
    })),
  })
  shop.command(enter(billTypes.receipt, 0, 'in', { lines: [pieces(5, 5, { side: 'in' })] }), audit)
  // The number passed to `enter` has no effect here, because `lines` replaces the line it would
  // build.
  const sell = (small: number, large: number, more = {}) =>
    enter(billTypes.delivery, 0, 'out', { lines: [pieces(small, large)], ...more })
  return { shop, boots, pieces, enter, sell }
}

// The sale was booked as size 39, but a pair of 38 had left. The count finds 4 and 5 where the
// books say 5 and 4, which gives a loss and an overflow of one pair. Correcting the size would
// repeat both, although the total of the sale does not change.
test('a sale whose size is corrected after a count is asked about until the loss and the overflow are corrected', async () => {
  const { shop, boots, pieces, sell } = shopWithBoots()
  const sale = sell(0, 1)
  shop.command(sale, audit)

  vi.setSystemTime('2026-12-30T10:00')
  // A pair of size 38 had been sold.
  const counted = { ...pieces(4, 5), unitId: '1' }
  const { id } = await shop.ask(`POST ${path}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList: [counted] })
  for (const action of ['preAudit', 'audit']) await shop.ask(`GET ${path}/${action}`, { id })
  const inStock = () => stockedCells(boots, '1').map(({ number }) => fromUnits(number))
  expect(inStock()).toEqual([4, 5])

  vi.setSystemTime('2026-12-30T18:00')
  shop.command(sale, unaudit)
  // Audited again without a change, the sale moves what it moved before the count, so there is no
  // question.
  shop.command(sale, audit)
  shop.command(sale, unaudit)
  const { kind, lines, ...head } = bills.get<TradeBill>(sale)!
  // `pieces` builds a new line, so the stored id is put back last. The line remains the same one,
  // with another size.
  shop.save(kind, { ...head, lines: [{ ...lines[0], ...pieces(1, 0), id: lines[0].id }] })
  expect(() => shop.command(sale, audit)).toThrow(/^雨靴盘点后已由BSD\d+调整.*\n雨靴盘点后已由BYD\d+调整/)
  vi.setSystemTime('2026-12-30T18:01')
  // With both corrections voided, the corrected sale alone explains the count: 5 − 1 pairs of 38,
  // and 5 of 39.
  for (const type of [billTypes.loss, billTypes.overflow]) {
    const [correction] = bills.find({ kinds: [type] })
    shop.command(correction.id, unaudit)
    shop.command(correction.id, cancel)
  }
  shop.command(sale, audit)
  expect(inStock()).toEqual([4, 5])
})

// The sale was booked in warehouse 1. If its 3 pieces are just what warehouse 2 lacks, they
// probably left from there, and whoever reverses the sale is about to enter it again. Two missing
// pieces do not match and raise no question.
test.each([3, 2])(
  'a reversed sale asks about the loss of another warehouse, if it left that one: %i missing',
  async (missing) => {
    const { shop, drills, enter } = shopWithDrills()
    const inSecond = { hmxStorehouseId: '2', lines: [line(drills, 20, 5, { side: 'in', hmxStorehouseId: '2' })] }
    shop.command(enter(receipt, 0, 'in', inSecond), audit)
    const sale = enter(delivery, 3, 'out')
    shop.command(sale, audit)
    vi.setSystemTime('2026-12-30T10:00')
    await confirmCount(shop, [drills], 20 - missing, '2')

    vi.setSystemTime('2026-12-31T09:00')
    const takeBack = () => shop.command(sale, reverse)
    if (missing === 3) expect(takeBack).toThrow(/^钻头盘点后已由BSD\d+调整/)
    else takeBack()
  },
)

// A new sale on the day after a count is normally not asked about. Here a sale of 3 screws is
// reversed and one of 3 drills follows, and for the same customer this looks like the correction
// of an old slip. For another customer it is ordinary trade.
test.each([
  { partner: 'the same', asks: true },
  { partner: 'another', asks: false },
])(
  'a sale that was entered for $partner customer instead of one of wrong goods asks about the loss: $asks',
  async (one) => {
    const { shop, drills, enter } = shopWithDrills()
    const screws = shop.addGoods('螺丝')
    const sell = (goods: string, hmxCompanyId: string) =>
      enter(delivery, 3, 'out', { hmxCompanyId, lines: [line(goods, 3, 5)] })
    const [customer, other] = [shop.addPartner('木工'), shop.addPartner('瓦工')]
    shop.command(enter(receipt, 0, 'in', { lines: [line(screws, 50, 5, { side: 'in' })] }), audit)
    const wrong = sell(screws, customer)
    shop.command(wrong, audit)
    vi.setSystemTime('2026-12-30T10:00')
    await confirmCount(shop, [drills], 97)

    vi.setSystemTime('2026-12-31T09:00')
    shop.command(wrong, reverse)
    const right = sell(drills, one.asks ? customer : other)
    const book = () => shop.command(right, audit)
    if (one.asks) expect(book).toThrow(/^钻头盘点后已由BSD\d+调整/)
    else book()
  },
)

// The customer gave back size 38 and took 39, so the count finds 6 and 4 instead of 5 and 5. The
// exchange does not change the total, hence the comparison has to be made by size.
test('an exchange of sizes that was forgotten until the next day asks about both of them', async () => {
  const { shop, boots, pieces, enter } = shopWithBoots()
  vi.setSystemTime('2026-12-30T10:00')
  const counted = { ...pieces(6, 4), unitId: '1' }
  const { id } = await shop.ask(`POST ${path}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList: [counted] })
  for (const action of ['preAudit', 'audit']) await shop.ask(`GET ${path}/${action}`, { id })

  vi.setSystemTime('2026-12-31T09:00')
  const lines = [pieces(1, 0, { side: 'in' }), pieces(0, 1)]
  const late = enter(billTypes.salesExchange, 0, 'out', { hmxOutStorehouseId: '1', lines })
  expect(() => shop.command(late, audit)).toThrow(/^雨靴盘点后已由BSD\d+调整.*\n雨靴盘点后已由BYD\d+调整/)
  // One pair too many and one too few cancel out in the total, and the refused exchange has moved
  // nothing.
  expect(stockOf(boots, '1').number).toBe(10)
})

// The size that sells must be the size that is missing. The same pair of questions is tried twice:
// for a sale between pre-audit and audit of the count, and for one that is entered the next
// morning with the day of the count.
test.each([
  { size: 38, small: 1, large: 0, asks: false },
  { size: 39, small: 0, large: 1, asks: true },
])(
  'if a count misses a pair of size 39, sales of size $size are asked about: $asks',
  async ({ small, large, asks }) => {
    const { shop, pieces, sell } = shopWithBoots()
    vi.setSystemTime('2026-12-30T10:00')
    const counted = { ...pieces(5, 4), unitId: '1' }
    const { id } = await shop.ask(`POST ${path}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList: [counted] })
    await shop.ask(`GET ${path}/preAudit`, { id })

    vi.setSystemTime('2026-12-30T11:00')
    shop.command(sell(small, large), audit)
    // If nothing is asked, this call has already confirmed the count. Otherwise it is repeated
    // with consent, so that the loss is booked in both cases before the late sale.
    const { success } = await shop.send(`GET ${path}/audit`, { id })
    expect(success).toBe(!asks)
    if (asks) await shop.ask(`GET ${path}/audit`, { id, compulsory: '1' })

    // The sales of the evening are entered the next morning.
    vi.setSystemTime('2026-12-31T08:00')
    const late = sell(small, large, { date: '2026-12-30', isSupplement: true })
    const enterLate = () => shop.command(late, audit)
    if (asks) expect(enterLate).toThrow(/^雨靴盘点后已由BSD\d+调整/)
    else enterLate()
  },
)

// The books say 110, and 95 are found, a loss of 15. Ten of them are the receipt that was entered
// twice, so the loss is lowered to 5 before the reversal: 110 − 5 − 10 = 95.
test('a receipt that was entered twice can be reversed once the loss of the count is lowered', async () => {
  const { shop, drills, enter } = shopWithDrills()
  const twice = enter(billTypes.receipt, 10, 'in')
  shop.command(twice, audit)
  vi.setSystemTime('2026-12-30T10:00')
  await confirmCount(shop, [drills], 95)

  vi.setSystemTime('2027-01-02T09:00')
  expect(() => shop.command(twice, reverse)).toThrow('调整')
  const { id, kind, lines, ...head } = bills.find<Difference>({ kinds: [billTypes.loss] })[0]
  shop.command(id, unaudit)
  shop.save<Difference>(kind, { ...head, id, lines: [{ ...lines[0], number: 5 }] })
  shop.command(id, audit)
  shop.command(twice, reverse)
  expect(stockOf(drills, '1').number).toBe(95)
})

// A count of 12 instead of 100 books a loss of 88, and the later correct count an overflow of 88.
// Taking back the loss now would leave 88 pieces too many, so the question names the later
// correction. With 210 it is the other way round. If nothing is changed, or if no later count
// exists, the difference can be corrected freely.
test.each([
  { first: 12, steps: [unaudit, 'lower', audit], asked: 'BYD' },
  { first: 12, steps: [unaudit, cancel], asked: 'BYD' },
  { first: 12, steps: [reverse], asked: 'BYD' },
  { first: 210, steps: [reverse], asked: 'BSD' },
  { first: 12, steps: [unaudit, audit] },
  { first: 12, steps: [reverse], isNewest: true },
] as { first: number; steps: (number | 'lower')[]; asked?: string; isNewest?: boolean }[])(
  'who corrects the difference of a mistyped count is asked if a later count has set the goods right: %o',
  async ({ first, steps, asked, isNewest }) => {
    const { shop, drills } = shopWithDrills()
    const differences = () => bills.find<Difference>({ kinds: [billTypes.loss, billTypes.overflow] })
    vi.setSystemTime('2026-12-30T18:00')
    await confirmCount(shop, [drills], first)
    // Read before the second count, while the store holds the one difference of the mistyped
    // count.
    const [wrong] = differences()
    vi.setSystemTime('2027-01-05T18:00')
    if (!isNewest) await confirmCount(shop, [drills], 100)

    vi.setSystemTime('2027-01-06T09:00')
    function correct() {
      // Any of the steps may raise the question, so they run together in the function that is
      // expected to throw.
      for (const step of steps) {
        const { kind, lines, ...head } = bills.get<Difference>(wrong.id)!
        if (step === 'lower') shop.save<Difference>(kind, { ...head, lines: [{ ...lines[0], number: 1 }] })
        else shop.command(wrong.id, step)
      }
    }
    if (!asked) return correct()
    expect(correct).toThrow(new RegExp(`^钻头盘点后已由${asked}\\d+调整`))
    // Of the two, the newer one corrects nothing that was counted since.
    shop.command(differences().find(({ id }) => id !== wrong.id)!.id, reverse)
  },
)

// The overflow of 50 is really the forgotten receipt. As 120 were sold since, 30 are left, from
// which 50 cannot be taken. The question therefore advises to audit the receipt first: 30 + 50 =
// 80, and voiding the overflow leads back to 30.
test('an overflow can be corrected as the question says, though its goods were sold since', async () => {
  const { shop, drills, enter } = shopWithDrills()
  vi.setSystemTime('2026-12-31T18:00')
  await confirmCount(shop, [drills], 150)
  vi.setSystemTime('2027-01-04T09:00')
  shop.command(enter(billTypes.delivery, 120, 'out'), audit)

  const forgotten = enter(billTypes.receipt, 50, 'in', { isSupplement: true, date: '2026-12-30' })
  expect(() => shop.command(forgotten, audit)).toThrow('请继续，然后反审并修改该单据')
  shop.command(forgotten, audit, { compulsory: true })
  const [{ id }] = bills.find({ kinds: [billTypes.overflow] })
  for (const code of [unaudit, cancel]) shop.command(id, code)
  expect(stockOf(drills, '1').number).toBe(30)
})

// The forgotten bill moves 24 pieces. Against an overflow of 21 or a loss of 21, it leaves 3 that
// the count does not explain, so the shelf should be looked at. If the difference is 24 or 27,
// taking the bill off it explains everything, and the message ends without the hint.
test.each([
  { counted: 121, kind: billTypes.receipt, side: 'in', hidden: true },
  { counted: 124, kind: billTypes.receipt, side: 'in', hidden: false },
  { counted: 79, kind: billTypes.purchaseReturn, side: 'out', hidden: true },
  { counted: 73, kind: billTypes.purchaseReturn, side: 'out', hidden: false },
] as const)(
  'who takes a difference off a count is told to look at the shelf if the forgotten bill moves more: %o',
  async ({ counted, kind, side, hidden }) => {
    const { shop, drills, enter } = shopWithDrills()
    vi.setSystemTime('2026-12-30T18:00')
    await confirmCount(shop, [drills], counted)
    vi.setSystemTime('2026-12-31T09:00')
    const forgotten = enter(kind, 24, side, { isSupplement: true, date: '2026-12-30' })
    const hint = '本单中钻头的数量多于差异，单据录齐后请核对实物，不符请重新盘点。'
    expect(() => shop.command(forgotten, audit)).toThrow(hidden ? hint : /否则会重复调整。$/)
  },
)

/** A shop whose count has found a drone that a customer had returned, before the return is entered. */
async function shopWithReturnedDrone() {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  vi.setSystemTime('2026-12-28T10:00')
  const shop = createBusiness()
  const [partner, drone] = [shop.addPartner('甲'), shop.addGoods('无人机', { specialFunctionType: '2' })]
  // The same serial number is used for the receipt, the sale, the count and the return, as the
  // stories are about one single piece.
  const piece = { serialNumberList: [{ hmxSerialNumber1: 'A1' }] }
  const enter = (kind: number, side: 'in' | 'out', more = {}) =>
    shop.save(kind, bill(partner, [line(drone, 1, 900, { side, ...piece })], { isSupplement: false, ...more })).id
  for (const [kind, side] of [
    [billTypes.receipt, 'in'],
    [billTypes.delivery, 'out'],
  ] as const)
    shop.command(enter(kind, side), audit)

  vi.setSystemTime('2026-12-30T18:00')
  const hmxCheckOrderInfoList = [{ goodsId: drone, number: 1, unitId: '1', ...piece }]
  const { id } = await shop.ask(`POST ${path}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList })
  // The books say that the drone was sold, so the count finds a number that should not be there.
  // Consent lets it be booked as overflow.
  for (const action of ['preAudit', 'audit']) await shop.ask(`GET ${path}/${action}`, { id, compulsory: '1' })
  vi.setSystemTime('2027-01-02T09:00')
  // Saves the return without auditing it, since one test expects the refusal at this point
  // already.
  const enterReturn = () => enter(billTypes.salesReturn, 'in', { isSupplement: true, date: '2026-12-29' })
  return { shop, drone, enter, enterReturn }
}

// The number is in stock through the overflow, so the return cannot even be saved. The refusal
// names the overflow, because voiding it makes room for the return. One drone is left, not two.
test('the refusal of a returned serial number that a count has found names the overflow to correct', async () => {
  const { shop, drone, enterReturn } = await shopWithReturnedDrone()
  const [{ id, orderNumber }] = bills.find({ kinds: [billTypes.overflow] })
  expect(enterReturn).toThrow(`已在库存中：盘点后由${orderNumber}报溢。请先反审并修改该单据或报损该序列号。`)
  for (const code of [unaudit, cancel]) shop.command(id, code)
  shop.command(enterReturn(), audit)
  expect(stockOf(drone, '1').number).toBe(1)
})

// As the drone has been sold again, its number is free and the return can be saved. The audit then
// warns that the stock would show a drone that is gone. Once consented to, a loss of this number
// brings the stock to 0.
test('a returned serial number that was found by a count and sold since can be corrected as the question says', async () => {
  const { shop, drone, enter, enterReturn } = await shopWithReturnedDrone()
  shop.command(enter(billTypes.delivery, 'out'), audit)
  const returned = enterReturn()
  expect(() => shop.command(returned, audit)).toThrow('请继续，然后将实际已不在仓库的序列号报损')
  shop.command(returned, audit, { compulsory: true })
  shop.command(enter(billTypes.loss, 'out'), audit)
  expect(stockOf(drone, '1').number).toBe(0)
})

// The engine came into stock through the count, before its receipt was entered. If the same number
// is received later, it would be in the books though it was sold, so this is asked. Another number
// is another engine, and a customer may well return the one that was sold.
test.each([
  { received: 'found', kind: billTypes.receipt, asks: true },
  { received: 'other', kind: billTypes.receipt, asks: false },
  { received: 'found', kind: billTypes.salesReturn, asks: false },
])('a serial number that a count has found and that was sold since comes in a day later: %o', async (step) => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  vi.setSystemTime('2026-12-30T18:00')
  const shop = createBusiness()
  const [partner, engine] = [shop.addPartner('甲'), shop.addGoods('机车', { specialFunctionType: '2' })]
  const numbered = (number: string) => ({ serialNumberList: [{ hmxSerialNumber1: number }] })
  const enter = (kind: number, side: 'in' | 'out', number: string) =>
    shop.save(kind, bill(partner, [line(engine, 1, 900, { side, ...numbered(number) })], { isSupplement: false })).id
  const hmxCheckOrderInfoList = [{ goodsId: engine, number: 1, unitId: '1', ...numbered('found') }]
  const { id } = await shop.ask(`POST ${path}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList })
  for (const action of ['preAudit', 'audit']) await shop.ask(`GET ${path}/${action}`, { id, compulsory: '1' })

  vi.setSystemTime('2026-12-31T09:00')
  // The engine is known from the count alone and no receipt has given it a price, hence the
  // consent to a cost of zero.
  shop.command(enter(billTypes.delivery, 'out', 'found'), audit, { allowZeroCost: true })
  vi.setSystemTime('2026-12-31T18:00')
  const late = enter(step.kind, 'in', step.received)
  const enterIt = () => shop.command(late, audit)
  if (step.asks) expect(enterIt).toThrow('请继续，然后将实际已不在仓库的序列号报损')
  else expect(enterIt).not.toThrow()
})

// A2 was sold without a bill, and the count has written it off. It must still be offered for the
// forgotten sale, with the number of the loss that stands in the way. A3 has left by a proper sale
// and is not offered.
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
  const listed = async () => {
    const query = { goodsId: phone, hmxStorehouseId: '1' }
    const serials = await shop.ask('GET /hmxserialnumber/hmxSerialNumber/listSerailNumber', query)
    // A number that is simply in stock has no order number and appears alone, because empty parts
    // are dropped.
    return serials.map((one: SerialNumber) => [one.hmxSerialNumber1, one.orderNumber].filter(Boolean).join(' '))
  }
  enter(billTypes.receipt, 'in', 'A1', 'A2', 'A3')
  enter(billTypes.delivery, 'out', 'A3')
  const hmxCheckOrderInfoList = [{ goodsId: phone, number: 1, unitId: '1', ...numbered('A1') }]
  const { id } = await shop.ask(`POST ${path}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList })
  for (const action of ['preAudit', 'audit']) await shop.ask(`GET ${path}/${action}`, { id, compulsory: '1' })

  const [loss] = bills.find({ kinds: [billTypes.loss] })
  expect(await listed()).toEqual(['A1', `A2 ${loss.orderNumber}`])
  // Without the loss, A2 is in stock as before and can be sold by the forgotten bill.
  for (const code of [unaudit, cancel]) shop.command(loss.id, code)
  expect(await listed()).toEqual(['A1', 'A2'])
  enter(billTypes.delivery, 'out', 'A2')
  expect(await listed()).toEqual(['A1'])
})

// All 20 goods lack one piece because of the same count, so the question concerns 20 lines.
// Reading the count for each line would make large bills slow without changing the answer.
test('a forgotten sale of many goods reads the count that has corrected them only once', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  vi.setSystemTime('2026-12-30T10:00')
  const shop = createBusiness()
  const partner = shop.addPartner('甲')
  const assortment = Array.from({ length: 20 }, (_, index) => shop.addGoods(`钻头${index}`))
  const enter = (kind: number, number: number, side: 'in' | 'out', more = {}) => {
    const lines = assortment.map((goodsId) => line(goodsId, number, 5, { side }))
    return shop.save(kind, bill(partner, lines, { isSupplement: false, ...more })).id
  }
  shop.command(enter(billTypes.receipt, 10, 'in'), audit)
  const count = await confirmCount(shop, assortment, 9)

  vi.setSystemTime('2026-12-31T09:00')
  const sale = enter(billTypes.delivery, 1, 'out', { isSupplement: true, date: '2026-12-29' })
  // Installed after the setup, so that reads made while counting are not included. The spy still
  // calls the real method.
  const reads = vi.spyOn(bills, 'head')
  onTestFinished(() => reads.mockRestore())
  expect(() => shop.command(sale, audit)).toThrow('调整')
  // Compares the first argument with the id of the count, as other bills may be read as often as
  // needed.
  expect(reads.mock.calls.filter(([id]) => id === count)).toHaveLength(1)
})
