/*
 * Enters random but repeatable chains of bills and checks that replaying a purchase leaves the
 * booked movements as they were. Each bill is saved and audited before the next, so costs flow
 * from purchases into sets and from sets back into bottles. Then the purchases are replayed one by
 * one against a single snapshot.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { BillLine } from '@rules/bill/types'
import { expect, test } from 'vitest'
import { sql } from '../../core/database'
import { seededRandom } from '../../sample/seededRandom'
import { bill, createBusiness, line } from '../../testing'

const { receipt, disassembly, picking, finishedGoods, delivery } = billTypes
const consent = { negativeInventory: true, allowZeroCost: true }
/**
 * The price of 0 on such a line is no typed cost; its value is computed at the audit.
 */
const incoming = { side: 'in', unpriced: true } as Partial<BillLine>

/** Sets are packed from bottles and glasses, made from bottles alone, taken apart again, and sold. */
test.for(Array.from({ length: 60 }, (_, index) => index + 1))(
  'a purchase that is un-audited and audited again changes no cost, though sets and bottles are made of each other: %d',
  (seed) => {
    const { roll, pick } = seededRandom(seed)
    const shop = createBusiness()
    const [bottle, glass, set] = ['酒瓶', '酒杯', '礼盒'].map((name) => shop.addGoods(name))
    const partner = shop.addPartner('酒庄')
    function enter(kind: number, ...lines: BillLine[]): string {
      const { id } = shop.save(kind, bill(partner, lines, { hmxOutStorehouseId: '1' }), consent)
      shop.command(id, commandCodes.audit, consent)
      return id
    }
    const buy = (goods: string, number: number) => enter(receipt, line(goods, number, 2 + roll(6), { side: 'in' }))
    const purchases = [buy(bottle, 100), buy(glass, 50)]
    const steps = [
      () => purchases.push(buy(pick([bottle, glass]), 50)),
      () => enter(disassembly, line(set, 10, 0, incoming), line(bottle, 20, 0), line(glass, 10, 0)),
      () => enter(disassembly, line(bottle, 8, 0, incoming), line(glass, 4, 0, incoming), line(set, 4, 0)),
      () => {
        // Two bottles and no glass go into each of these sets, unlike the packed ones.
        enter(picking, line(set, 5, 0, { side: 'none' }), line(bottle, 10, 0))
        enter(finishedGoods, line(set, 5, 0, incoming))
      },
      () => enter(delivery, line(set, 2, 50)),
    ]
    // Packs ten sets before the random steps, which unpack or sell them. Four unpackings would
    // take 16, hence the consent to negative inventory.
    steps[1]()
    for (let count = 0; count < 4; count++) pick(steps)()

    const figures = () => sql('SELECT bill, goods, number, value FROM movement ORDER BY posting, id').all()
    const before = figures()
    // This includes purchases that the random steps have added.
    for (const id of purchases) {
      for (const code of [commandCodes.unaudit, commandCodes.audit]) shop.command(id, code, consent)
      expect(figures()).toEqual(before)
    }
  },
)
