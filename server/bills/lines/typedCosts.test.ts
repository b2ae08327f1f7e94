/*
 * Checks which price becomes the cost of goods that come in without a purchase, and what a member
 * without the right to see costs can change. Bills are saved through saveBill, since the mark for
 * typed prices is decided there, then audited, and the cost is read from the booked move. The shop
 * is new for each test and starts with ten tables at 50, so a cost of 50 means that the price was
 * taken for a proposal.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { BillLine } from '@rules/bill/types'
import { allPermissions } from '@rules/menus'
import { beforeEach, expect, test } from 'vitest'
import { costData } from '../../access/books'
import { transaction } from '../../core/database'
import { bookedMoves } from '../../ledger/postings'
import { fromUnits } from '../../ledger/units'
import { bill, createBusiness, line } from '../../testing'
import type { ProductionBill } from '../production/productionLines'
import { saveBill } from '../bill/saving'
import { bills } from '../bill/store'

const { receipt, otherIn, finishedGoods } = billTypes
let shop: ReturnType<typeof createBusiness>
let table: string
let supplier: string

/** Tables have cost 50, and sell at 90. */
beforeEach(() => {
  shop = createBusiness()
  shop.setParameter('enable_price_tracking', '1')
  // A single table retails at 90 and a pack of three at 270.
  const units = [1, 3].map((scale) => ({ id: String(scale), unit: `${scale}张`, scale, retailPrice: 90 * scale }))
  table = shop.addGoods('桌子', { goodsManyNorms: units })
  supplier = shop.addPartner('家具厂')
  const { id } = shop.save(receipt, bill(supplier, [line(table, 10, 50, { side: 'in' })]))
  shop.command(id, commandCodes.audit)
})

type Sent = [price: number, more?: Partial<BillLine>]
type By = Pick<typeof shop.call, 'member'>

/**
 * With a former bill, its id, revision and line id are sent along, so the save counts as an edit
 * of the same line. Without one, a new bill is made.
 */
function save(kind: number, [price, more]: Sent, former?: string, { member }: By = shop.call) {
  const before = former ? bills.get(former) : undefined
  const lines = [line(table, 1, price, { side: 'in', id: before && (before.lines[0] as BillLine).id, ...more })]
  const head = { typeId: '', departmentId: '', ...(before && { id: former, revision: before.revision }) }
  return transaction(() => saveBill({ ...shop.call, member }, kind, bill(supplier, lines, head as object))).id
}

/**
 * The value covers the whole line, so one pack of three tables at 70 apiece gives 210.
 */
function costOf(id: string): number {
  shop.command(id, commandCodes.audit)
  return fromUnits(bookedMoves(id)[0].value)
}

// Unmarked prices are the delicate rows. A proposed 70 that is sent again as 70 keeps its mark,
// and the books take 50. If 75 is sent instead, the old mark no longer applies and 75 counts as
// typed. Packs compare per table: 210 for three is still the typed 70.
test.each<[what: string, cost: number, first: Sent, then?: Sent]>([
  ['is typed', 70, [70, { isPriceTyped: true }]],
  ['is typed as 0', 0, [0, { isPriceTyped: true }]],
  ['is proposed', 50, [70, { isPriceTyped: false }]],
  ['comes without a mark', 70, [70]],
  ['is the retail price, without a mark', 50, [90]],
  ['is 0, without a mark', 50, [0]],
  ['was proposed, and is saved again without a mark', 50, [70, { isPriceTyped: false }], [70]],
  ['was typed, and is saved again in another unit', 210, [70, { isPriceTyped: true }], [210, { unitScale: 3 }]],
  ['was proposed, and another is saved without a mark', 75, [70, { isPriceTyped: false }], [75]],
])('the cost of a product whose price %s is %d', (_what, cost, first, then) => {
  const id = save(finishedGoods, first)
  expect(costOf(then ? save(finishedGoods, then, id) : id)).toBe(cost)
})

test('a cost that was typed on the last receipt is proposed, but neither a proposal nor a copy is typed', async () => {
  const last = save(finishedGoods, [70, { isPriceTyped: true }])
  // Auditing makes it eleven tables worth 10 × 50 + 70 = 570.
  costOf(last)
  const query = { hmxGoodsId: table, unit: '3张' }
  const proposed = await shop.ask('POST /hmxPriorityConfig/hmxPriorityConfig/getAppPriorityConfValById', query)
  expect(proposed[5]).toEqual({ val: 210 })
  const clerk = shop.hire({ ...allPermissions, [costData]: [] })
  // Copying the line with the typed 70 must not copy the mark.  The first round books 570 / 11 =
  // 51.82, which leaves the average where it was for the second.
  const copiedId = bills.get(last)!.lines[0].id
  // Nothing was picked for them, so they cost what the eleven tables do on average.
  for (const more of [{}, { copiedId }]) expect(costOf(save(finishedGoods, [0, more], undefined, clerk))).toBe(51.82)
})

test.each([receipt, otherIn, finishedGoods])(
  'who may not see costs changes no price on bills of kind %d, whatever he sends',
  (kind) => {
    const clerk = shop.hire({ ...allPermissions, [costData]: [] })
    const typed: Sent = [999, { isPriceTyped: true }]
    const lineOf = (id: string) => bills.get<ProductionBill>(id)!.lines[0]

    const saved = save(kind, [70, { isPriceTyped: true }])
    // The array is filled from left to right, so the line is read before the clerk's save
    // overwrites the bill.
    const [before, after] = [lineOf(saved), lineOf(save(kind, typed, saved, clerk))]
    expect(after).toEqual(before)
    // A new line has the price that is proposed to others.
    expect(lineOf(save(kind, typed, undefined, clerk)).salePrice).toBe(50)
  },
)
