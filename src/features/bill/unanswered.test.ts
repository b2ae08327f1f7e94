/*
 * Keeps the advice in whereToLook in step with the tabs of the bill lists: a kind that no tab
 * lists must be named there, and a listed kind must not.
 */
import { costTabs } from '@/features/documents/finance'
import { domainTabs } from '@/features/documents/domains'
import { productionTabs } from '@/features/documents/production'
import { billKinds } from '@rules/bill/kinds'
import { expect, test } from 'vitest'
import { domains } from './domains'
import { whereToLook } from './unanswered'

test('the advice after a lost reply names every kind of bill that 单据查询 does not list, and no other', () => {
  const { sales, purchases, stock, adjustments } = domains
  const tabs = [
    ...[sales, purchases, stock, adjustments].flatMap(({ type }) => domainTabs(type, true)),
    ...productionTabs(undefined, true),
    ...costTabs(),
  ]
  const listed = new Set(tabs.flatMap(({ kinds }) => kinds.map(({ page }) => page)))
  // Takes the names between the opening bracket and 请, here 结算单, 转账单 and 盘点单. Kinds are then
  // matched by these endings.
  const exceptions = /（(.+?)请/.exec(whereToLook)![1].split(/、|和/)
  for (const { name, page } of Object.values(billKinds))
    expect([name, exceptions.some((ending) => name.endsWith(ending))]).toEqual([name, !listed.has(page)])
})
