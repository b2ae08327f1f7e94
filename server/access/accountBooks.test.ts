import { expect, test } from 'vitest'
import { findPicture } from '../core/files'
import { createBusiness, phoneOf, signUp } from '../testing'
import { createBook, currentBook } from './books'

const path = '/accountbookinfo/hmxAccountBook'

test('only the holder changes an account book, and not what its opening has fixed', async () => {
  const shop = createBusiness()
  const { book, user } = shop.call
  createBook('南店', user)
  const save = ({ ask }: ReturnType<typeof phoneOf>, changes: object) =>
    ask(`PUT ${path}/edit`, { ...book, ...changes })

  await expect(save(shop.hire(), { fax: '1' })).rejects.toThrow('账套持有人才能修改')
  await expect(save(phoneOf(signUp()), { fax: '1' })).rejects.toThrow('您不在该账套中')
  await expect(save(shop, { companyName: '南店' })).rejects.toThrow('公司名称已存在')
  await save(shop, { fax: '1', avatar: '', enableDate: '2000-01-01', opened: false })
  expect(currentBook()).toEqual({ ...book, fax: '1', avatar: '' })
})

test('a new account book has a warehouse and a place for money, and nothing of another book', async () => {
  const shop = createBusiness()
  const { id } = await shop.ask(`POST ${path}/add`, { companyName: '青禾' })
  const { ask } = phoneOf(shop.call.user, id)
  expect(await ask('GET /hmxStorehouse/hmxStorehouse/listNoPage')).toMatchObject([{ storehouseName: '默认仓库' }])
  expect(await ask('GET /hmxBank/hmxBank/listNoPage')).toMatchObject([{ bankName: '现金', defaultFlag: 1 }])
  const { sysConfigList } = await ask('GET /sysConfig/systemConfig/queryByHmxAccountBookId')
  expect(sysConfigList).toContainEqual(expect.objectContaining({ code: 'enable_price_tracking', value: '1' }))
})

test('a picture lives as long as the book that shows it, whichever book the user has chosen elsewhere', async () => {
  const shop = createBusiness()
  const { user } = shop.call
  const other = createBook('南店', user)
  const [here, there] = [phoneOf(user), phoneOf(user)]
  const use = 'POST /accountbookusing/hmxAccountBookUserUsing/updateByUserId'
  await here.ask(use, { accountBookId: shop.id })
  await there.ask(use, { accountBookId: other.id })

  const [goodsPicture, logo] = [await here.upload('GIF89a'), await there.upload('GIF89a')]
  await there.ask(`PUT ${path}/edit`, { ...shop.call.book, avatar: logo })
  await there.ask(`POST ${path}/exitAccountBook`, { hmxAccountBookId: other.id })

  const kept = [goodsPicture, currentBook().avatar!, logo].map((address) => Boolean(findPicture(address)))
  expect(kept).toEqual([true, true, false])
})
