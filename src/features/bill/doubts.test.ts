/*
 * Pins down the questions and notices about a source bill that is called into another bill. Each
 * case combines the kind of the receiving bill, the kind of the source and what is taken from it,
 * and compares the complete list of texts, so an extra or missing one fails. The first table
 * covers repeated goods, ended orders and a change of partner, the second the rebate.
 */
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { expect, test } from 'vitest'
import { doubtsAbout, rebateNotCalledIn, type CallInSource } from './doubts'

/**
 * The names match the types by position, so both lists must keep the same order.
 */
const [order, delivery, plan, picking, purchase] = [
  billTypes.salesOrder,
  billTypes.delivery,
  billTypes.plan,
  billTypes.picking,
  billTypes.purchaseOrder,
].map((type) => billKinds[type])

const calling = (callDocumentId: string) => ({ callDocumentId })
const box = { ...calling('b'), goodsName: '木箱' }
/**
 * Partner of the receiving bill and, by default, of the source too, so a question about changing
 * the partner arises only in cases that override `head`.
 */
const forWang = { hmxCompanyId: '1', hmxCompanyName: '老王' }
const called = (more: Partial<CallInSource> = {}): CallInSource => ({
  orderNumber: 'A1',
  head: forWang,
  lines: [calling('a')],
  ...more,
})

// The arguments are the receiving kind, the source kind, the lines already in the bill, the source
// and the expected questions. Of the waiting numbers X1, empty, X1 and OWN, only one X1 remains:
// blanks, duplicates and the bill's own number are dropped. A terminated order yields just the
// question about its end, even if `done` lists goods. Another customer matters only once the bill
// has lines.
test.each([
  ['the open lines of an order', delivery, order, [], called(), []],
  ['a second order of the same customer', delivery, order, [calling('b'), calling('')], called(), []],
  ['an order twice', delivery, order, [calling('a')], called(), ['销售订单A1已调入本单，商品会重复。']],
  [
    'lines that a saved delivery has called in',
    delivery,
    order,
    [],
    called({ waiting: ['X1', '', 'X1', 'OWN'] }),
    ['待审核的销售出库单X1已有这些商品，会重复。'],
  ],
  [
    'fully executed lines',
    delivery,
    order,
    [],
    called({ done: ['钉子', '螺丝'] }),
    ['钉子、螺丝已调用过，会按原数量再次调入。'],
  ],
  [
    'an order that was terminated',
    delivery,
    order,
    [],
    called({ ended: '已终止', done: ['钉子'] }),
    ['销售订单A1已终止，调入后本单不能审核。'],
  ],
  ['a terminated order that is merely copied', order, order, [], called({ ended: '已终止' }), []],
  ['a plan, which a picking does not execute', picking, plan, [], called({ waiting: ['X1'], done: ['钉子'] }), []],
  [
    'a plan for which materials were picked',
    picking,
    plan,
    [],
    called({ picked: [box, box] }),
    ['木箱已有领料单但还未完工，会按全部未完工数量再次领料。'],
  ],
  [
    'an order of which goods are planned already',
    plan,
    order,
    [],
    called({ planned: ['木箱', '木箱'] }),
    ['木箱已有生产计划、采购订单或已出库，会按订购数量再次调入。'],
  ],
  [
    'an order of which goods are bought already',
    purchase,
    order,
    [],
    called({ planned: ['木箱'] }),
    ['木箱已有生产计划、采购订单或已出库，会按订购数量再次调入。'],
  ],
  [
    'a second order, of another customer',
    delivery,
    order,
    [calling('b')],
    called({ head: { hmxCompanyId: '2', hmxCompanyName: '老李' } }),
    ['往来单位会由老王改为老李，本单已有的商品也记在其名下。'],
  ],
  [
    'the first order of another customer',
    delivery,
    order,
    [],
    called({ head: { hmxCompanyId: '2', hmxCompanyName: '老李' } }),
    [],
  ],
  [
    'a transfer, which has no partner',
    delivery,
    billKinds[billTypes.transfer],
    [calling('b')],
    called({ head: {} }),
    [],
  ],
])('questions before calling in %s', (_case, kind, source, lines, taken, doubts) =>
  expect(doubtsAbout({ ...forWang, orderNumber: 'OWN', lines }, kind, source, [taken])).toEqual(doubts),
)

// A `rebateLeft` of 0 differs from a missing one: with a rebate of 10, an order called into a
// delivery gives no notice for 0, but reports 10 if the field is absent. When a delivery is copied
// into an order, the whole 10 is reported despite a 0.
test.each([
  ['what is left of it by an order', delivery, order, { rebate: 10, rebateLeft: 4 }, ['销售订单A1还有4元优惠']],
  ['nothing of a used one', delivery, order, { rebate: 10, rebateLeft: 0 }, []],
  ['the whole, if the server does not tell what is left', delivery, order, { rebate: 10 }, ['销售订单A1还有10元优惠']],
  [
    'the whole of a bill that is merely copied',
    order,
    delivery,
    { rebate: 10, rebateLeft: 0 },
    ['销售出库单A1优惠10元'],
  ],
  ['the whole of an order that is planned', plan, order, { rebate: 10 }, ['销售订单A1优惠10元']],
  ['nothing of a supplier to a customer', delivery, billKinds[billTypes.receipt], { rebate: 10 }, []],
])('of a rebate, the user is told %s', (_case, kind, source, rebates, notice) =>
  expect(rebateNotCalledIn(kind, source, called(rebates))).toEqual(notice),
)
