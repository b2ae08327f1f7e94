/*
 * Gives `pageOf` one reply together with the pages loaded before it, and checks which rows it adds
 * and whether loading ends there.
 */
import { expect, test } from 'vitest'
import { longList, pageOf, type Listed } from './paging'

/**
 * Exactly as long as the limit: 1000 rows are not fewer than 1000, so another request must follow.
 */
const long = Array.from({ length: longList }, (_, index) => index)

// Without any count, the first page sets the size: after [1, 2], a single row ends the list.
test.each<[string, Listed<number>, number[][], number[], boolean]>([
  ['a page among several', { records: [1, 2], pages: 2 }, [], [1, 2], false],
  ['the last page', { records: [3, 4], pages: 2 }, [[1, 2]], [3, 4], true],
  ['a plain list', [1, 2], [], [1, 2], true],
  ['a plain list that may have been cut', long, [], long, false],
  ['the same plain list again', long, [long], [], true],
  ['no result', null, [], [], true],
  ['a total that is not reached', { records: [1, 2], total: 3 }, [], [1, 2], false],
  ['a total that is reached', { records: [3], total: 3 }, [[1, 2]], [3], true],
  ['a full page without a count', { records: [3, 4] }, [[1, 2]], [3, 4], false],
  ['a short page without a count', { records: [3] }, [[1, 2]], [3], true],
  ['the same page again', { records: [1, 2] }, [[1, 2]], [], true],
])('reads %s', (_, result, before, rows, last) => expect(pageOf(result, before)).toEqual({ rows, last }))
