/*
 * Checks how ticks spread between operations, menus and groups. Each case builds menus from short
 * texts, lets the functions change them in place, and reads the ticks back as text, where capitals
 * again mean ticked.
 */
import { expect, test } from 'vitest'
import { changeOperation, changeSelected, parentFollowSubs, topMenus, type Menu } from './tree'

/** A menu with operations. Those whose code is written in capitals are ticked. */
const menu = (menuId: string, parentId: string, description: string, codes = ''): Menu => ({
  menuId,
  parentId,
  description,
  selected: true,
  permissions: codes
    .split(' ')
    .filter(Boolean)
    .map((code) => ({ id: code, permCode: code.toLowerCase(), description: '', selected: code < 'a' })),
})
const codesOf = ({ permissions }: Menu) =>
  permissions!.map(({ permCode, selected }) => (selected ? permCode.toUpperCase() : permCode)).join(' ')

// Ticking print also ticks view, and removing view clears the rest. The menu itself is ticked only
// when no operation is left unticked.
test.each([
  ['view edit print', 2, 'VIEW edit PRINT', false],
  ['view edit print', 0, 'VIEW edit print', false],
  ['VIEW EDIT print', 2, 'VIEW EDIT PRINT', true],
  ['VIEW EDIT PRINT', 1, 'VIEW edit PRINT', false],
  ['VIEW EDIT PRINT', 0, 'view edit print', false],
])('a tap in "%s" on operation %i results in "%s"', (before, tapped, after, allTicked) => {
  const sales = menu('2', '1', '销售出库', before)
  changeOperation(sales, sales.permissions![tapped])
  expect([codesOf(sales), sales.selected]).toEqual([after, allTicked])
})

test('a group is ticked if all its menus are, and a tap on it also ticks the navigation menu of its name', () => {
  // Each menu starts as selected, so a false below proves that the tick was recalculated. Menus
  // without operations and groups without menus count as fully ticked.
  const menus = [
    ...[menu('1', '0', '销售'), menu('2', '1', '销售出库', 'VIEW edit'), menu('3', '1', '无操作')],
    ...[menu('4', '0', '导航设置'), menu('5', '4', '销售', 'view'), menu('6', '4', '采购', 'view')],
    menu('7', '0', '空的'),
  ]
  const groups = topMenus(menus)
  // This has to run before the first tap, which would otherwise find the group ticked and clear
  // it.
  parentFollowSubs(groups, menus)
  expect(menus.map(({ checked }) => checked).join()).toBe('false,false,true,false,false,false,true')

  changeSelected(groups[0], menus)
  // The navigation menu 销售 follows the group of its name, while 采购 beside it stays unticked.
  expect([1, 4, 5].map((place) => codesOf(menus[place]))).toEqual(['VIEW EDIT', 'VIEW', 'view'])
  changeSelected(groups[0], menus)
  expect([1, 4].map((place) => codesOf(menus[place]))).toEqual(['view edit', 'view'])
})
