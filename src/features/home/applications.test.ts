import { pages } from '@/pages'
import { expect, test } from 'vitest'
import { areas } from './applications'

test('every application leads to a page', () => {
  const applications = areas.flatMap(({ iconList }) => iconList)
  expect(applications.filter(({ path }) => !pages.has(path.slice(1)))).toEqual([])
})
