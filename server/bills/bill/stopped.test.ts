/*
 * Tests that a stopped record is refused where a bill brings it in anew, but accepted where the
 * business began before the stop. The first test runs once for each entry of `records`: it audits
 * an order, receives half of it, stops one record, and then tries a new receipt before it finishes
 * the earlier business. The second covers goods that were stopped from the start, in both
 * directions of an exchange.
 */
import { expect, test } from 'vitest'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { BillLine, TradeBill } from '@rules/bill/types'
import { members } from '../../access/books'
import { carriers } from '../../records/carriers'
import { goods } from '../../records/goods'
import { moneyAccounts } from '../../records/moneyAccounts'
import { partners } from '../../records/partners'
import { warehouses } from '../../records/warehouses'
import { bill, createBusiness, line } from '../../testing'

const { purchaseOrder, receipt, purchaseReturn, salesExchange } = billTypes
const { audit } = commandCodes

/** The records that one bill names, and how each of them is stopped. */
const records: [name: string, refusal: string, stop: (order: TradeBill) => void][] = [
  ['partner', '往来单位“厂家”已停用', (order) => partners.change(order.hmxCompanyId, { status: '1' })],
  ['warehouse', '“二仓”已停用', () => warehouses.change('2', { disableStatus: '2' })],
  ['goods', '商品“钉子”已停用', (order) => goods.change(order.lines[0].goodsId, { disabledStatus: '2' })],
  ['money account', '账户“二仓现金”已停用', () => moneyAccounts.change('2', { status: '1' })],
  ['carrier', '物流公司“快运”已停用', () => carriers.change('1', { expressStatus: '1' })],
  [
    'handler',
    '经手人“员工”已离职',
    (order) => members.change(members.first({ userId: order.sysUserId })!.id, { isResign: 1 }),
  ],
]

test.for(records)('a stopped %s is refused on new business, not on earlier business', ([, refusal, stop]) => {
  const { addGoods, addPartner, hire, save, command } = createBusiness()
  const { id: carrier } = carriers.add({ expressName: '快运', expressStatus: '0' })
  const lines = [line(addGoods('钉子'), 4, 5, { side: 'none', hmxStorehouseId: '2' })]
  const accounts = [{ bankId: '2', bankName: '', price: 1 }]
  // Names the partner, goods, warehouse, account and handler at once, so that the same bill serves
  // for each entry; the carrier comes with `logistics`.
  const sent = bill(addPartner('厂家'), lines, { sysUserId: hire().user.id, hmxStorehouseId: '2', paid: 1, accounts })
  const logistics = {
    hmxExpressId: carrier,
    expressNumber: '',
    expressPrice: 1,
    expressPayStatus: true,
    accounts,
    expressPayPrice: 0,
  }
  // Builds a bill whose lines refer to those of an earlier one, which marks it as a continuation.
  // The lines are copies, so changing a quantity leaves the source alone.
  const calling = (source: { lines: BillLine[]; kind: number }, side: BillLine['side']): TradeBill => ({
    ...sent,
    lines: source.lines.map((one) => ({
      ...one,
      id: '',
      side,
      callDocumentId: one.id,
      callDocumentType: String(source.kind),
    })),
  })
  const order = save(purchaseOrder, sent)
  command(order.id, audit)
  const half = { ...calling(order, 'in'), logistics }
  // Two of the four ordered pieces, so that as many remain for the receipt after the stop.
  half.lines[0].number = 2
  const first = save(receipt, half)

  stop(order)
  // Its line calls in no earlier bill, so this counts as new business.
  expect(() => save(receipt, { ...sent, logistics, lines: [{ ...lines[0], side: 'in' }] })).toThrow(refusal)
  const changed = save(receipt, { ...first, remark: '改' })
  command(changed.id, audit)
  // The order was saved without logistics, so this receipt names no carrier either.
  const rest = save(receipt, { ...half, logistics: null })
  command(rest.id, audit)
  command(save(purchaseReturn, calling(first, 'out')).id, audit)
})

test('a stopped goods can be returned in an exchange, but not be delivered', () => {
  const { addGoods, addPartner, save, setParameter } = createBusiness()
  // Neither goods has been bought, so the delivery needs negative stock, and the consent below as
  // well.
  setParameter('allow_negative_inventory', '1')
  const [stopped, current] = [addGoods('旧款', { disabledStatus: '2' }), addGoods('新款')]
  const partner = addPartner('客户')
  const exchange = (back: string, out: string) =>
    bill(partner, [line(back, 1, 5, { side: 'in' }), line(out, 1, 5)], { hmxOutStorehouseId: '1' })
  const consent = { negativeInventory: true }
  expect(() => save(salesExchange, exchange(current, stopped), consent)).toThrow('“旧款”已停用')
  save(salesExchange, exchange(stopped, current), consent)
})
