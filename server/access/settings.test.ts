/*
 * Tests the rights of roles, system parameters, display settings, the operation log and the shop
 * address, mainly through requests. `createBusiness` provides the owner of a new account book, and
 * `hire` adds a member whose role has the given rights. One of them sends a change, and the test
 * then reads the result from `roles` or with a further request. Conflicts are provoked by sending
 * back a state that was read before somebody else's change.
 */
import { expect, test } from 'vitest'
import { qrPicture } from '../services/qrCode'
import { createBusiness } from '../testing'
import { roles } from './books'
import type { Permissions } from '@rules/menus'
import { treeOf } from './permissionTree'

const role = '/role/hmxAccountBookRole'
/**
 * The owner and hired members both fit this type, so the helpers below can act for either.
 */
type Phone = Pick<ReturnType<typeof createBusiness>, 'ask'>

/**
 * Leaves out `allStorehouses`, so the server has to judge by the ticks: a role that was open to
 * all warehouses stays so if every one is ticked, while a limited role stays limited. It sends no
 * `revision` either, so these saves do not show which state they are based on.
 */
const grant = ({ ask }: Phone, roleId: string, rights: Permissions, warehouses = ['1', '2']) =>
  ask(`POST ${role}/updatePerms`, {
    ...treeOf(rights),
    roleId,
    roleStorehouses: warehouses.map((hmxStorehouseId) => ({ hmxStorehouseId })),
  })

test('changed permissions of a role apply at once, and are shown in its tree', async () => {
  const shop = createBusiness()
  const clerk = shop.hire({})
  const roleId = clerk.member.userRoleId
  const addPartner = () => clerk.ask('POST /hmxCompany/hmxCompany/add', { companyName: '客户' })
  await expect(addPartner()).rejects.toThrow('没有权限')

  const rights = { 往来单位: ['view', 'enter'], 补录单据: ['view'] }
  // The single `delete` for 商品信息 is sent but not kept: the clerk's own rights and the tree below
  // both match `rights` without it.
  await grant(shop, roleId, { ...rights, 商品信息: ['delete'] }, ['2'])
  await addPartner()
  expect(await clerk.ask('GET /accountbookusing/hmxAccountBookUserUsing/getUserPerms')).toEqual(rights)
  // The role began at revision 0, and its one save has raised it to 1. Only warehouse 2 was
  // ticked, so `allStorehouses` is false.
  expect(await shop.ask(`GET ${role}/getMenusAndPermissionsByRoleId`, { roleId })).toEqual({
    ...treeOf(rights),
    roleStorehouses: [{ hmxStorehouseId: '2' }],
    allStorehouses: false,
    revision: 1,
  })
  // An empty list of menus means that the editor had not loaded them. Storing it would take all
  // rights from the role.
  await expect(shop.ask(`POST ${role}/updatePerms`, { roleId, menuPermissionsVos: [] })).rejects.toThrow('尚未加载')
})

test('rights that somebody has withdrawn since are not granted again by an editor that was open before', async () => {
  const shop = createBusiness()
  const { userRoleId: roleId } = shop.hire({ 往来单位: ['view', 'enter'] }).member
  const tree = await shop.ask(`GET ${role}/getMenusAndPermissionsByRoleId`, { roleId })
  await grant(shop, roleId, { 往来单位: ['view'] })
  // The tree still has revision 0 and the right `enter`, while the role is at revision 1 with
  // `view` alone. As the rights differ, `updatePerms` checks the revision and refuses.
  await expect(shop.ask(`POST ${role}/updatePerms`, { ...tree, roleId })).rejects.toThrow('已被他人修改')
  expect(roles.get(roleId)!.permissions).toEqual({ 往来单位: ['view'] })
})

test('rights can be changed further after the reply to the first save was lost', async () => {
  const shop = createBusiness()
  const { userRoleId: roleId } = shop.hire({}).member
  const { revision } = await shop.ask(`GET ${role}/getMenusAndPermissionsByRoleId`, { roleId })
  // Each save sends the revision from before the first one, as a page does that never received the
  // reply with the new state.
  const save = (rights: Permissions, draft: string) =>
    shop.ask(`POST ${role}/updatePerms`, { ...treeOf(rights), roleId, allStorehouses: true, revision, draft })
  await save({ 往来单位: ['view'] }, 'page')
  // The revision is outdated and the draft is a different one, so this counts as somebody else's
  // change.
  await expect(save({}, 'another page')).rejects.toThrow('已被他人修改')
  // The revision is just as old here, but `draft` shows that the save in between came from the
  // same page, so there is no conflict.
  await save({ 往来单位: ['view', 'edit'] }, 'page')
  expect(roles.get(roleId)!.permissions).toEqual({ 往来单位: ['view', 'edit'] })
})

test('a menu with two names is shown once, and its permissions are stored under both names, also for older roles', async () => {
  const shop = createBusiness()
  const old = { 物流代收: ['view', 'enter', 'export'], 快递物流: ['view'], 物流信息: ['view', 'edit', 'import'] }
  const { userRoleId: roleId } = shop.hire(old).member
  const tree = await shop.ask(`GET ${role}/getMenusAndPermissionsByRoleId`, { roleId })
  await shop.ask(`POST ${role}/updatePerms`, { ...tree, roleId })
  // The old role had rights only under 物流代收. Saving its unchanged tree stores `view` under 物流代收结算单
  // as well, while `enter`, `export` and `import` do not survive the way through the tree.
  expect(roles.get(roleId)!.permissions).toEqual({
    物流代收: ['view'],
    物流代收结算单: ['view'],
    快递物流: ['view'],
    物流信息: ['view', 'edit'],
  })
})

test('a role of an older version shows the entries of its menus at once, and its members can manage such roles', async () => {
  const shop = createBusiness()
  const rights = { 权限设置: ['view', 'edit'], 生产计划: ['view'] }
  const [manager, clerk] = [shop.hire(rights), shop.hire({ 生产计划: ['view'] })]
  // The role was created without 生产计划单查询. Its `view` right is derived from 生产计划 when the
  // permissions are read, without a save.
  expect(await manager.ask('GET /accountbookusing/hmxAccountBookUserUsing/getUserPerms')).toEqual({
    ...rights,
    生产计划单查询: ['view'],
  })
  const roleId = clerk.member.userRoleId
  const tree = await manager.ask(`GET ${role}/getMenusAndPermissionsByRoleId`, { roleId })
  // The tree of the clerk contains the derived entry too. The manager may save it only because his
  // own rights are completed in the same way; otherwise it would exceed them.
  const saveTree = () => manager.ask(`POST ${role}/updatePerms`, { ...tree, roleId })
  await saveTree()
  // The second save repeats the old revision, but also the rights that are now stored, and equal
  // rights are no conflict.
  await saveTree()
})

test('two roles cannot have the same name, since staff get their role by it', async () => {
  const { ask } = createBusiness()
  const add = (roleName: string) => ask(`POST ${role}/add`, { roleName })
  await add('店员')
  await add('会计')
  await expect(add('店员')).rejects.toThrow('角色“店员”已存在')

  // The role added last is 会计, the one that `edit` changes below.
  const { id } = roles.find().at(-1)!
  const edit = (changes: object) => ask(`PUT ${role}/edit`, { id, roleName: '会计', ...changes })
  await expect(edit({ roleName: '店员' })).rejects.toThrow('角色“店员”已存在')
  // The request repeats the role's own name. `edit` looks for duplicates only if the name changes,
  // or else no other field of a role could be saved.
  await edit({ backup: '兼职' })
  expect(roles.get(id)).toMatchObject({ roleName: '会计', backup: '兼职' })
})

test('a member cannot grant permissions or warehouses beyond his own, and the administrator role keeps all', async () => {
  const shop = createBusiness()
  const own = { 权限设置: ['view', 'edit'], 往来单位: ['view'] }
  const manager = shop.hire(own, { storehouseIds: ['1'] })
  await manager.ask(`POST ${role}/add`, { roleName: '新角色' })
  const { id } = roles.find().at(-1)!
  await grant(manager, id, { 往来单位: ['view'] }, ['1'])
  // Checks the new role and the manager's own one, since he must not be able to extend his own
  // rights either.
  for (const roleId of [id, manager.member.userRoleId]) {
    await expect(grant(manager, roleId, { ...own, 往来单位: ['view', 'delete'] }, ['1'])).rejects.toThrow('超出了')
    // The rights are his own this time, but warehouse 2 is not among those of his role.
    await expect(grant(manager, roleId, own, ['1', '2'])).rejects.toThrow('超出了')
  }
  // Rights sent for the administrator role are ignored without a refusal. The reply holds the
  // owner's permissions, which still include 权限设置.
  expect(await grant(shop, shop.call.member.userRoleId, {})).toHaveProperty('权限设置')
})

test('only who may use all warehouses gets later ones, not a role whose ticks happen to be all that are left', async () => {
  const shop = createBusiness()
  const { userRoleId: roleId } = shop.hire({}, { storehouseIds: ['1'] }).member
  const read = () => shop.ask(`GET ${role}/getMenusAndPermissionsByRoleId`, { roleId })
  // Reads the tree anew for each save, so that the revision sent back is current and no conflict
  // interferes.
  const save = async (more = {}) => shop.ask(`POST ${role}/updatePerms`, { ...(await read()), roleId, ...more })
  // Warehouse 1 is now the only one left, so ticking it looks the same as ticking all.
  await shop.ask('POST /hmxStorehouse/hmxStorehouse/delete', { id: '2' })
  await save({ otherPerms: [{ id: '补录单据', selected: true }] })
  // The role has a list of its own, so the ticks cannot open it to all warehouses, although they
  // cover every one that exists.
  await grant(shop, roleId, {}, ['1'])
  expect(roles.get(roleId)!.storehouseIds).toEqual(['1'])
  await save({ allStorehouses: true })
  // The same request as before now leaves the role open to all, because `allStorehouses: true` has
  // removed its list in between.
  await grant(shop, roleId, {}, ['1'])
  expect(roles.get(roleId)!.storehouseIds).toBeUndefined()
})

// An object is what the parameter must contain after the change, and a string is the message of a
// refusal. An accepted value may be stored in another form: 2 becomes 1 for `allow_zero_cost`. The
// last row would leave `price` with fewer decimal places than it has, which is refused.
test.each<[code: string, value: string, options: string, outcome: object | string]>([
  ['allow_zero_cost', '2', '', { value: '1' }],
  ['prompt_print_limit', '0', '3', { value: '0', options: '3' }],
  ['prompt_print_limit', '1', '三', '打印次数不是数字'],
  ['tax_rate', '13', '', { value: '13' }],
  ['tax_rate', '130', '', '税率不能大于100'],
  ['price', '0.0000', '', { value: '0.0000' }],
  ['price', '0', '', '金额小数位不能改小'],
])('setting the parameter %s to %s %s', async (code, value, options, outcome) => {
  const { ask, send } = createBusiness()
  const { success, message } = await send('POST /sysConfig/systemConfig/edit', {
    sysConfigList: [{ code, value, options }],
  })
  const { sysConfigList } = await ask('GET /sysConfig/systemConfig/queryByHmxAccountBookId')
  expect(success ? sysConfigList : message).toEqual(
    typeof outcome === 'string' ? outcome : expect.arrayContaining([expect.objectContaining({ code, ...outcome })]),
  )
})

test('saving the parameters keeps those that somebody else has changed since they were read', async () => {
  const { ask, send, setParameter } = createBusiness()
  const path = '/sysConfig/systemConfig'
  const read = async () => (await ask(`GET ${path}/queryByHmxAccountBookId`)).sysConfigList as { code: string }[]
  const shown = await read()
  setParameter('price', '0.0000')
  setParameter('allow_zero_cost', '1')
  // The whole list is sent back as it was shown, with one entry edited. Its values for `price` and
  // `allow_zero_cost` are outdated by now and must not overwrite the new ones.
  const sysConfigList = shown.map((entry) => (entry.code === 'prompt_on_save' ? { ...entry, value: '1' } : entry))
  await ask(`POST ${path}/edit`, { sysConfigList })
  const values = Object.entries({ price: '0.0000', allow_zero_cost: '1', prompt_on_save: '1' })
  expect(await read()).toEqual(
    expect.arrayContaining(values.map(([code, value]) => expect.objectContaining({ code, value }))),
  )

  // Both have changed the same parameter.
  setParameter('tax_rate', '9')
  // `shown` dates from before the tax rate became 9, so 6 conflicts with it. The save is refused
  // and 9 remains.
  const taxed = shown.map((entry) => (entry.code === 'tax_rate' ? { ...entry, value: '6' } : entry))
  expect((await send(`POST ${path}/edit`, { sysConfigList: taxed })).message).toContain('已被他人修改')
  expect(await read()).toContainEqual(expect.objectContaining({ code: 'tax_rate', value: '9' }))
})

test('column layouts can be changed by members with any permission, and home shortcuts only by their user', async () => {
  const shop = createBusiness()
  const [clerk, memberWithoutRole] = [shop.hire({ 销售出库: ['view'] }), shop.hire()]
  const storeLayout = ({ ask }: Phone, api: string) =>
    ask('POST /fieldshowsetting/hmxAccountBookFieldShowSetting/add', { api, fieldSetting: '[]' })
  await storeLayout(clerk, '销售出库单')
  // The key consists of the ids of book and user. `mayStore` finds the member's own id in it and
  // asks for no permission.
  await storeLayout(memberWithoutRole, `${shop.id}-${memberWithoutRole.user.id}-app`)
  await expect(storeLayout(memberWithoutRole, '销售出库单')).rejects.toThrow('没有权限')
  // The clerk has a permission, but that counts only for shared keys. This one names another user.
  await expect(storeLayout(clerk, `${shop.id}-${memberWithoutRole.user.id}-app`)).rejects.toThrow('没有权限')
})

test('a layout that the pages could not read is refused', async () => {
  const shop = createBusiness()
  const storeLayout = (fieldSetting: string) =>
    shop.send('POST /fieldshowsetting/hmxAccountBookFieldShowSetting/add', { api: '盘点单', fieldSetting })
  // The first is not valid JSON, `5` and `null` can be parsed but are neither array nor object,
  // and `[null]` is an array with a null entry.
  for (const unreadable of ['{', '', '5', 'null', '[null]'])
    expect(await storeLayout(unreadable)).toMatchObject({ success: false, message: '设置内容无法识别' })
  expect(await storeLayout('{"goodsName":{"props":"goodsName"}}')).toMatchObject({ success: true })
})

test('the operation log has an entry for each change, none for reading or refused requests, and no passwords', async () => {
  const shop = createBusiness()
  const partner = '/hmxCompany/hmxCompany'
  const id = await shop.ask(`POST ${partner}/add`, { companyName: '福满园' })
  // The name is taken, so this is refused and must leave no entry. `send` returns the failure,
  // where `ask` would throw.
  await shop.send(`POST ${partner}/add`, { companyName: '福满园' })
  await shop.ask(`GET ${partner}/list`)
  await shop.ask(`POST ${partner}/updateCompanyStatus`, { id, status: 1 })
  const userRoleId = roles.first({ roleCode: 'admin' })!.id
  const newcomer = { realname: '新人', phone: '13700000000', password: 'secret1', userRoleId }
  await shop.ask('POST /dept/hmxAccountBookDept/addAccountBookUser', newcomer)
  await shop.ask('POST /sys/login', { username: newcomer.phone, password: newcomer.password })

  const log = (filter = {}) => shop.ask('GET /hmxOperationLog/hmxOperationLog/list', filter)
  const layout = { api: '商品信息', fieldSetting: '{}' }
  await shop.ask('POST /fieldshowsetting/hmxAccountBookFieldShowSetting/add', layout)
  const { records } = await log()
  // The newest entry comes first. The duplicate partner, the list request and the first save of
  // the layout are missing, the last because default settings are stored without an entry.
  expect(records).toMatchObject([
    { createName: '新人', operationType: '登录', telephone: newcomer.phone },
    { operationContent: '新增员工信息：新人' },
    { operationContent: '停用往来单位：福满园' },
    { operationModule: '基本信息', operationObject: '往来单位', operationType: '新增', createName: '测试' },
  ])
  expect(JSON.stringify(records)).not.toContain(newcomer.password)
  const filters = [
    { keywords: '福满园' },
    { operationType: '新增', operationObject: '员工信息' },
    { finishDate: '2020-01-01 23:59:59' },
  ]
  // The partner's name occurs in the entries for adding and for stopping it, one employee was
  // added, and nothing happened before 2020.
  expect(await Promise.all(filters.map(log))).toMatchObject([{ total: 2 }, { total: 1 }, { total: 0 }])

  // The layout exists by now, so saving it is logged, even with the same content.
  await shop.ask('PUT /fieldshowsetting/hmxAccountBookFieldShowSetting/edit', layout)
  expect((await log()).records[0]).toMatchObject({ operationContent: '修改显示设置：商品信息' })

  await shop.ask(`POST ${partner}/add`, { companyName: `${'福'.repeat(192)}🍀满园` })
  // Entries are cut after 200 characters: 7 for the words in front, 192 for the repeated one and 1
  // for the emoji. The emoji takes two UTF-16 units and must not be split.
  expect((await log()).records[0]).toMatchObject({ operationContent: `新增往来单位：${'福'.repeat(192)}🍀` })

  const cost = { hmxGoodsId: shop.addGoods('面霜'), hmxStorehouseId: '1', cosrPrice: 30 }
  await shop.ask('POST /hmxStorehouseGoods/hmxStorehouseGoods/setTheCostPriceOfTheProduct', [cost])
  expect((await log()).records[0]).toMatchObject({ operationContent: '录入成本价：面霜 30.00' })
  const reader = shop.hire({ 操作日志: ['view'] })
  const { records: seen } = await reader.ask('GET /hmxOperationLog/hmxOperationLog/list')
  // The owner's entry ended in 30.00. A member who may view the log, but has no other right, gets
  // it without the cost price.
  expect(seen[0]).toMatchObject({ operationContent: '录入成本价：面霜' })
  expect(JSON.stringify(seen)).not.toContain('30.00')

  const clerk = shop.hire({ 往来单位: ['view', 'edit'] })
  await clerk.ask(`POST ${partner}/updateCompanyStatus`, { id, status: 0 })
  const ownLog = (filter = {}) => clerk.ask('GET /hmxOperationLog/hmxOperationLog/list', filter)
  // The clerk has no right to 操作日志 and sees only what he did himself. Asking for the owner's
  // entries by `createBy` below finds none.
  expect((await ownLog()).records).toMatchObject([{ operationContent: '启用往来单位：福满园' }])
  expect(await ownLog({ createBy: records[1].createBy })).toMatchObject({ total: 0 })
})

test('an account book has a shop once its address is set in the parameters', async () => {
  const { ask, call } = createBusiness()
  const shops = () => ask('GET /hmxRequestForm/hmxRequestForm/getRequestForm')
  expect(await shops()).toEqual([])
  await ask('POST /sysConfig/systemConfig/edit', { sysConfigList: [{ code: 'store', value: 'https://shop.example' }] })
  // The shop takes its name from the account book, and its code is the QR picture of the address
  // that was set.
  expect(await shops()).toEqual([{ appletName: call.book.companyName, appletCode: qrPicture('https://shop.example') }])
})
