import type { Menu } from '@rules/menus'
import { Refusal, Success, text, type Answer, type Call, type Route, type Routes } from '../core/api'
import { sql, withinBook } from '../core/database'
import { emptyBook, restoreBook, withBackup } from '../core/reset'
import { createFirstRecords } from '../records/newBook'
import { changeBookState, currentBook, may } from './books'
import { logOperation, noteOperation } from './operations'
import { isPassword } from './users'
import { inRequestTransaction } from './requestTransaction'

/** Requests to reset an account book, and to restore it from the backup made before. */

const path = '/sysConfig/systemReset'

/** Access `member`, so that these do not wait for a reset that is still running: a second one is refused. */
const forOwner = (menu: Menu, answer: Answer): Route => ({
  access: 'member',
  right: ({ member }) => member.isLeader === 1 && may(member, menu, 'view'),
  answer,
})

async function reset(call: Call) {
  if (!(await isPassword(call.user, text(call.data.password)))) throw new Refusal('密码不正确！')
  noteOperation(call, { object: '账套', type: '重置' })
  const emptyAndRefill = (copyBeforeReset: string) =>
    // Without the token, because the owner may have signed out since.
    inRequestTransaction({ ...call, token: '' }, () => {
      emptyBook()
      changeBookState({ copyBeforeReset })
      createFirstRecords(call.user.phone)
      return new Success('重置成功')
    })
  return withinBook(call.member.hmxAccountBookId, () => withBackup('before-reset', emptyAndRefill))
}

function restorableCopy(): string {
  const { copyBeforeReset } = currentBook()
  if (!copyBeforeReset) throw new Refusal('该账套没有重置过，无需恢复')
  if (sql('SELECT 1 FROM bill LIMIT 1').get()) throw new Refusal('系统重置后已有新开单据，不能恢复')
  return copyBeforeReset
}

const restore = (call: Call) =>
  restoreBook(restorableCopy(), () => {
    noteOperation(call, { object: '账套', type: '恢复' })
    logOperation(call)
    return new Success('恢复成功')
  })

export default {
  [`POST ${path}/setSystemReset`]: forOwner('系统重置', reset),
  [`GET ${path}/checkIfCanSystemRestored`]: forOwner('系统恢复', () => Boolean(restorableCopy())),
  [`GET ${path}/systemRestored`]: forOwner('系统恢复', restore),
} satisfies Routes
