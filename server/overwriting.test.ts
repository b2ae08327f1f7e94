/*
 * Plays out conflicts between pages that hold outdated data, against a business that is made anew
 * for each test. The table of settings gives different kinds of records the same three operations,
 * so that one test can run the same conflict on each. Further tests cover edits that are merged
 * field by field, and editors that were left open while opening data, the default account or a
 * membership changed.
 */
import { allPermissions } from '@rules/menus'
import { beforeEach, expect, test } from 'vitest'
import { changeBookState, members } from './access/books'
import { carriers } from './records/carriers'
import { goods } from './records/goods'
import { moneyAccounts } from './records/moneyAccounts'
import { openingLines } from './records/openingStock'
import { partners } from './records/partners'
import { createBusiness } from './testing'

/** Two pages that were opened at the same time, and save one after the other. */

type Data = Record<string, unknown>
/**
 * The functions in the settings table look this up when they are called, so they use the business
 * of the running test.
 */
let business: ReturnType<typeof createBusiness>
beforeEach(() => void (business = createBusiness()))

const [company, extensions, templates, layouts] = [
  '/accountbookinfo/hmxAccountBook',
  '/hmxOrderExtendField/hmxOrderExtendField',
  '/hmxprinttemplate/hmxPrintTemplate',
  '/fieldshowsetting/hmxAccountBookFieldShowSetting',
]
const [formulas, priorities] = ['/hmxGoodsExtendFormula/hmxGoodsExtendFormula', '/hmxPriorityConfig/hmxPriorityConfig']
const layout = { api: '商品信息' }
const receipt = { systemType: '2', orderType: '销售出库单' }
/**
 * An array of nine elements, of which only the first has a title; typedIn reads the title back
 * from there.
 */
const template = (title: string) => JSON.stringify([{ title }, ...Array.from({ length: 8 }, () => ({}))])

/**
 * One kind of record as a page sees it. The draft names the page that saves: a save with an
 * outdated revision is refused, unless the same draft made the latest change.
 */
interface Setting {
  /**
   * Gives an empty object if nothing is stored yet, so that save can fall back to revision 0.
   */
  read(): Promise<Data>
  /** Saves what the page has read, with a text that the user has typed. */
  save(read: Data, typed: string, draft: string): Promise<{ success: boolean; message: string }>
  /**
   * The counterpart of save: it finds the typed text in what read returns.
   */
  typedIn(read: Data): unknown
}

const settings: Record<string, Setting> = {
  'the details of an account book': {
    read: () => business.ask(`GET ${company}/queryById`, { id: business.id }),
    save: (read, address, draft) => business.send(`PUT ${company}/edit`, { ...read, address, draft }),
    typedIn: ({ address }) => address,
  },
  'the extension fields of bills': {
    // The reply is a list with one row per field; the test uses only the first.
    read: async () => (await business.ask(`GET ${extensions}/list`, { orderType: 1 }))[0] ?? {},
    save: (read, fieldName, draft) =>
      business.send(`POST ${extensions}/edit`, {
        orderType: 1,
        extendFields: [{ ...read, fieldName }],
        revision: read.revision ?? 0,
        draft,
      }),
    typedIn: ({ fieldName }) => fieldName,
  },
  'the names of columns': {
    read: async () => (await business.ask(`GET ${layouts}/getByApiAndAccountBookId`, layout)) ?? {},
    // A page that found nothing stored has no id and sends revision 0. Once the other page has
    // saved, that is outdated too.
    save: ({ id, revision = 0 }, name, draft) =>
      business.send(`PUT ${layouts}/edit`, {
        id,
        ...layout,
        fieldSetting: JSON.stringify([{ name }]),
        revision,
        draft,
      }),
    typedIn: ({ fieldSetting }) => fieldSetting && JSON.parse(String(fieldSetting))[0].name,
  },
  'a template for receipts': {
    read: async () => (await business.ask(`GET ${templates}/queryByOrderTypeAndSystemType`, receipt))[0] ?? {},
    // Without an id the template is added. In the first round both pages therefore send an add,
    // and the second must be refused although it names no existing record.
    save: ({ id, revision = 0 }, title, draft) =>
      business.send(`POST ${templates}/${id ? 'edit' : 'add'}`, {
        ...receipt,
        id,
        value: template(title),
        revision,
        draft,
      }),
    typedIn: ({ value }) => value && JSON.parse(String(value))[0].title,
  },
  'the formula of a goods': {
    // A formula can only be edited if it exists, so the first read creates the goods and the
    // formula, and later reads find them. Here, "nothing stored" means a formula that nobody has
    // typed yet.
    async read() {
      const goodsId = goods.find()[0]?.id ?? business.addGoods('木板')
      const listed = () => business.ask(`GET ${formulas}/list`, { goodsId })
      if (!(await listed()).length) await business.ask(`POST ${formulas}/add`, { goodsId, name: '面积' })
      return (await listed())[0]
    },
    save: (read, formula, draft) =>
      business.send(`PUT ${formulas}/updateFormula`, { ...read, formula, formulaJson: '[]', draft }),
    typedIn: ({ formula }) => formula,
  },
  'the order in which prices are searched': {
    read: () => business.ask(`GET ${priorities}/queryById`, { configType: 1 }),
    // These rows hold numbers, not text, so the typed character is stored as its code point: 甲
    // becomes 30002, and typedIn turns it back. All rows get the same number, so reading the first
    // is enough.
    save: ({ hmxPriorityConfigList, revision }, typed, draft) =>
      business.send(`PUT ${priorities}/edit`, {
        hmxPriorityConfigList: (hmxPriorityConfigList as Data[]).map((row) => ({ ...row, idx: typed.codePointAt(0) })),
        revision,
        draft,
      }),
    typedIn: ({ hmxPriorityConfigList }) => String.fromCodePoint((hmxPriorityConfigList as { idx: number }[])[0].idx),
  },
}

test.each(Object.keys(settings))('%s: what somebody else has typed since is not overwritten', async (name) => {
  const { read, save, typedIn } = settings[name]
  // At first nothing is stored, then there is a stored version.
  for (const [mine, theirs] of [
    ['甲', '乙'],
    ['丙', '丁'],
  ]) {
    // Both pages read before either saves, so they start from the same version.
    const [myPage, theirPage] = [await read(), await read()]
    expect(await save(theirPage, theirs, `their page ${theirs}`)).toMatchObject({ success: true })
    expect(await save(myPage, mine, `my page ${mine}`)).toMatchObject({
      success: false,
      message: expect.stringContaining('已被他人修改'),
    })
    // The refused save must also have left the stored text alone.
    expect(typedIn(await read())).toBe(theirs)
    // The same page can save again, also if it got no reply.
    expect(await save(theirPage, `${theirs}二`, `their page ${theirs}`)).toMatchObject({ success: true })
    // After reading again, my page succeeds under the same draft name that was refused before: a
    // refused attempt does not stand in the way of a later one.
    expect(await save(await read(), mine, `my page ${mine}`)).toMatchObject({ success: true })
    expect(typedIn(await read())).toBe(mine)
  }
})

// Each row gives the path, the action that lists the records, the fields to add, and the field
// that the other page changes. The first of the given fields serves to find the record again.
test.each([
  ['a category', '/hmxGoodsType/hmxGoodsType', 'typeList', { goodsTypeName: '螺丝', typeCode: '1', pid: '0' }, 'pid'],
  ['a department', '/dept/hmxAccountBookDept', 'getDeptByAbId', { deptName: '门店', deptCode: '1' }, 'deptCode'],
  ['a role', '/role/hmxAccountBookRole', 'list', { roleName: '店员', backup: '甲', orderCode: '1' }, 'backup'],
])(
  '%s keeps what somebody else has changed in other fields since the page read it',
  async (_, path, list, given, other) => {
    await business.ask(`POST ${path}/add`, given)
    const [name] = Object.keys(given)
    const listed = async () =>
      (await business.ask(`GET ${path}/${list}`)).find((one: Data) => Object.values(given)[0] === one[name])
    const [mine, theirs] = [await listed(), await listed()]
    // A parent must be an existing category, so a second one is added and its id is used. The
    // other kinds take any text.
    const above = other === 'pid' ? await business.ask(`POST ${path}/add`, { ...given, [name]: '紧固件' }) : '乙'
    await business.ask(`PUT ${path}/edit`, { ...theirs, [other]: above, typedFields: [other] })
    // This page sends its whole outdated record, including the old value of the other field. Only
    // the fields named in typedFields may be stored, otherwise the change made just before would
    // be lost.
    await business.ask(`PUT ${path}/edit`, { ...mine, pinYinCode: 'ls', typedFields: ['pinYinCode'] })
    expect(await listed()).toMatchObject({ ...given, [other]: above, pinYinCode: 'ls' })
  },
)

/** Saves what an editor has read before somebody else used another page. */
async function saveOutdated(request: string, read: Data) {
  const reply = await business.send(request, { ...read, remark: '靠墙', draft: 'outdated' })
  expect(reply).toMatchObject({ success: false, message: expect.stringContaining('已被他人修改') })
}

test('open editors do not bring back opening data that were discarded', async () => {
  const { ask, addGoods, addPartner } = business
  // The opening data are entered while the account book is not yet opened.
  changeBookState({ opened: false })
  const goodsId = addGoods('钉子', { goodsWarnings: [] })
  const line = { goodsId, number: 2, costPrice: 5 }
  await ask('POST /openAccount/enterOpeningInventory', { hmxStorehouseId: '1', hmxInitialInventoryInfoList: [line] })
  await ask('POST /openAccount/enterOpeningBankBalance', [{ id: '1', initialBalance: 50 }])
  const carrier = carriers.add({ expressName: '快运', expressStatus: '0', startPayPrice: 9 }).id
  const editors = [
    ['/hmxCompany/hmxCompany', 'edit', addPartner('甲厂', { beginPayable: 80 })],
    ['/hmxBank/hmxBank', 'edit', '1'],
    ['/hmxExpress/hmxExpress', 'edit', carrier],
    ['/hmxGoods/hmxGoods', 'appEdit', goodsId],
  ]
  // The editors read while the payable of 80, the balance of 50, the carrier's 9 and the opening
  // stock of 2 still exist, so each of them would send such figures back.
  const read = await Promise.all(editors.map(([path, , id]) => ask(`GET ${path}/queryById`, { id })))
  await ask('GET /openAccount/reopenAccount', { dataExistFlag: '-1' })
  for (const [index, [path, edit]] of editors.entries()) await saveOutdated(`PUT ${path}/${edit}`, read[index])
  const left = [partners.get(editors[0][2])!.beginPayable, moneyAccounts.get('1')!.initialBalance]
  // Zeros show that the data were discarded and that none of the four refused saves restored them.
  expect([...left, carriers.get(carrier)!.startPayPrice, openingLines.find().length]).toEqual([0, 0, 0, 0])
})

test('an open editor of the former default account does not make it the default again', async () => {
  const path = '/hmxBank/hmxBank'
  // Reads the account afresh each time, so that this save itself is never outdated.
  const makeDefault = async (id: string) =>
    business.ask(`PUT ${path}/edit`, { ...(await business.ask(`GET ${path}/queryById`, { id })), defaultFlag: 1 })
  await makeDefault('1')
  // What is read here still says defaultFlag 1. Making account 2 the default clears that flag in
  // account 1, which must count as a change to it.
  const read = await business.ask(`GET ${path}/queryById`, { id: '1' })
  await makeDefault('2')
  await saveOutdated(`PUT ${path}/edit`, read)
  expect(moneyAccounts.find().map(({ defaultFlag }) => defaultFlag)).toEqual([0, 1])
})

test('an open editor of an employee who has left the account book does not let him in again', async () => {
  const clerk = business.hire(allPermissions)
  const edit = 'POST /dept/hmxAccountBookDept/editAccountBookUser'
  const readClerk = async () =>
    (await business.ask('GET /dept/hmxAccountBookDept/getDeptUsers', {})).records.find(
      (one: Data) => one.id === clerk.user.id,
    )
  // The same editor has saved him before.
  await business.ask(edit, { ...(await readClerk()), draft: 'outdated' })
  // Read after the first save but before he leaves. The draft is the one that has saved him
  // already, so this also checks that a known draft does not get past a change made since.
  const read = await readClerk()
  await clerk.ask('POST /accountbookinfo/hmxAccountBook/exitAccountBook')
  await saveOutdated(edit, read)
  expect(members.first({ userId: clerk.user.id })).toMatchObject({ isAllowLogin: 0, userRoleId: '' })
})
