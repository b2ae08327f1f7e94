/*
 * The rows cover the edges of the pattern table: an anchored path does not match a longer one,
 * `materialCodeAdd` wins over the shorter `materialCode`, and an unmatched or missing path gives
 * the plain event.
 */
import { expect, test } from 'vitest'
import { partnerEvent } from './partnerEvent'

test.each([
  ['pages/paymentBills/billCollectionSettlement', 'selectCompany-skjsd'],
  ['pages/paymentBills/billCollectionSettlementList', 'selectCompany'],
  ['pages/salesBills/salesDelivery/salesDelivery', 'selectCompany-xsckd'],
  ['pages/materialCode/materialCodeAdd', 'selectCompany-khwlbmxz'],
  ['pages/materialCode/materialCode', 'selectCompany-khwlbm'],
  ['pages/baobiao/AgencyDateilsToDo', 'selectCompany-djcx'],
  ['pages/baobiao/SalesOrderDetails', 'selectCompany'],
  [undefined, 'selectCompany'],
])('the partner picker answers the page %s with the event %s', (path, event) => expect(partnerEvent(path)).toBe(event))
