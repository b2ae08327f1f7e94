/*
 * Checks the report catalogue in both directions: its paths against the pages, and the permission
 * menus against its entries.
 */
import { pages } from '@/pages'
import { menuGroups } from '@rules/menus'
import { expect, test } from 'vitest'
import { reportGroups } from './catalogue'

const entries = reportGroups.flatMap((group) => group.entries)

test('every report leads to a page', () => {
  // The keys of `pages` have no leading slash, so it is cut off.
  expect(entries.filter(({ path }) => !pages.has(path.slice(1)))).toEqual([])
})

test('every permission menu for a report belongs to an entry', () => {
  // Only menu groups whose name ends in 报表 are compared.
  const menus = Object.entries(menuGroups).flatMap(([group, menus]) => (/报表$/.test(group) ? Object.keys(menus) : []))
  const opened: string[] = entries.flatMap(({ menu }) => menu)
  expect(menus.filter((menu) => !opened.includes(menu))).toEqual([])
})
