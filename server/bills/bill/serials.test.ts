/*
 * Tests how pieces with serial numbers are followed while bills are saved, audited, un-audited,
 * reversed and cancelled. Before a test, a fresh business gets one goods and one partner, and the
 * helpers put that goods on receipts and deliveries. Saving a delivery reserves its pieces and
 * auditing moves them, so the order of these commands decides what a test sees. Results are read
 * back from the ledger with `serialsIn`, from routes, or from the content of a refusal.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { beforeEach, expect, test } from 'vitest'
import type { BillLine, TradeBill } from '@rules/bill/types'
import type { SerialNumber } from '@rules/goods/types'
import type { Refusal } from '../../core/api'
import { sql } from '../../core/database'
import { serialsIn } from '../../ledger/serials'
import { serialAdjustment, type SerialAdjustment } from '../stock/serialAdjustments'
import { samePrice, transfer, type Transfer } from '../stock/transfers'
import serialNumbers from '../lines/serialNumbers.routes'
import { bill, createBusiness, line } from '../../testing'
import { bills } from './store'

const [receipt, delivery] = [2, 6]
let business: ReturnType<typeof createBusiness>
let drill: string
let partner: string

beforeEach(() => {
  business = createBusiness()
  // This setting makes the goods take serial numbers. Goods added without it, like 钉子 in the first
  // test, are refused when a bill gives them some.
  drill = business.addGoods('电钻', { specialFunctionType: '2' })
  partner = business.addPartner('单位')
})

/**
 * The quantity follows from the count of numbers, so the two agree by default. As `more` is spread
 * last, it can replace the quantity or the whole list, which tests use to make them differ or to
 * enter second numbers and remarks.
 */
const numbered = (numbers: string[], more: Partial<BillLine> = {}) =>
  line(drill, numbers.length, 10, {
    serialNumberList: numbers.map((hmxSerialNumber1) => ({ hmxSerialNumber1 })),
    ...more,
  })
/**
 * Saves without auditing: an outgoing piece is then reserved for the bill but still in stock.
 */
const save = (side: 'in' | 'out', numbers: string[], more: Partial<BillLine> = {}) =>
  business.save(side === 'in' ? receipt : delivery, bill(partner, [numbered(numbers, { side, ...more })]), {})
const audit = (side: 'in' | 'out', numbers: string[], more?: Partial<BillLine>) =>
  business.command(save(side, numbers, more).id, commandCodes.audit, {})
const inStock = (storehouse = '1') => serialsIn(drill, storehouse).map(({ hmxSerialNumber1 }) => hmxSerialNumber1)

/**
 * Returns undefined if the action succeeds. A refusal with code 500 gives its plain message, and
 * one with another code gives that code followed by the entries of its JSON message, such as [721,
 * { errorMessage }]. An ordinary error with a plain text message makes `JSON.parse` throw, so it
 * cannot pass for a refusal.
 */
function refusal(action: () => unknown) {
  try {
    action()
  } catch (error) {
    const { code, message } = error as Refusal
    return code === 500 ? message : [code, ...JSON.parse(message)]
  }
}
/**
 * Holds exactly one entry, so `toEqual` also proves that no other piece of the bill was refused.
 */
const unavailable = (number: string) => [720, { goodsName: '电钻', serialNumberName1: number, serialNumberName2: '' }]
const repeated = (number: string, where: string) => [721, { errorMessage: `商品[电钻]序列号1[${number}]${where}` }]

test('serial numbers that are repeated, unavailable, in stock already or too few or many are refused', () => {
  audit('in', ['S1', 'S2', 'S3'])
  audit('in', ['S4'], { hmxStorehouseId: '2' })
  // Not audited: S2 stays in stock but is held by this bill until it is cancelled below.
  const sale = save('out', ['S2'])

  // The blank entry does not count as a serial number, which leaves one for a quantity of two.
  expect(refusal(() => save('in', ['S5', ' ']))).toBe('电钻的序列号个数与数量不一致')
  expect(refusal(() => save('out', ['S1'], { number: 2 }))).toBe('电钻的序列号个数与数量不一致')
  expect(refusal(() => save('out', ['S1', 'S3'], { unitScale: 12 }))).toMatch('不一致，请将单位改为“1个”')
  expect(refusal(() => save('in', ['S5'], { goodsId: business.addGoods('钉子') }))).toMatch('钉子的序列号')
  expect(refusal(() => save('in', ['S5', 'S5']))).toEqual(repeated('S5', '在单据中重复'))
  // S4 lies in warehouse 2 while the receipt goes to warehouse 1, so the message names the place.
  // For S1, in the same warehouse, it does not.
  expect(refusal(() => save('in', ['S4']))).toEqual(repeated('S4', '已在二仓库存中'))
  expect(refusal(() => save('in', ['S1']))).toEqual(repeated('S1', '已在库存中'))
  expect(refusal(() => save('out', ['S4']))).toEqual(unavailable('S4'))
  // S1 is available and is not listed in the refusal; S2 is refused because the saved sale holds
  // it.
  expect(refusal(() => save('out', ['S2', 'S1']))).toEqual(unavailable('S2'))

  // S1 comes in and goes out on one bill. `checkSerials` normally exempts leaving pieces from the
  // check that incoming ones are not in stock yet, but not for a sales exchange, where a customer
  // cannot get the piece that he brings back.
  const samePiece = bill(partner, [numbered(['S1'], { side: 'in' }), numbered(['S1'])], { hmxOutStorehouseId: '1' })
  const exchange = (kind: number) => refusal(() => business.save(kind, samePiece, {}))
  expect(exchange(billTypes.salesExchange)).toEqual(repeated('S1', '已在库存中'))
  // The supplier can repair a piece and send it back.
  expect(exchange(billTypes.purchaseExchange)).toBeUndefined()

  business.command(sale.id, commandCodes.cancel, {})
  expect(refusal(() => save('out', ['S2', 'S3']))).toBeUndefined()
})

test('a serial number can return and be transferred, and only the last bill that moved it can be taken back', () => {
  const bought = audit('in', ['S1', 'S2']).id
  const sold = audit('out', ['S1']).id
  expect(inStock()).toEqual(['S2'])
  const returned = audit('in', ['S1'], { hmxStorehouseId: '2' }).id

  // Without `canAsk` the refusal is a plain text; with it, the same command names the piece in a
  // structured refusal.
  expect(refusal(() => business.command(bought, commandCodes.unaudit, {}))).toMatch('电钻的序列号S1已再次出入库')
  expect(refusal(() => business.command(bought, commandCodes.unaudit, { canAsk: true }))).toEqual(unavailable('S1'))
  expect(refusal(() => business.command(sold, commandCodes.reverse, { canAsk: true }))).toEqual(unavailable('S1'))
  // One delivery takes S1 out of warehouse 2 and into warehouse 1. The incoming line passes
  // although S1 is still in stock when the bill is saved, because the same bill takes it out.
  const moved = [numbered(['S1'], { hmxStorehouseId: '2' }), numbered(['S1'], { side: 'in' })]
  const transfer = business.save(delivery, bill(partner, moved), {}).id
  business.command(transfer, commandCodes.audit, {})
  expect([inStock(), inStock('2')]).toEqual([['S1', 'S2'], []])

  // Newest first, since a bill can be taken back only while no later one has moved its piece.
  for (const id of [transfer, returned, sold]) business.command(id, commandCodes.unaudit, {})
  expect(inStock()).toEqual(['S1', 'S2'])
  // S1 is in stock again, but the un-audited sale still exists as a saved bill and holds it.
  expect(refusal(() => save('out', ['S1']))).toEqual(unavailable('S1'))
})

test('a piece that comes back under its first number keeps its second one and its remark, until others are entered', () => {
  const piece = { hmxSerialNumber1: 'S1', hmxSerialNumber2: 'T1', hmxSerialNumberRemark: '有划痕' }
  const second = () => serialsIn(drill, '1').map((one) => [one.hmxSerialNumber2, one.hmxSerialNumberRemark])
  audit('in', ['S1'], { serialNumberList: [piece] })
  audit('out', ['S1'])
  // Enters the first number alone; the second number and the remark must come from the earlier
  // stay of the piece.
  audit('in', ['S1'])
  expect(second()).toEqual([['T1', '有划痕']])
  audit('out', ['S1'])
  audit('in', ['S1'], { serialNumberList: [{ ...piece, hmxSerialNumber2: 'T2' }] })
  expect(second()).toEqual([['T2', '有划痕']])
})

test('each of its two numbers stands for a phone, on every bill', () => {
  const phone = { hmxSerialNumber1: 'S1', hmxSerialNumber2: 'T1' }
  const phones = () => ['1', '2'].map((place) => serialsIn(drill, place).map((one) => one.hmxSerialNumber1))
  audit('in', ['S1'], { serialNumberList: [phone] })
  // Sold by its second number, the phone that was bought as S1 has to leave.
  audit('out', ['T1'])
  expect(phones()).toEqual([[], []])
  // Both entries mean the same phone, so the bill names it twice. The message gives its first
  // number, whichever was entered.
  expect(refusal(() => save('in', ['T1', 'S1']))).toEqual(repeated('S1', '在单据中重复'))
  audit('in', ['T1'])
  expect(serialsIn(drill, '1')).toMatchObject([phone])
  for (const number of ['S1', 'T1']) expect(refusal(() => save('in', [number]))).toEqual(repeated('S1', '已在库存中'))
  // S2 is new, but T1 belongs to the phone in stock, so the second number alone is enough for a
  // refusal.
  const another = [{ hmxSerialNumber1: 'S2', hmxSerialNumber2: 'T1' }]
  expect(refusal(() => save('in', ['S2'], { serialNumberList: another }))).toEqual(repeated('S1', '已在库存中'))
  const moved = [numbered(['T1']), numbered(['T1'], { side: 'in', hmxStorehouseId: '2' })]
  business.command(business.save(delivery, bill(partner, moved), {}).id, commandCodes.audit, {})
  expect(phones()).toEqual([[], ['S1']])

  // Neither number is known yet, so the clash must be found within the bill.
  // `refuseRepeatedSerials` starts with the second number T3 in its set; S3 makes the set grow,
  // the first number T3 does not, and so T3 is reported.
  const unknown = [{ hmxSerialNumber1: 'S3', hmxSerialNumber2: 'T3' }, { hmxSerialNumber1: 'T3' }]
  expect(refusal(() => save('in', ['S3', 'T3'], { serialNumberList: unknown }))).toEqual(repeated('T3', '在单据中重复'))
})

test('a phone that was sold can come back, though another one has the same second number in older books', () => {
  audit('in', ['S1', 'S2'])
  // Gives both pieces the same second number directly in the table, as the checks on bills refuse
  // this.
  sql("UPDATE serial SET second = 'T'").run()
  audit('out', ['S1'])
  // S2 is in stock with T as well. The return passes because `checkedNumbersOf` leaves out a
  // second number that the piece had before.
  audit('in', ['S1'])
  expect(serialsIn(drill, '1').map((one) => one.hmxSerialNumber2)).toEqual(['T', 'T'])
  // S3 has no earlier stay with T, so here the second number is checked.
  const another = [{ hmxSerialNumber1: 'S3', hmxSerialNumber2: 'T' }]
  expect(refusal(() => save('in', ['S3'], { serialNumberList: another }))).toEqual(repeated('S1', '已在库存中'))
})

test('who scans a serial number as a barcode learns whose it is', async () => {
  audit('in', ['S1'], { serialNumberList: [{ hmxSerialNumber1: 'S1', hmxSerialNumber2: 'T1' }] })
  const scan = (barCode: string) => business.ask('GET /hmxGoods/hmxGoods/queryByBarCode', { barCode })
  for (const number of ['S1', 'T1']) await expect(scan(number)).rejects.toThrow(`${number}是电钻的序列号`)
  // An unknown code is answered with a text, while the number of a piece makes the request fail.
  for (const unknown of ['S2', '']) expect(await scan(unknown)).toBe('没有找到该条形码的商品')
})

test('a mistyped number that is corrected on the saved bill does not bring along the second one of the wrong piece', () => {
  const pieces = ['1', '2'].map((one) => ({
    hmxSerialNumber1: `S${one}`,
    hmxSerialNumber2: `T${one}`,
    hmxSerialNumberRemark: one,
  }))
  audit('in', ['S1', 'S2'], { serialNumberList: pieces })
  audit('out', ['S1', 'S2'])
  const returned = bills.get(save('in', ['S1']).id) as TradeBill
  const [mistyped] = returned.lines[0].serialNumberList
  // Spreading the stored entry sends along whatever the bill had kept for S1. After the audit, S2
  // must still have its own T2 and remark.
  const lines = [{ ...returned.lines[0], serialNumberList: [{ ...mistyped, hmxSerialNumber1: 'S2' }] }]
  business.save(receipt, { ...returned, lines }, {})
  business.command(returned.id, commandCodes.audit, {})
  expect(serialsIn(drill, '1')).toMatchObject([pieces[1]])
})

test('a mistyped number that was replaced leaves nothing behind for the machine that really has it', () => {
  const piece = { hmxSerialNumber1: 'S1', hmxSerialNumber2: 'T2', hmxSerialNumberRemark: '有划痕' }
  audit('in', ['S1'], { serialNumberList: [piece] })
  const [{ id: serialNumberId }] = serialsIn(drill, '1')
  const numbers = { serialNumberId, beforeSerialNumberOne: 'S1', beforeSerialNumberTwo: 'T2' }
  // The adjustment renames S1 to S2 and leaves T2 as it is. When S1 comes in afterwards, it is
  // another machine and must start without a second number or remark.
  const renaming = { ...numbered([]), ...numbers, afterSerialNumberOne: 'S2', afterSerialNumberTwo: 'T2' }
  const sent = { hmxStorehouseId: '1', lines: [renaming] }
  business.command(business.save<SerialAdjustment>(serialAdjustment, sent, {}).id, commandCodes.audit, {})
  audit('in', ['S1'])
  expect(serialsIn(drill, '1')).toMatchObject([
    { hmxSerialNumber1: 'S1', hmxSerialNumber2: '', hmxSerialNumberRemark: '' },
    { ...piece, hmxSerialNumber1: 'S2' },
  ])
})

test('a machine that came in for repair is tracked by its second number, also when it leaves again', async () => {
  audit('in', ['S1'], { serialNumberList: [{ hmxSerialNumber1: 'S1', hmxSerialNumber2: 'T1' }] })
  // A bill that calls in the one that brought the machine back has only the number that was entered there.
  for (const side of ['out', 'in', 'out'] as const) audit(side, ['S1'])
  const path = 'POST /hmxserialnumber/hmxSerialNumber/querySerialNumberFollowList'
  const { records } = await business.ask(path, { hmxSerialNumber: 'T1' })
  expect(records).toHaveLength(4)
})

test('a second number that is corrected on the receipt is right on all bills that are audited again after it', async () => {
  const piece = { hmxSerialNumber1: 'S1', hmxSerialNumber2: 'T1', hmxSerialNumberRemark: '有划痕' }
  const bought = save('in', ['S1'], { serialNumberList: [piece] }).id
  business.command(bought, commandCodes.audit, {})
  const lines = [{ ...numbered(['S1'], { serialNumberList: serialsIn(drill, '1') }), allotPrice: 10 }]
  const between = { hmxOutStorehouseId: '1', hmxStorehouseId: '2', commitType: samePrice }
  const moved = business.save<Transfer>(transfer, { ...between, lines }, {}).id
  business.command(moved, commandCodes.audit, {})
  const sold = audit('out', ['S1'], { hmxStorehouseId: '2', serialNumberList: serialsIn(drill, '2') }).id

  // The transfer and the sale were saved with T1 in their lines. They are taken back newest first,
  // so that the receipt can be changed.
  for (const id of [sold, moved, bought]) business.command(id, commandCodes.unaudit, {})
  const corrected = { ...piece, hmxSerialNumber2: 'T2', hmxSerialNumberRemark: '' }
  const stored = bills.get(bought) as TradeBill
  business.save(receipt, { ...stored, lines: [{ ...stored.lines[0], serialNumberList: [corrected] }] }, {})
  for (const id of [bought, moved]) business.command(id, commandCodes.audit, {})
  expect(serialsIn(drill, '2')).toMatchObject([corrected])

  business.command(sold, commandCodes.audit, {})
  const path = 'POST /hmxserialnumber/hmxSerialNumber/querySerialNumberFollowList'
  const found = await Promise.all(['T1', 'T2'].map((hmxSerialNumber) => business.ask(path, { hmxSerialNumber })))
  // T2 is found four times: once for the receipt, twice for the transfer, which moves the piece
  // out and in, and once for the sale. T1 must be gone from the bills that were not edited too.
  expect(found.map(({ records }) => records.length)).toEqual([0, 4])
})

test('the serial numbers in a warehouse are found by text and range, each with the bill that has reserved it', () => {
  audit('in', ['a10', 'A11', 'B12'])
  const { orderNumber } = save('out', ['A11'])
  const list = (data: object) =>
    serialNumbers['GET /hmxserialnumber/hmxSerialNumber/listSerailNumber'].answer({
      ...business.call,
      data: { goodsId: drill, hmxStorehouseId: '1', ...data },
    }) as SerialNumber[]
  const found = (data: object) => list(data).map(({ hmxSerialNumber1 }) => hmxSerialNumber1)

  // Capitals sort before small letters, so a10 comes last, yet the searches below ignore case.
  expect(found({})).toEqual(['A11', 'B12', 'a10'])
  expect(found({ keywords: 'A1' })).toEqual(['A11', 'a10'])
  expect(found({ startSerial: 'A12', endSerial: 'B12' })).toEqual(['B12'])
  // As plain text, A9 would come after A11 and the range would be empty. The digits have to count
  // as a number: 9, 10, 11.
  expect(found({ startSerial: 'A9', endSerial: 'A11' })).toEqual(['A11', 'a10'])
  expect(list({}).map((serial) => serial.orderNumber)).toEqual([orderNumber, undefined, undefined])
})

test('after random commands, there are as many serial numbers in stock as goods, and no phone is there twice', () => {
  let seed = 11
  // A fixed seed gives the same sequence on every run, so a failure can be repeated. The first
  // call yields 11 * 48271 = 530981, which is odd, so `roll(2)` is 1 and the first bill is an
  // incoming one.
  const roll = (sides: number) => (seed = (seed * 48271) % 2147483647) % sides
  const ids: string[] = []
  // A code that is listed three times is drawn in about half of the cases.
  const commands = [5, 5, 5, 10, 15, 20]
  const attempts = { successful: 0, refused: 0 }

  /** A phone comes in with its two numbers in any order, and goes out with any one of them. */
  function somePhone(side: 'in' | 'out') {
    const phone = roll(60)
    const [hmxSerialNumber1, second] = roll(2) ? [`S${phone}`, `T${phone}`] : [`T${phone}`, `S${phone}`]
    return { hmxSerialNumber1, hmxSerialNumber2: side === 'in' ? second : '' }
  }

  for (let step = 1; step <= 3000; step++) {
    const side = roll(2) ? 'in' : 'out'
    const serialNumberList = Array.from({ length: 1 + roll(3) }, () => somePhone(side))
    const phones = { number: serialNumberList.length, hmxStorehouseId: '12'[roll(2)], serialNumberList }
    try {
      if (roll(2)) ids.push(save(side, [], phones).id)
      else business.command(ids[roll(ids.length)], commands[roll(6)], { allowZeroCost: true })
      attempts.successful++
    } catch (error) {
      // Refusals are expected here, but they need a numeric code. A programming error has none and
      // fails the test.
      expect((error as Refusal).code).toBeTypeOf('number')
      attempts.refused++
    }
    if (step % 100) continue
    // Quantities are stored in millionths of a piece. Warehouses with zero are left out because
    // the count of serial numbers has no row for them either.
    const stock = sql('SELECT storehouse, number / 1000000 AS number FROM stock WHERE number <> 0 ORDER BY 1').all()
    const counted = sql(
      'SELECT storehouse, count(*) AS number FROM serial WHERE gone IS NULL GROUP BY storehouse ORDER BY 1',
    ).all()
    expect(counted).toEqual(stock)
    // Without its first letter, S7 and T7 are both 7, so a phone that is in stock once under each
    // number shows up as a duplicate.
    const duplicates = sql(
      'SELECT first FROM serial WHERE gone IS NULL GROUP BY substr(first, 2) HAVING count(*) > 1',
    ).all()
    expect(duplicates).toEqual([])
  }
  // Guards against a run in which nearly everything succeeds or is refused, which would prove
  // little.
  expect(Math.min(attempts.successful, attempts.refused)).toBeGreaterThan(300)
})

test.each([
  { bought: ['S1', 'S2'], left: ['S2'], returnedTo: '2' },
  { bought: ['S1'], left: [], returnedTo: '1' },
])('a piece that was sold, returned and sold again can be un-audited, changed and audited again: %o', (piece) => {
  audit('in', piece.bought)
  const place = { hmxStorehouseId: piece.returnedTo }
  // S1 is sold from warehouse 1, returned to the given place and sold again from there.
  const chain = [audit('out', ['S1']), audit('in', ['S1'], place), audit('out', ['S1'], place)].map(({ id }) => id)
  for (const id of [...chain].reverse()) business.command(id, commandCodes.unaudit)
  expect(inStock()).toEqual(piece.bought)
  expect(refusal(() => save('out', ['S1']))).toEqual(unavailable('S1'))

  // Oldest first, because each bill needs the piece where the one before it has left it.
  for (const id of chain) {
    business.save(bills.get(id)!.kind, { ...bills.get<TradeBill>(id)!, remark: '已更正' })
    business.command(id, commandCodes.audit)
  }
  expect([inStock(), inStock('2')]).toEqual([piece.left, []])
})

test('the numbers of a saved delivery are still ticked in the picker after their receipt was un-audited and audited again', async () => {
  const bought = audit('in', ['S1', 'S2', 'S3']).id
  const { id } = save('out', [], { number: 2, serialNumberList: serialsIn(drill, '1').slice(0, 2) })
  // The saved delivery does not keep its receipt from being un-audited, and must find its pieces
  // again after the second audit.
  for (const code of [commandCodes.unaudit, commandCodes.audit]) business.command(bought, code)
  const { saleStorehouseOrderPage } = await business.ask(
    'GET /hmxSaleStorehouseOrder/hmxSaleStorehouseOrder/getBuyOrderById',
    { id },
  )
  const [{ serialNumberId }] = saleStorehouseOrderPage.hmxSaleStorehouseOrderInfoList
  // Read only now, since the picker has to get the ids that are valid after the second audit,
  // joined by commas.
  const present = serialsIn(drill, '1').slice(0, 2)
  expect(serialNumberId).toBe(present.map((serial) => serial.id).join())
})
