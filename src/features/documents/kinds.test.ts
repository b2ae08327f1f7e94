/*
 * Checks that each kind of bill can be reached from some document tab, apart from a fixed list of
 * exceptions. A new kind without a list makes the test fail until it gets a tab or is added to the
 * exceptions.
 */
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { expect, test } from 'vitest'
import { domains } from '@/features/bill/domains'
import { domainTabs } from './domains'
import { costTabs, invoiceTabs } from './finance'
import { productionTabs } from './production'

const { sales, purchases, stock, adjustments } = domains
const tabs = [
  ...[sales, purchases, stock, adjustments].flatMap(({ type }) => domainTabs(type, true)),
  ...productionTabs(undefined, true),
  ...costTabs(),
  ...invoiceTabs(),
]

/** These are found in statements, cash reports and the stock reports instead. */
const withoutList = [
  billTypes.collection,
  billTypes.payment,
  billTypes.carrierCollection,
  billTypes.carrierPayment,
  billTypes.freight,
  billTypes.accountTransfer,
]

test('every kind of bill is found in a list of documents', () => {
  // Kinds are matched by page, so kinds that share a page count as found together.
  const pages = new Set(tabs.flatMap(({ kinds }) => kinds.map(({ page }) => page)))
  const missing = Object.values(billKinds).filter(({ page }) => !pages.has(page))
  // toEqual also compares the order, so withoutList must follow the order of
  // Object.values(billKinds).
  expect(missing.map(({ type }) => type)).toEqual(withoutList)
})
