/*
 * The rows edit the record between the start of the lookup and its end. Initials fill the code
 * only if name and code are both still what they were when the lookup began.
 */
import { expect, test } from 'vitest'
import { ref } from 'vue'
import { enterWithInitials } from './initials'
import type { MasterRecord } from './recordKind'

test.each([
  ['nothing', {}, { name: '红星', code: 'hx' }],
  ['the code', { code: 'H01' }, { name: '红星', code: 'H01' }],
  ['another record', { name: '东风', code: '' }, { name: '东风', code: '' }],
])('initials that come after the user has entered %s', async (_, later, expected) => {
  const record = ref<MasterRecord>({ name: '', code: '' })
  const filled = enterWithInitials(record, 'name', 'code')({ name: '红星', code: '' })
  record.value = { ...record.value, ...later }
  await filled
  expect(record.value).toEqual(expected)
})
