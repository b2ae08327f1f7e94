/*
 * Checks on four categories how search results become a tree and which texts find a category.
 */
import { expect, test } from 'vitest'
import { getTreeDataByMap, searchGoodsType, withAncestors } from './tree'

const list = [
  { id: '1', pid: '0', name: '自有' },
  { id: '2', pid: '1', name: '城西' },
  { id: '3', pid: '2', name: '冷库' },
  { id: '4', pid: '1', name: '城东', code: 'E1', pinyin: 'Cd' },
]
const fields = { name: 'name', code: 'code', pinyin: 'pinyin' }
/**
 * Only 冷库 matches. Its parent, id 2, is not among the results, so it becomes a top.
 */
const found = searchGoodsType(list, '冷', fields)

test('a found category is at the top of the tree, unless its ancestors are added', () => {
  expect(getTreeDataByMap(found, 'pid')).toEqual([{ record: list[2], children: [] }])
  expect(withAncestors(found, list, 'pid')).toEqual(list.slice(0, 3))
})

// The initials `Cd` are compared as stored, all capital and all small, so `cD` finds nothing. An
// empty text is part of every value.
test.each([
  ['cd', 1],
  ['CD', 1],
  ['cD', 0],
  ['E1', 1],
  ['e1', 0],
  ['', 4],
])('the search for "%s" finds %d categories', (text, count) =>
  expect(searchGoodsType(list, text, fields)).toHaveLength(count),
)
