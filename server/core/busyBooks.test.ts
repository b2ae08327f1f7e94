import { expect, test } from 'vitest'
import { hashPassword, users } from '../access/users'
import { createBusiness, phoneOf } from '../testing'
import { occupyBook } from './busyBooks'

test('an account book that another thread changes can be read, and all changes wait', async () => {
  const shop = createBusiness()
  users.change(shop.call.user.id, { password: await hashPassword('secret1'), accountBookId: shop.id })
  const partners = () => shop.ask('GET /hmxCompany/hmxCompany/listNoPage')

  async function changeWhileBusy(request: string, data = {}) {
    let goOn = () => {}
    const waitForRelease = () => new Promise<void>((resolve) => (goOn = resolve))
    const occupied = occupyBook(shop.id, 'readable', waitForRelease, () => 'result')
    const changing = shop.ask(request, data)
    await phoneOf().ask('POST /sys/login', { username: shop.call.user.phone, password: 'secret1' })
    expect(await partners()).toEqual([])
    goOn()
    expect(await occupied).toBe('result')
    await changing
  }

  await changeWhileBusy('POST /hmxCompany/hmxCompany/add', { companyName: '厂家' })
  const [{ id }] = await partners()
  await shop.ask('DELETE /hmxCompany/hmxCompany/delete', { id })
  await changeWhileBusy('POST /accountbookinfo/hmxAccountBook/exitAccountBook')
  await expect(partners()).rejects.toThrow('您不在该账套中')
})
