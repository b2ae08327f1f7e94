/*
 * Sends requests to a new business with three warehouses and checks the default warehouse, the
 * protection against deletion and the restriction of roles. Most tests read the result through
 * `names`, which reduces the member's list to the names that fulfil a condition. Members hired
 * with different roles send the same requests, so that their replies can be compared.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { beforeEach, expect, test } from 'vitest'
import { postOpening } from '../ledger/postings'
import { bill, createBusiness, line } from '../testing'

/**
 * The fields of a listed warehouse that the tests read. `isDefault` is the text '1' or '0',
 * whereas the other two marks are booleans.
 */
interface Warehouse {
  storehouseName: string
  isDefault: string
  status: boolean
  isOwn: boolean
}

const path = '/hmxStorehouse/hmxStorehouse'
/**
 * The ids follow the order of `places` below, so '1' is 主仓 and '3' is 旧仓.
 */
const [main, branch, old] = ['1', '2', '3']
let shop: ReturnType<typeof createBusiness>
// `void` keeps the hook from returning the business, since Vitest would call a returned function
// as a cleanup.
beforeEach(() => void (shop = createBusiness({ places: ['主仓', '分仓', '旧仓'] })))

/**
 * Joins the names in the order of the list, so one comparison covers both the selection and the
 * order. Another member's `ask` shows his view.
 */
async function names(wanted: (warehouse: Warehouse) => boolean, { ask }: Pick<typeof shop, 'ask'> = shop) {
  const listed: Warehouse[] = await ask(`GET ${path}/queryListByPole`)
  return listed
    .filter(wanted)
    .map(({ storehouseName }) => storehouseName)
    .join()
}
/**
 * A `disabledStatus` of 2 disables the warehouse, and 1 enables it again.
 */
const setState = (id: string, disabledStatus: number) =>
  shop.ask(`POST ${path}/updateStorehouseStatus`, { id, disabledStatus })

test('the default warehouse is always an enabled one', async () => {
  const defaultName = () => names(({ isDefault }) => isDefault === '1')
  expect(await defaultName()).toBe('主仓')

  // This copy of 主仓 is read while it is still the default. Saving it after the change must not
  // bring the old default back.
  const before = await shop.ask(`GET ${path}/queryById`, { id: main })
  await shop.ask(`GET ${path}/setDefault`, { id: branch })
  await shop.ask(`PUT ${path}/edit`, before)
  expect(await defaultName()).toBe('分仓')

  // Disabling does not erase the choice: 主仓 only steps in as the oldest enabled warehouse until 分仓
  // is enabled again.
  await setState(branch, 2)
  expect(await defaultName()).toBe('主仓')
  await expect(shop.ask(`GET ${path}/setDefault`, { id: branch })).rejects.toThrow('停用的仓库')
  await setState(branch, 1)
  expect(await defaultName()).toBe('分仓')

  await shop.ask(`DELETE ${path}/delete`, { id: branch })
  expect(await defaultName()).toBe('主仓')
})

test('a warehouse that has had stock cannot be deleted', async () => {
  // One piece with a value of 0 is enough to make the warehouse count as used.
  postOpening('2026-01-01', { moves: [{ line: '', goods: '1', storehouse: main, number: 1, value: 0 }] })
  // 分仓 comes first and could be deleted on its own. The refusal for 主仓 must keep it too, which the
  // full list at the end proves.
  const removal = shop.ask(`DELETE ${path}/deleteBatch`, { ids: `${branch},${main}` })
  await expect(removal).rejects.toThrow('“主仓”已有出入库记录，不能删除')
  expect(await names(() => true)).toBe('主仓,分仓,旧仓')
})

test('roles are restricted to their warehouses while a parameter of the account book is on', async () => {
  await setState(old, 2)
  // The first role lists two warehouses, the second has no list and so allows all, and the third
  // member has no role, which allows none.
  const [restricted, free, idle] = [shop.hire({}, { storehouseIds: [main, old] }), shop.hire({}), shop.hire()]
  const open = (phone: Pick<typeof shop, 'ask'>) => names(({ status }) => status, phone)

  // While the parameter is off, the list of the role has no effect and only the disabled 旧仓 is
  // missing.
  expect(await open(restricted)).toBe('主仓,分仓')
  shop.setParameter('enable_storehouse_permission_area', '1')
  expect(await names(({ isOwn }) => isOwn, restricted)).toBe('主仓,旧仓')
  expect(await Promise.all([restricted, free, idle, shop].map(open))).toEqual(['主仓', '主仓,分仓', '', '主仓,分仓'])
})

test('a member who is restricted to one warehouse can change no others, except those that he has created', async () => {
  shop.setParameter('enable_storehouse_permission_area', '1')
  // He has all the permissions for the menu, so the refusals below can only come from the
  // restriction to 主仓.
  const keeper = shop.hire({ 仓库信息: ['view', 'enter', 'edit', 'delete'] }, { storehouseIds: [main] })
  const stop = (id: string) => keeper.ask(`POST ${path}/updateStorehouseStatus`, { id, disabledStatus: 2 })
  const refusal = '没有使用“分仓”的权限'
  await expect(stop(branch)).rejects.toThrow(refusal)
  await expect(keeper.ask(`PUT ${path}/edit`, { id: branch, storehouseName: '我的' })).rejects.toThrow(refusal)
  await expect(keeper.ask(`DELETE ${path}/delete`, { id: branch })).rejects.toThrow(refusal)
  await stop(main)
  // 新仓 is not in the list of his role. Disabling it succeeds because he is its creator.
  await stop(await keeper.ask(`POST ${path}/add`, { storehouseName: '新仓' }))
})

test('members who are restricted to some warehouses see only the stock in these', async () => {
  const [partner, goodsId] = [shop.addPartner('老街'), shop.addGoods('圆钉', { goodsWarnings: [] })]
  // The three numbers differ, so each sum tells which warehouses went into it.
  for (const [hmxStorehouseId, number] of [
    [main, 5],
    [branch, 3],
    [old, 40],
  ] as const)
    shop.command(
      shop.save(
        billTypes.receipt,
        bill(partner, [line(goodsId, number, 1, { side: 'in', hmxStorehouseId })], { hmxStorehouseId }),
      ).id,
      commandCodes.audit,
    )
  shop.setParameter('enable_storehouse_permission_area', '1')
  // The list has to leave out 旧仓, since a list of all three would count as no restriction.
  const keeper = shop.hire({}, { storehouseIds: [main, branch] })
  const stockFor = async ({ ask }: Pick<typeof shop, 'ask'>, storehouseId = '') =>
    (await ask('GET /hmxGoods/hmxGoods/listYouHua', { storehouseId })).records[0].number

  // Everything is 5 + 3 + 40 = 48, and the keeper's two warehouses hold 5 + 3 = 8. If he names 旧仓,
  // he gets 0 and no refusal.
  expect(
    await Promise.all([stockFor(shop), stockFor(keeper), stockFor(keeper, branch), stockFor(keeper, old)]),
  ).toEqual([48, 8, 3, 0])
})
