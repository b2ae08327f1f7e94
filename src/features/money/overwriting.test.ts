/*
 * Takes one bill through typing, allocation and reopening, and checks at each stage whether a
 * question appears.
 */
import { modal } from '@/platform/dialogs'
import { expect, test } from 'vitest'
import { nextTick, ref } from 'vue'
import { overwriting } from './overwriting'

test('only amounts that were typed since the bill was opened and allocated are overwritten after a question', async () => {
  const bill = ref({ amounts: [0, 0] })
  const { mayOverwrite, noteAllocation } = overwriting(bill, ({ amounts }) => amounts.slice())
  // Looks for the dialog before awaiting, since `mayOverwrite` opens it synchronously, then
  // answers it so that the promise settles.
  async function asks(): Promise<boolean> {
    const answer = mayOverwrite('是否继续？')
    const isAsked = Boolean(modal.value)
    modal.value?.answer(true)
    await answer
    return isAsked
  }
  expect(await asks()).toBe(false)
  bill.value.amounts[1] = 12
  expect(await asks()).toBe(true)
  noteAllocation()
  expect(await asks()).toBe(false)
  bill.value = { amounts: [5, 7] }
  // The watcher that notes the new amounts does not run during the assignment, hence the wait.
  await nextTick()
  expect(await asks()).toBe(false)
  bill.value.amounts[0] = 6
  expect(await asks()).toBe(true)
})
