/*
 * Holds an account book busy by hand and checks what requests to it do meanwhile: a change waits,
 * a system reset is refused, and login and reading are answered. The helper runs for adding a
 * record and then for leaving the book, and each change may show its effect only after the
 * release.
 */
import { expect, test } from 'vitest'
import { hashPassword, users } from '../access/users'
import { createBusiness, phoneOf } from '../testing'
import { occupyBook } from './busyBooks'

test('an account book that another thread changes can be read, and all changes wait', async () => {
  const [shop, password] = [createBusiness(), 'secret1']
  users.change(shop.call.user.id, { password: await hashPassword(password), accountBookId: shop.id })
  const partners = () => shop.ask('GET /hmxCompany/hmxCompany/listNoPage')

  async function changeWhileBusy(request: string, data = {}) {
    let goOn = () => {}
    // With the book free, `occupyBook` calls this before its first await, so `goOn` already holds
    // the resolver when it is needed.
    const waitForRelease = () => new Promise<void>((resolve) => (goOn = resolve))
    const occupied = occupyBook(shop.id, waitForRelease)
    const changing = shop.ask(request, data)
    await expect(shop.ask('POST /sysConfig/systemReset/setSystemReset', { password })).rejects.toThrow('请稍后再试')
    await phoneOf().ask('POST /sys/login', { username: shop.call.user.phone, password })
    expect(await partners()).toEqual([])
    goOn()
    await occupied
    await changing
  }

  await changeWhileBusy('POST /hmxCompany/hmxCompany/add', { companyName: '厂家' })
  const [{ id }] = await partners()
  // The helper expects an empty list while the book is busy, so the added record has to go before
  // the second run.
  await shop.ask('DELETE /hmxCompany/hmxCompany/delete', { id })
  await changeWhileBusy('POST /accountbookinfo/hmxAccountBook/exitAccountBook')
  await expect(partners()).rejects.toThrow('您不在该账套中')
})
