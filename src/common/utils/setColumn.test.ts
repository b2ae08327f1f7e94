/*
 * Loads, stores and repairs column layouts against a fake server that keeps its settings in
 * memory. A test puts a stored layout into the settings or a message into the refusal, calls the
 * functions, and then looks at the returned layout and at the list of writes. That list shows
 * whether a layout was added with POST, replaced with PUT or left alone.
 */
import type { Column, ColumnGroup } from '@/common/columns/column'
import { toast } from '@/platform/dialogs'
import { beforeEach, expect, test, vi } from 'vitest'
import { editColumn, getDefaultColumn, loadColumns, applyGoodsTitles } from './setColumn'

/** The settings of an account book by their name. */
let settings: Record<string, string | undefined>
let writes: string[]
let refusal: string

beforeEach(() => {
  settings = {}
  writes = []
  refusal = ''
  toast.value = undefined
  vi.stubGlobal('fetch', async (url: string, { method, body }: RequestInit) => {
    const reply = (result: unknown) => Response.json({ success: true, code: 200, message: '', result })
    // A refusal answers reads and writes alike, before any setting is touched.
    if (refusal) return Response.json({ success: false, code: 510, message: refusal, result: null })
    if (method === 'GET') {
      const api = new URL(url, 'http://server').searchParams.get('api')!
      // A null result means that nothing is stored, which is different from a refusal: loadColumns
      // then adds the default layout.
      return reply(settings[api] === undefined ? null : { id: `id of ${api}`, fieldSetting: settings[api] })
    }
    const { api, fieldSetting } = JSON.parse(String(body))
    settings[api] = fieldSetting
    writes.push(`${method} ${api}`)
    return reply(`id of ${api}`)
  })
})

const names = (columns?: Column[]) => columns?.map(({ props }) => props)

test.each([
  ['采购订单列配置', 42],
  ['采购入库单', 39],
  ['采购退货单列配置', 39],
  ['采购换货换入明细', 39],
  ['采购换货换出明细', 39],
  ['销售订单', 42],
  ['销售出库单列配置', 40],
  ['销售退货单列配置', 39],
  ['销售换货换入明细', 39],
  ['销售换货换出明细', 39],
  ['收款结算单', 16],
  ['付款结算单', 16],
  ['期初库存录入', 12],
  ['盘点单', 20],
  ['报损单', 20],
  ['报溢单', 20],
  ['调拨单同价调拨', 20],
  ['调拨单变价调拨', 22],
  ['成本调整单', 22],
  ['其他入库单', 27],
  ['其他出库单', 27],
  ['库存上下限设置', 7],
  ['序列号调整单', 21],
  ['资金增加', 4],
  ['资金减少', 4],
  ['应收款增加', 4],
  ['应收款减少', 4],
  ['应付款增加', 4],
  ['应付款减少', 4],
  ['智能补货分析', 20],
  ['进项发票信息', 21],
  ['进项发票信息列配置简化版', 13],
  ['销项发票信息', 21],
  ['销项发票信息列配置简化版', 13],
  ['生产计划单App', 38],
  ['成品入库单', 27],
  ['生产退料单列配置', 24],
  ['领料明细', 21],
  ['生产成品明细', 20],
  ['拆装单拆前明细', 21],
  ['拆装单拆后明细', 22],
])('the default layout of %s has %i columns, all with titles', (api, count) => {
  const entries = getDefaultColumn<Column | ColumnGroup>(api)
  const columns = entries.flatMap((entry) => ('subset' in entry ? entry.subset : entry))
  expect(columns).toHaveLength(count)
  // Names must be unique because a layout can be stored as a record keyed by props, where two
  // equal names would leave one entry.
  expect(new Set(names(columns)).size).toBe(count)
  expect(columns.filter(({ morenName }) => !morenName)).toEqual([])
})

test('a table without a stored layout gets the default one, which is stored once', async () => {
  const first = await loadColumns('盘点单')
  expect(first).toEqual({ updateId: 'id of 盘点单@0', columnData: getDefaultColumn('盘点单') })
  const second = await loadColumns('盘点单')
  expect(names(second?.columnData)).toEqual(names(first?.columnData))
  // The second load finds as many columns as the default has, so it writes nothing.
  expect(writes).toEqual(['POST 盘点单'])
})

test('the stored order and visibility of columns are used', async () => {
  const [number, name, ...others] = getDefaultColumn('应收款增加')
  await editColumn('应收款增加', [name, { ...number, zidingyiState: false }, ...others], '1')
  const layout = await loadColumns('应收款增加')
  expect(layout?.columnData.slice(0, 2)).toMatchObject([
    { props: 'feeTypeName' },
    { props: 'idx', zidingyiState: false },
  ])
  expect(writes).toEqual(['PUT 应收款增加'])
})

test('the default layout replaces a stored one that lacks a new column', async () => {
  // This leaves 19 of the 20 default columns. loadColumns compares only the counts, and the
  // difference makes it return and store the default.
  settings.盘点单 = JSON.stringify(getDefaultColumn('盘点单').slice(1))
  const layout = await loadColumns('盘点单')
  expect(layout).toEqual({ updateId: 'id of 盘点单@0', columnData: getDefaultColumn('盘点单') })
  // loadColumns does not wait for this write, so it may still be under way when the layout is
  // returned.
  await vi.waitFor(() => expect(writes).toEqual(['PUT 盘点单']))
})

// The lists of four have as many entries as the default layout, so the count alone would accept
// them. They fail because no entry has a text in props.
test.each(['{', '', 'null', '[null,null,null,null]', '[{},{},{},{}]', '{"a":1}'])(
  'the default layout replaces the damaged layout %s',
  async (stored) => {
    settings.应收款增加 = stored
    expect((await loadColumns('应收款增加'))?.columnData).toEqual(getDefaultColumn('应收款增加'))
  },
)

test('a refused request returns no layout and shows the reason', async () => {
  refusal = '账套已到期'
  expect(await loadColumns('盘点单')).toBeUndefined()
  expect(toast.value?.text).toBe('账套已到期')
})

// With no default to add, a missing layout gives undefined without a POST, and a stored one is
// returned whatever its number of columns.
test('a table without a default layout uses the stored one, and none is added for it', async () => {
  expect(await loadColumns('转账单')).toBeUndefined()
  settings.转账单 = JSON.stringify([{ props: 'bankName' }])
  expect(names((await loadColumns('转账单'))?.columnData)).toEqual(['bankName'])
  expect(writes).toEqual([])
})

test('the extension fields of goods get their titles from the goods settings', async () => {
  settings.商品信息 = JSON.stringify([
    { props: 'goodsName', zidingyiName: '品名' },
    { props: 'extendField2', zidingyiName: '产季' },
  ])
  // The title stored for goodsName must have no effect, since only fields whose props start with
  // extendField are changed. Those without a stored title keep their own.
  const columns = getDefaultColumn('盘点单')
  await applyGoodsTitles(columns)
  expect(columns.filter(({ zidingyiName }) => zidingyiName)).toMatchObject([
    { props: 'extendField2', zidingyiName: '产季' },
  ])
})
