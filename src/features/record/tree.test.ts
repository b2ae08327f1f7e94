import { expect, test } from 'vitest'
import { getTreeDataByMap, searchGoodsType, withAncestors } from './tree'

const list = [
  { id: '1', pid: '0', name: '自有' },
  { id: '2', pid: '1', name: '城西' },
  { id: '3', pid: '2', name: '冷库' },
  { id: '4', pid: '1', name: '城东' },
]
const found = searchGoodsType(list, '冷', ['name'])

test('what a search finds stands at the top, or under its ancestors where they are kept', () => {
  expect(getTreeDataByMap(found, 'pid')).toEqual([{ record: list[2], children: [] }])
  expect(withAncestors(found, list, 'pid')).toEqual(list.slice(0, 3))
})
