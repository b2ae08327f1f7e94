/*
 * Checks the search through groups of colours or sizes, and the "select all" switch with hidden
 * and locked entries.
 */
import { expect, test } from 'vitest'
import { searchAttributes, toggleAll, type AttributeTab } from './attributes'

const tab = (text: string, ...children: string[]): AttributeTab => ({
  id: text,
  text,
  children: children.map((name) => ({ id: name, text: name })),
})

// '深' occurs in the name of the first group, so 藏青 stays although it lacks the character. '灰'
// occurs in neither group name, so each group shrinks to its matching entry.
test.each([
  [
    '',
    [
      ['深色', '藏青', '深灰'],
      ['浅色', '浅灰', '本白'],
    ],
  ],
  ['深', [['深色', '藏青', '深灰']]],
  [
    '灰',
    [
      ['深色', '深灰'],
      ['浅色', '浅灰'],
    ],
  ],
  ['红', []],
])('a search for "%s" finds whole groups by their names, and single entries by theirs', (wanted, left) => {
  const tabs = [tab('深色', '藏青', '深灰'), tab('浅色', '浅灰', '本白')]
  expect(
    searchAttributes(tabs, wanted).map(({ text, children }) => [text, ...children.map((one) => one.text)]),
  ).toEqual(left)
})

/**
 * '9' lies outside the group and so survives clearing. '4' is in the group but hidden by the
 * search, and is cleared along with the shown entries.
 */
const group = ['1', '2', '3', '4']
test.each([
  {
    case: 'missing entries are added at the end',
    chosen: ['9', '2'],
    shown: group,
    locked: [],
    then: ['9', '2', '1', '3', '4'],
  },
  {
    case: 'entries that a search hides are not added',
    chosen: ['3', '4'],
    shown: ['1', '2'],
    locked: [],
    then: ['3', '4', '1', '2'],
  },
  {
    case: 'if all shown entries are selected, the whole group is cleared',
    chosen: ['9', '1', '2', '4'],
    shown: ['1', '2'],
    locked: [],
    then: ['9'],
  },
  { case: 'locked entries stay selected', chosen: ['1', '2', '3', '4'], shown: group, locked: ['2'], then: ['2'] },
])('"select all": $case', ({ chosen, shown, locked, then }) => {
  expect(toggleAll(chosen, shown, group, locked)).toEqual(then)
})
