/*
 * Plays random trading around a stock count and checks that the books end up equal to the shelves.
 * `countShop` keeps the true pieces in the `shelves` maps and first only collects timed steps:
 * saving, moving and auditing trade bills, and looking, saving, pre-auditing and confirming for
 * each person who counts. It then runs them by minute under a faked clock, so steps meet only
 * through shared state such as the shelves and `moved`. The test repeats this with 40 seeds and
 * compares both sides.
 */
import { billTypes, commandCodes, refusalCodes } from '@rules/bill/numbers'
import { expect, onTestFinished, test, vi } from 'vitest'
import { now } from '../../core/time'
import { stockedCells } from '../../ledger/cells'
import { serialsIn } from '../../ledger/serials'
import { quantityInStock } from '../../ledger/stock'
import { fromUnits } from '../../ledger/units'
import { seededRandom } from '../../sample/seededRandom'
import { bill, createBusiness, line } from '../../testing'
import { unlessRefused } from '../testing/randomBills'

const counts = '/hmxCheckOrder/hmxCheckOrder'
const consent = { negativeInventory: true, allowZeroCost: true, compulsory: true }

/** The pieces of a goods by colour or by serial number. Plain goods have one entry without a name. */
type Pieces = Map<string, number>
const add = (pieces: Pieces, key: string, number: number) => pieces.set(key, (pieces.get(key) ?? 0) + number)
/**
 * Dropping zeros and sorting lets shelves and books compare as equal, whatever order their keys
 * were added in.
 */
const present = (pieces: Pieces) => [...pieces].filter(([, number]) => number).sort()
/**
 * The result is a new map, so a count taken from it stays as it was when goods move later.
 */
function together(shelves: Pieces[]): Pieces {
  const all: Pieces = new Map()
  for (const [key, number] of shelves.flatMap(present)) add(all, key, number)
  return all
}

/**
 * `lineOf` and `inBooks` recognise goods with colours by comparing with this very object, so a
 * copy of it would not do.
 */
const colours = { specialFunctionType: '1', specialFunctionColorId: '1,2', specialFunctionSizeId: '3' }
const assortment = [
  { name: '钉子', record: {}, keys: [''], each: 10 },
  { name: '螺丝', record: {}, keys: [''], each: 10 },
  { name: '衬衫', record: colours, keys: ['1', '2'], each: 10 },
  { name: '电钻', record: { specialFunctionType: '2' }, keys: [...'ABCDEFGH'], each: 1 },
]
type Goods = (typeof assortment)[number] & { id: string; shelves: Pieces[] }

function lineOf({ id, record, each }: Goods, pieces: Pieces, side: 'in' | 'out') {
  const cells = present(pieces).map(([colorId, number]) => ({ goodsId: id, colorId, sizeId: '3', number }))
  const serials = present(pieces).map(([hmxSerialNumber1]) => ({ hmxSerialNumber1 }))
  const number = cells.reduce((sum, cell) => sum + cell.number, 0)
  return line(id, number, 5, {
    side,
    ...(record === colours && { attributeOrderInfoRequest: cells }),
    ...(each === 1 && { serialNumberList: serials }),
  })
}

/**
 * Uses the same keys as the shelves. The colour alone is enough, since `lineOf` enters all cells
 * with size 3.
 */
function inBooks({ id, record, each }: Goods): Pieces {
  if (record === colours) return new Map(stockedCells(id, '1').map(({ color, number }) => [color, fromUnits(number)]))
  if (each === 1) return new Map(serialsIn(id, '1').map(({ hmxSerialNumber1 = '' }) => [hmxSerialNumber1, 1]))
  return new Map([['', fromUnits(quantityInStock(id, '1'))]])
}

/**
 * Counts a shop in which goods are sold and bought: each bill is saved, its goods move, and it is audited, all at random
 * times. One person counts everything, or two people do, each goods first on one shelf and then on the other. Who is asked does what the question says: he audits the bills
 * whose goods have moved, and counts the named goods again.
 */
async function countShop(seed: number, trades: number) {
  const { roll, pick } = seededRandom(seed)
  vi.setSystemTime('2027-05-01T08:00')
  const shop = createBusiness()
  const partner = shop.addPartner('甲')
  const enter = (goods: Goods, pieces: Pieces, side: 'in' | 'out') => {
    const kind = side === 'in' ? billTypes.receipt : billTypes.delivery
    return shop.save(kind, bill(partner, [lineOf(goods, pieces, side)], { isSupplement: false }), consent).id
  }
  const stock = assortment.map((one): Goods => {
    const goods = { ...one, id: shop.addGoods(one.name, one.record), shelves: [new Map(), new Map()] }
    const { keys, each, shelves } = goods
    shop.command(enter(goods, new Map(keys.map((key) => [key, each])), 'in'), commandCodes.audit)
    // Of every second goods, one piece is missing, or there is one that is not in the books.
    const difference = pick([0, 0, -1, each === 1 ? -1 : 1])
    // With 10 booked and a difference of -1, the shelves get 5 and 4. Serial numbers alternate: A
    // belongs on the second shelf and is the one that can be missing, B lies on the first.
    keys.forEach((key, index) => {
      const onFirst = each === 1 ? index % 2 : 5
      shelves[0].set(key, onFirst)
      shelves[1].set(key, each - onFirst + (index ? 0 : difference))
    })
    return goods
  })

  const steps: { minute: number; run: () => unknown }[] = []
  const at = (minute: number, run: () => unknown) => steps.push({ minute, run })
  // Bills whose goods have moved but which are not audited yet. An audit removes its bill, so the
  // scheduled one does nothing if a counting person was faster.
  const moved = new Set<string>()
  // Pieces whose serial numbers only one of two counts has found can't be sold for a while.
  const audit = (id: string) =>
    moved.has(id) && unlessRefused(() => shop.command(id, commandCodes.audit, consent)) && moved.delete(id)

  for (let trade = 0; trade < trades; trade++) {
    const [goods, side, saved] = [pick(stock), pick(['in', 'out'] as const), roll(80)]
    const left = saved + pick([0, roll(30)])
    // Each serial number is bought or sold once, except the one that can be missing.
    const key = goods.each > 1 ? pick(goods.keys) : side === 'in' ? `N${trade}` : goods.keys[1 + trade]
    // Stays empty if saving is refused. Then nothing leaves the shelf and nothing is audited.
    let id = ''
    at(saved, () => (id = unlessRefused(() => enter(goods, new Map([[key, 1]]), side)) ?? ''))
    at(left, () => {
      if (!id) return
      // Purchases go on the first shelf. Sales take from the first shelf that still has the piece.
      const shelf = goods.shelves.find((one) => side === 'in' || one.get(key))!
      add(shelf, key, side === 'in' ? 1 : -1)
      moved.add(id)
    })
    at(left + pick([0, roll(60)]), () => audit(id))
  }

  const asked = new Set<string>()
  const people = pick([1, 2])
  for (let person = 0; person < people; person++) {
    const counted = new Map<Goods, { pieces: Pieces; countedTime: string }>()
    const look = (goods: Goods) => counted.set(goods, { pieces: together(goods.shelves), countedTime: now() })
    const [opened, saved] = [roll(15), 20 + roll(40)]
    const preAudited = saved + pick([0, roll(20)])
    let count: { id: string; revision: number; orderInfoList: { id: string }[] }
    // A function, since it is needed twice: for the first save, when `count` is still unset and
    // lines have no id, and for the edit after counting again.
    const content = () => ({
      hmxStorehouseId: '1',
      hmxCheckOrderInfoList: stock.map((goods, index) => {
        const { pieces, countedTime } = counted.get(goods)!
        return { ...lineOf(goods, pieces, 'in'), id: count?.orderInfoList[index].id, unitId: '1', countedTime }
      }),
    })
    for (const goods of stock) {
      const started = opened + 1 + roll(saved - opened)
      at(started, () => counted.set(goods, { pieces: together([goods.shelves[0]]), countedTime: now() }))
      // Keeps the time of the first look. A piece that moves between the two looks may be counted
      // wrongly, and only the earlier time lets the pre-audit notice that move.
      at(started + roll(saved + 1 - started), () => {
        const { pieces, countedTime } = counted.get(goods)!
        counted.set(goods, { pieces: together([pieces, goods.shelves[1]]), countedTime })
      })
    }
    at(saved + 1, async () => (count = await shop.ask(`POST ${counts}/add`, content())))
    at(preAudited + 1, async () => {
      const { id, revision } = count
      const { code, message } = await shop.send(`GET ${counts}/preAudit`, { id, canAsk: '1' })
      if (code === refusalCodes.question) {
        const named = stock.filter(({ name }) => message.includes(name))
        named.forEach(({ name }) => asked.add(name))
        // Audits before looking again, so these postings are not later than the new counted times.
        moved.forEach(audit)
        named.forEach(look)
        await shop.ask(`PUT ${counts}/edit`, { id, revision, ...content() })
        // Bills whose goods have not moved yet are still open and would raise the question again,
        // so this time it is skipped.
        await shop.ask(`GET ${counts}/preAudit`, { id, compulsory: '1' })
      }
    })
    at(preAudited + 1 + pick([0, roll(30)]), () =>
      shop.ask(`GET ${counts}/audit`, { id: count.id, negativeInventory: '1', compulsory: '1' }),
    )
  }

  // The sort is stable: steps of the same minute keep the order in which they were added, so a
  // bill is saved before its goods move, and a count is pre-audited before it is confirmed.
  for (const { minute, run } of steps.sort((one, other) => one.minute - other.minute)) {
    vi.setSystemTime(Date.parse('2027-05-01T09:00') + minute * 60_000)
    await run()
  }
  const right = Object.fromEntries(stock.map(({ name, shelves }) => [name, present(together(shelves))]))
  const booked = Object.fromEntries(stock.map((goods) => [goods.name, present(inBooks(goods))]))
  return { asked: [...asked], right, booked, isAlone: people === 1 }
}

test('a stock count leaves what really lies there, whoever trades meanwhile, and asks nothing if nobody does', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  for (let seed = 1; seed <= 40; seed++) {
    // Gives 0 to 6 trades; seeds 7, 14, 21, 28 and 35 have none. With 6, the last sale of a serial
    // number could take G, so the eight letters suffice.
    const trades = seed % 7
    const { right, booked, asked, isAlone } = await countShop(seed * 7919, trades)
    // The seed is on both sides only to show in a failure which shop went wrong.
    expect({ seed, ...booked }).toEqual({ seed, ...right })
    // With two people, the pre-audit of one can raise the question for the other even without
    // trades.
    if (isAlone && !trades) expect(asked).toEqual([])
  }
})
