import { existsSync } from 'node:fs'
import type { Menu } from '@rules/menus'
import { Refusal, Success, text, type Answer, type Call, type Route, type Routes } from '../core/api'
import { isBusy } from '../core/busyBooks'
import { fileInBook, sql, withinBackup, withinBook } from '../core/database'
import { moveToOtherThread } from '../core/longWork'
import { emptyBook, restoreBook, withBackup } from '../core/reset'
import { timeOf } from '../core/time'
import { createFirstRecords } from '../records/newBook'
import { registerUse } from '../records/recordsInUse'
import { changeBookState, currentBook, may } from './books'
import { noteOperation } from './operations'
import { isPassword } from './users'
import { inRequestTransaction } from './requestTransaction'

/** Requests to reset an account book, and to restore it from the backup made before. */

const path = '/sysConfig/systemReset'

const forOwner = (menu: Menu, answer: Answer): Route => ({
  access: 'book',
  right: ({ member }) => member.isLeader === 1 && may(member, menu, 'view'),
  answer,
})

/** Moves the work to another thread. A second reset does not wait, since it would replace the backup of the first. */
function startLongWork({ member }: Call): void {
  if (isBusy(member.hmxAccountBookId)) throw new Refusal('账套正在处理其他操作，请稍后再试')
  moveToOtherThread()
}

/** How much a book holds: 2 with bills, 1 with only goods or partners, else 0. */
const contentQuery = `SELECT max(2 * EXISTS (SELECT 1 FROM bill),
  EXISTS (SELECT 1 FROM goods UNION ALL SELECT 1 FROM partner)) AS content`

const contentIn = (row: unknown) => (row as { content: number }).content

function contentOfCopy(name: string): number {
  try {
    return withinBackup(fileInBook(name), (database) => contentIn(database.prepare(contentQuery).get()))
  } catch {
    // There is no copy, or it cannot be read.
    return 0
  }
}

/**
 * The copy for a later restore: the new one, unless the last one holds more. So a book that is reset twice in a row, as
 * when the first reply was lost, can still be restored.
 */
function bestCopy(newCopy: string): string {
  const { copyBeforeReset = newCopy } = currentBook()
  return contentOfCopy(copyBeforeReset) > contentIn(sql(contentQuery).get()) ? copyBeforeReset : newCopy
}

async function reset(call: Call) {
  if (!(await isPassword(call.user, text(call.data.password), call.address))) throw new Refusal('密码不正确！')
  startLongWork(call)
  noteOperation(call, { object: '账套', type: '重置' })
  const emptyAndRefill = (newCopy: string) =>
    // Without the token, because the owner may have signed out since.
    inRequestTransaction(Object.assign(call, { token: '' }), () => {
      const copyBeforeReset = bestCopy(newCopy)
      emptyBook()
      changeBookState({ copyBeforeReset })
      createFirstRecords(call.user.phone)
      return new Success('重置成功')
    })
  return withinBook(call.member.hmxAccountBookId, () => withBackup('before-reset', emptyAndRefill))
}

const hasNewBills = () => Boolean(sql('SELECT 1 FROM bill UNION ALL SELECT 1 FROM invoice LIMIT 1').get())

function restorableCopy(): string {
  const { copyBeforeReset } = currentBook()
  if (!copyBeforeReset) throw new Refusal('该账套没有重置过，无需恢复')
  if (hasNewBills()) throw new Refusal('系统重置后已有新开单据，不能恢复')
  return copyBeforeReset
}

// Employees and departments outlive a reset. As long as a restore can bring back bills that name them, they must stay.
for (const kind of ['handler', 'department'] as const)
  registerUse(kind, '重置前的单据', (id) => {
    const { copyBeforeReset } = currentBook()
    if (!copyBeforeReset || hasNewBills() || !existsSync(fileInBook(copyBeforeReset))) return false
    return withinBackup(fileInBook(copyBeforeReset), (database) =>
      Boolean(database.prepare(`SELECT 1 FROM bill WHERE ${kind} = ?`).get(id)),
    )
  })

/** When a copy was made. It need not be the one of the last reset. */
const timeOfCopy = (name: string) => timeOf(Number(/\d+/.exec(name)))

function restore(call: Call) {
  const copy = restorableCopy()
  startLongWork(call)
  noteOperation(call, { object: '账套', type: '恢复' })
  return restoreBook(copy, () =>
    inRequestTransaction(Object.assign(call, { token: '' }), () => {
      // The restored book has no trace of this request yet, by which a repetition could be recognised.
      changeBookState({})
      return new Success('恢复成功')
    }),
  )
}

export default {
  [`POST ${path}/setSystemReset`]: forOwner('系统重置', reset),
  [`GET ${path}/checkIfCanSystemRestored`]: forOwner('系统恢复', () => timeOfCopy(restorableCopy())),
  [`GET ${path}/systemRestored`]: forOwner('系统恢复', restore),
} satisfies Routes
