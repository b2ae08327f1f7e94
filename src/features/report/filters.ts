/*
 * Builds the descriptions of filters as plain objects, in which `control` decides what else a
 * filter carries: options, a picker or a start value. Options from the server are given as
 * functions, so nothing is requested until one is called. Pickers open another page through `ask`
 * and turn its answer into an option. Where a function takes `more`, it is spread last and so
 * replaces the default label, placement or `send`.
 */
import { getAction } from '@/common/http/interface'
import type { Option } from '@/components/option'
import type { usePage } from '@/platform/page'

/** What reports and document lists are narrowed by. */

export type { Option }

interface Place {
  /** In the request. */
  key: string
  label: string
  /** Above the list, where a choice counts at once. */
  bar?: boolean
  /** Not in the panel "更多筛选". */
  barOnly?: boolean
  /** What goes into the request in place of the chosen value. */
  send?(value: string): unknown
}

export type Filter = Place &
  (
    | { control: 'choose'; options: Option[] | (() => Promise<Option[]>); start?: string }
    | { control: 'pick'; pick(page: ReturnType<typeof usePage>): Promise<Option | undefined> }
    | { control: 'type' }
    | { control: 'tick'; start: () => boolean }
    /** Several kinds, of which one at least stays ticked. */
    | { control: 'kinds'; options: Option[] }
  )

type More = Partial<Pick<Place, 'label' | 'bar' | 'barOnly' | 'send'>>

/**
 * Turns the records at `path` into options, with `name` as the field for the text. Ids become
 * strings, as `Option` values are here. A refused request or a null result gives an empty list.
 */
async function listFrom(path: string, name: string, isOffered = (_record: Record<string, unknown>) => true) {
  const { success, result } = await getAction<Record<string, unknown>[] | null>(path, {})
  const records = success ? (result ?? []) : []
  return records.filter(isOffered).map((record) => ({ value: String(record.id), text: String(record[name]) }))
}

/**
 * A warehouse whose status is 0, null or missing is not offered.
 */
const warehouses = () =>
  listFrom('/hmxStorehouse/hmxStorehouse/queryListByPole', 'storehouseName', ({ status }) => Boolean(status))
const handlers = () => listFrom('/dept/hmxAccountBookDept/getAllDeptUsers', 'realname')

export const warehouse = (key: string, more: More = {}): Filter => ({
  key,
  label: '仓库',
  control: 'choose',
  options: warehouses,
  ...more,
})

const moneyAccounts = () => listFrom('/hmxBank/hmxBank/listNoPage', 'bankName')

export const moneyAccount = (key: string, more: More = {}): Filter => ({
  key,
  label: '资金账户',
  control: 'choose',
  options: moneyAccounts,
  ...more,
})

export const handler = (key: string, more: More = {}): Filter => ({
  key,
  label: '经手人',
  control: 'choose',
  options: handlers,
  ...more,
})

const answer = 'filter'
/**
 * The answer is typed as a tuple of one record, hence `given[0]` in the pickers. `isSelect` and
 * `from` follow the spread, so `params` cannot replace them.
 */
const ask = <Answer>(page: ReturnType<typeof usePage>, path: string, params = {}) =>
  page.ask<[Answer]>(path, { ...params, isSelect: 'true', from: answer }, answer)

export const partner = (key: string, more: More = {}): Filter => ({
  key,
  label: '往来单位',
  control: 'pick',
  // Without an answer, the result is undefined, which is not the same as an option with an empty
  // value.
  async pick(page) {
    const given = await ask<{ companyId: string; companyName: string }>(page, '/pages/wanglai_company/wanglai_company')
    return given && { value: given[0].companyId, text: given[0].companyName }
  },
  ...more,
})

export const partnerCategory = (key: string, more: More = {}): Filter => ({
  key,
  label: '往来单位类别',
  control: 'pick',
  async pick(page) {
    const path = '/pages/wanglai_company/wanglai_company_type'
    const given = await ask<{ companyTypeId: string; companyTypeName: string }>(page, path)
    if (!given) return
    const [{ companyTypeId, companyTypeName }] = given
    // The id "0", an empty one or one that is not a number becomes the empty value with the text
    // 全部, while "12" is kept with its name.
    return Number(companyTypeId) ? { value: companyTypeId, text: companyTypeName } : { value: '', text: '全部' }
  },
  ...more,
})

export const goods = (key: string, more: More & { only?: object } = {}): Filter => {
  // `only` is taken out because it holds parameters for the goods page and must not end up in the
  // filter.
  const { only, ...place } = more
  return {
    key,
    label: '商品名称',
    control: 'pick',
    async pick(page) {
      const given = await ask<{ id: string; goodsName: string }>(page, '/pages/goods_info/goods_list_select', only)
      return given && { value: given[0].id, text: given[0].goodsName }
    },
    ...place,
  }
}

/** Where the server looks for the goods by its name. */
export const goodsByName = (key: string): Filter => {
  // `goods` is declared to return the whole union, so the cast is needed to reach `pick`. It holds
  // because `More` cannot change `control`.
  const filter = goods(key) as Extract<Filter, { control: 'pick' }>
  return {
    ...filter,
    // Replaces the picker from the spread but still calls it through `filter`, then uses the name
    // as the value in place of the id.
    async pick(page) {
      const picked = await filter.pick(page)
      return picked && { value: picked.text, text: picked.text }
    },
  }
}

export const goodsCategory = (key: string, more: More = {}): Filter => ({
  key,
  label: '商品类别',
  control: 'pick',
  // An empty id also empties the text, so that no category name is shown for a choice that has no
  // value.
  async pick(page) {
    const given = await ask<{ goodsTypeId: string; goodsTypeName: string }>(page, '/pages/goods_info/goods_type')
    return given && { value: given[0].goodsTypeId, text: given[0].goodsTypeId ? given[0].goodsTypeName : '' }
  },
  ...more,
})

const statuses = [
  { value: '5', text: '已审核' },
  { value: '0', text: '未审核' },
  { value: '10', text: '已作废' },
  { value: '20', text: '已红冲' },
]

export const billStatuses = (key: string, more: More = {}): Filter => ({
  key,
  label: '单据状态',
  control: 'choose',
  options: statuses,
  // Without a choice, all values of `statuses` are sent, so a status added there must be added
  // here too. The choice "0" is a non-empty string and is sent unchanged.
  send: (value) => value || '5,0,10,20',
  ...more,
})

export const typed = (key: string, label: string): Filter => ({ key, label, control: 'type' })

/**
 * `Boolean` turns an empty value into false and any other string, even "0", into true.
 */
export const tick = (key: string, label: string, start = () => false): Filter => ({
  key,
  label,
  control: 'tick',
  start,
  send: Boolean,
})
export const hide = (key: string, label: string) => tick(key, label, () => true)

export const kinds = (key: string, options: Option[]): Filter => ({
  key,
  label: '统计范围',
  control: 'kinds',
  options,
  bar: true,
})

export const salesKinds: Option[] = [
  { value: '6', text: '销售出库单' },
  { value: '7', text: '销售退货单' },
  { value: '8', text: '销售换货单' },
]
