/*
 * Checks who may add, change and remove employees and roles, and what becomes of a user's account,
 * name and bills when he leaves, is removed or comes back. Requests are sent as one of the
 * persons, and the stored members and users are then mostly read directly. The permission tests
 * use a shop that is opened anew before each test, while tests with bills or partners set up a
 * business with createBusiness. send gives the message of a reply, refused or not, whereas ask
 * rejects on a refusal.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { beforeEach, expect, test } from 'vitest'
import { addMember, createBook, members, roles } from './books'
import { enterBook, openDatabase } from '../core/database'
import type { Permissions } from '@rules/menus'
import { departments } from './departments'
import { hashPassword, isPassword, users } from './users'
import { bill, createBusiness, line, phoneOf } from '../testing'

/**
 * Hashed once for all sign-ups, so everyone made by signUp has the password secret1.
 */
const password = await hashPassword('secret1')
/**
 * The phone number doubles as the name, which is why staffBeyondOwn expects a phone number in the
 * place of a name.
 */
const signUp = (phone: string) => users.add({ phone, realname: phone, password })

/**
 * An account book with its owner ("holder"), a manager with permissions for staff and roles, a salesperson, and a
 * deputy with the administrator role. The stranger has another account book.
 */
function openShop() {
  openDatabase()
  // The position in this list is the last digit of the phone number, so 2 is the seller and 4 the
  // deputy. staffBeyondOwn takes the same digit.
  const [holder, manager, seller, stranger, deputy] = [0, 1, 2, 3, 4].map((end) => signUp(`1380000000${end}`))
  const { id: hmxAccountBookId } = createBook('青禾', holder)
  createBook('别家', stranger)
  // Has to come before the roles and members are added, since they go into the book entered here.
  enterBook(hmxAccountBookId)
  const role = (roleName: string, permissions: Permissions) => roles.add({ roleName, roleCode: '', permissions }).id
  const looking = { 销售订单: ['view'] }
  // Includes looking but lacks enter for 销售订单. That one permission puts the seller's role beyond
  // the manager's own.
  const managing = { ...looking, 员工信息: ['view', 'enter', 'edit', 'delete'], 权限设置: ['view', 'edit'] }
  const sells = role('业务员', { 销售订单: ['view', 'enter'] })
  addMember(manager, { userRoleId: role('人事', managing) })
  addMember(seller, { userRoleId: sells })
  // Nothing here adds this role: it comes with the book from createBook.
  const admin = roles.first({ roleCode: 'admin' })!.id
  addMember(deputy, { userRoleId: admin })
  return {
    hmxAccountBookId,
    users: { holder, manager, seller, stranger, deputy },
    roles: { admin, sells, looks: role('查看', looking) },
  }
}

type Shop = ReturnType<typeof openShop>
type Person = keyof Shop['users']
let shop: Shop
// A fresh shop for each test lets every case change or delete members without affecting the next.
// void keeps the hook from returning a value, as Vitest would treat a returned function as
// cleanup.
beforeEach(() => void (shop = openShop()))

/** Sends a request, and returns the message of the reply. */
const send = async (who: Person, call: string, data: object) =>
  (await phoneOf(shop.users[who], shop.hmxAccountBookId).send(call, data)).message

const addStaff = 'POST /dept/hmxAccountBookDept/addAccountBookUser'
const editStaff = 'POST /dept/hmxAccountBookDept/editAccountBookUser'
const setLogin = 'POST /dept/hmxAccountBookDept/editAccountBookUserStatus'
const removeStaff = 'POST /dept/hmxAccountBookDept/delAccountBookUser'
/**
 * Has no role, so cases that should succeed add one. The password differs from secret1, which lets
 * a test see which of the two an account has kept.
 */
const newcomer = { realname: '新人', phone: '13900000000', password: 'secret2' }

const noPermission = '没有权限！'
const ownerIsFixed = '账套持有人的角色和状态不能更改'
const staffBeyondOwn = (end: number) => `“1380000000${end}”的权限超出了您自己的权限，请由管理员操作`
const roleBeyondOwn = (role: string) => `角色“${role}”的权限超出了您自己的权限`

// The data are functions because this table is built before beforeEach has run, when shop has no
// ids yet.
test.each<[who: Person, call: string, data: (shop: Shop) => object, answer: string]>([
  ['seller', addStaff, () => newcomer, noPermission],
  ['seller', editStaff, ({ users }) => ({ id: users.seller.id, realname: '我' }), noPermission],
  ['seller', setLogin, ({ users }) => ({ hmxSysUserId: users.manager.id, isAllowLogin: 0 }), noPermission],
  ['seller', removeStaff, ({ users }) => ({ id: users.manager.id }), noPermission],
  [
    'seller',
    'POST /dept/hmxAccountBookDept/batchEditUserDept',
    ({ users }) => ({ userIds: [users.seller.id] }),
    noPermission,
  ],
  ['seller', 'POST /dept/hmxAccountBookDept/add', () => ({ deptName: '新部门' }), noPermission],
  ['seller', 'POST /post/hmxAccountBookPost/addPost', () => ({ name: '新岗位' }), noPermission],
  ['seller', 'POST /role/hmxAccountBookRole/add', () => ({ roleName: '新角色' }), noPermission],
  ['stranger', addStaff, () => newcomer, '您不在该账套中，请重新选择账套'],

  ['manager', addStaff, () => newcomer, '请选择角色'],
  ['manager', addStaff, ({ roles }) => ({ ...newcomer, userRoleId: roles.looks }), '新增成功'],
  ['manager', addStaff, ({ roles }) => ({ ...newcomer, userRoleId: roles.sells }), roleBeyondOwn('业务员')],
  [
    'manager',
    editStaff,
    ({ users, roles }) => ({ id: users.manager.id, realname: '我', userRoleId: roles.admin }),
    roleBeyondOwn('管理员'),
  ],
  [
    'manager',
    editStaff,
    ({ users, roles }) => ({ id: users.seller.id, realname: '他', userRoleId: roles.sells }),
    staffBeyondOwn(2),
  ],
  ['manager', setLogin, ({ users }) => ({ hmxSysUserId: users.seller.id, isAllowLogin: 0 }), staffBeyondOwn(2)],
  ['manager', editStaff, ({ users }) => ({ id: users.manager.id, realname: '我' }), '保存成功'],
  ['manager', editStaff, ({ users }) => ({ id: users.stranger.id, realname: '他' }), '该员工不存在或已删除'],
  [
    'manager',
    'PUT /role/hmxAccountBookRole/edit',
    ({ roles }) => ({ id: roles.sells, roleName: '新' }),
    roleBeyondOwn('业务员'),
  ],
  ['manager', 'POST /role/hmxAccountBookRole/delete', ({ roles }) => ({ id: roles.looks }), '删除成功'],

  ['manager', editStaff, ({ users }) => ({ id: users.holder.id, realname: '他', isResign: '1' }), ownerIsFixed],
  [
    'manager',
    editStaff,
    ({ users, roles }) => ({ id: users.holder.id, realname: '他', userRoleId: roles.looks }),
    ownerIsFixed,
  ],
  ['manager', setLogin, ({ users }) => ({ hmxSysUserId: users.holder.id, isAllowLogin: 0 }), ownerIsFixed],
  ['manager', removeStaff, ({ users }) => ({ id: users.deputy.id }), staffBeyondOwn(4)],
  ['manager', setLogin, ({ users }) => ({ hmxSysUserId: users.deputy.id, isAllowLogin: 0 }), staffBeyondOwn(4)],
  ['holder', removeStaff, ({ users }) => ({ id: users.deputy.id }), '删除成功'],
  ['holder', removeStaff, ({ users }) => ({ id: `${users.seller.id},${users.holder.id}` }), '不能删除账套持有人'],
  [
    'holder',
    'POST /role/hmxAccountBookRole/delete',
    ({ roles }) => ({ id: roles.admin }),
    '有员工正在使用这个角色，不能删除',
  ],
])('%s: %s', async (who, call, data, answer) => {
  const before = members.find({})
  expect(await send(who, call, data(shop))).toBe(answer)
  // A refusal must not leave half a change behind. When the holder removes the seller together
  // with himself, the seller comes first in the list and must still be there afterwards.
  if (!answer.endsWith('成功')) expect(members.find({})).toEqual(before)
})

test('a new employee who already has an account keeps it and its password', async () => {
  const { id, phone } = shop.users.stranger
  // The number is the stranger's, so addStaff finds his account and ignores the password secret2.
  // Only the new member gets the name 新人.
  await send('manager', addStaff, { ...newcomer, phone, userRoleId: shop.roles.looks })
  expect(members.first({ userId: id })).toMatchObject({ realname: '新人' })
  expect(await isPassword(users.get(id)!, 'secret1')).toBe(true)
})

test('a disabled member has no current account book any more, so that the application signs him out', async () => {
  // Makes the shop the seller's current book, so that the first request has something to report
  // and the empty answer later is due to the disabled login.
  const { id } = users.change(shop.users.seller.id, { accountBookId: shop.hmxAccountBookId })
  const inUse = () => phoneOf({ id }).ask(`GET /accountbookusing/hmxAccountBookUserUsing/getByUserId/${id}`)
  expect(await inUse()).toEqual({ accountBookId: shop.hmxAccountBookId })
  await send('holder', setLogin, { hmxSysUserId: id, isAllowLogin: 0 })
  expect(await inUse()).toEqual({ accountBookId: '' })
})

test('an employee who is the handler of a bill or partner cannot be deleted', async () => {
  const { ask, hire, save, addPartner, addGoods } = createBusiness()
  // The first becomes handler of a bill, the last handler of a partner, and the middle one of
  // nothing. So each place of use shows its own message, and the middle one shows that deletion
  // otherwise works.
  const [buyer, unused, seller] = [hire().user.id, hire().user.id, hire().user.id]
  save(
    billTypes.receipt,
    bill(addPartner('厂家'), [line(addGoods('钉子'), 5, 2, { side: 'in' })], { sysUserId: buyer }),
  )
  addPartner('客户', { sysUserId: seller })
  await expect(ask(removeStaff, { id: seller })).rejects.toThrow('已在往来单位中使用')
  await expect(ask(removeStaff, { id: buyer })).rejects.toThrow('已在单据中使用')
  await ask(removeStaff, { id: unused })
  expect([buyer, unused].filter((userId) => members.first({ userId }))).toEqual([buyer])
})

test('bills keep the name of a user who has deleted his account, and he can be added again', async () => {
  const { ask, hire, save, command, addPartner, addGoods } = createBusiness()
  const { user, ask: asBuyer } = hire()
  const { phone } = users.change(user.id, { password })
  const sent = bill(addPartner('厂家'), [line(addGoods('钉子'), 5, 2, { side: 'in' })], { sysUserId: user.id })
  const { id } = save(billTypes.receipt, sent)
  // Leaving the book this way also deletes the user's account, as the next line confirms.
  await asBuyer('POST /accountbookinfo/hmxAccountBook/exitAccountBook', { isAllowLogin: 0 })
  expect(users.get(user.id)).toBeUndefined()
  // The bill is audited after its handler's account is gone, so auditing must not depend on the
  // user record. The member stays behind, with an empty phone and isResign 1.
  command(id, commandCodes.audit)
  const { buyOrderPage } = await ask('GET /hmxBuyOrder/hmxBuyOrder/getBuyOrderById', { id })
  expect(buyOrderPage.sysUserId_dictText).toBe('员工')
  expect(members.first({ userId: user.id })).toMatchObject({ phone: '', isResign: 1 })

  // Another name is accepted for this number because the account is gone: users.first finds
  // nothing, so addStaff makes a new account and a second member. The list then holds both 员工 and
  // 新人.
  await ask(addStaff, { ...newcomer, phone, userRoleId: roles.first({ roleCode: 'admin' })!.id })
  expect(members.find().map(({ realname }) => realname)).toEqual(['测试', '员工', '新人'])
})

test('the phone number of an employee who has left gives his bills and his password to nobody else, but lets him return', async () => {
  const { seller } = shop.users
  await send('holder', editStaff, { id: seller.id, realname: '老王', isResign: '1' })
  const before = members.find({})
  // Carries the name 新人, while the former employee with this number is 老王. The role is the one he
  // already had, so the name is the only reason for the refusal.
  const sent = { ...newcomer, phone: seller.phone, userRoleId: shop.roles.sells }
  expect(await send('holder', addStaff, sent)).toContain('离职员工“老王”')
  expect(members.find({})).toEqual(before)

  // With his own name, the existing member is changed instead of a second one being added. The
  // request has no isResign, so the default 0 from addStaff takes effect.
  await send('holder', addStaff, { ...sent, realname: '老王' })
  expect(members.first({ userId: seller.id })).toMatchObject({ realname: '老王', isResign: 0 })
})

test('a department that is used in a bill cannot be deleted', async () => {
  const { ask, save, addGoods } = createBusiness()
  // Neither department has members, so the refusal for the first one comes from the bill alone,
  // through isInUse in the holds function of departments.
  const [named, unused] = ['车间', '门店'].map((deptName) => departments.add({ parentId: '0', deptName }).id)
  const finishedGoods = { ...bill('', [line(addGoods('钉子'), 5, 2, { side: 'in' })]), department: named }
  save(billTypes.finishedGoods, finishedGoods)
  const remove = (id: string) => ask('POST /dept/hmxAccountBookDept/delete', { id })
  await expect(remove(named)).rejects.toThrow('不允许删除')
  await remove(unused)
  expect(departments.ids({})).toEqual([named])
})

test('an editor that was open since before does not give an employee his former role back', async () => {
  const { users, roles, hmxAccountBookId } = shop
  const { ask } = phoneOf(users.holder, hmxAccountBookId)
  // Reads the seller as the employee list shows him, with user id and revision, so that the result
  // can be sent back whole as an editor does.
  const find = async () =>
    (await ask('GET /dept/hmxAccountBookDept/getDeptUsers')).records.find(
      ({ id }: { id: string }) => id === users.seller.id,
    )
  const shown = await find()
  // This save makes shown outdated. shown still has the role sells, which the next save would
  // bring back if it were accepted.
  await ask(editStaff, { ...shown, userRoleId: roles.looks })
  await expect(ask(editStaff, { ...shown, backup: '周末休息' })).rejects.toThrow('已被他人修改')
  const again = await find()
  // Both saves start from the same reading, so the second one carries an old revision. It is
  // accepted because its draft is that of the save before, as when somebody saves again after the
  // first reply was lost.
  for (const backup of ['周末', '周末休息']) await ask(editStaff, { ...again, draft: 'lost reply', backup })
  expect(await find()).toMatchObject({ userRoleId: roles.looks, backup: '周末休息' })
})
