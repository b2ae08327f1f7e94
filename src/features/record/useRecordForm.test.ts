/*
 * Checks what `startAnew` does with unsaved input when the user closes the question and when he
 * declines to save.
 */
import { dismissDialog, modal } from '@/platform/dialogs'
import { expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { useRecordForm } from './useRecordForm'

test('a new record is discarded if the user does not save it, but not if the back key closes the question', async () => {
  vi.stubGlobal('addEventListener', () => undefined)
  const record = ref<{ id?: string; name?: string }>({ name: '五金店' })
  const { startAnew } = effectScope().run(() =>
    useRecordForm<{ id?: string; name?: string }>(record, {
      rights: { menu: '往来单位' },
      blank: () => ({}),
      hasInput: ({ name }) => Boolean(name),
      validate: () => true,
      send: () => Promise.reject(new Error('It is not saved.')),
      announce: () => undefined,
    }),
  )!
  // `startAnew` runs without a pause up to its question, so the dialog can be dismissed before the
  // promise is awaited.
  const asked = startAnew()
  dismissDialog()
  await asked
  expect(record.value).toEqual({ name: '五金店' })

  // False stands for 不保存: nothing is sent, and `blank` replaces the record.
  const askedAgain = startAnew()
  modal.value!.answer(false)
  await askedAgain
  expect(record.value).toEqual({})
})
