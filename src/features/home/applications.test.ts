/*
 * Checks the table of applications both ways: each path, without its leading slash, must be a
 * known page, and each bill kind's page must be listed.
 */
import { pages } from '@/pages'
import { billKinds } from '@rules/bill/kinds'
import { expect, test } from 'vitest'
import { areas } from './applications'

const paths = areas.flatMap(({ iconList }) => iconList.map(({ path }) => path))

test('every application leads to a page', () => {
  expect(paths.filter((path) => !pages.has(path.slice(1)))).toEqual([])
})

test('every kind of bill is begun from an application', () => {
  expect(Object.values(billKinds).filter(({ page }) => !paths.includes(page))).toEqual([])
})
