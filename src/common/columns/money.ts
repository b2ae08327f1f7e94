/*
 * Every entry builds the same four columns when it is called; `field` picks the prefix of two
 * property names, and `name` is the title of the first of these.
 */
import type { Layouts } from './column'
import { standardColumns, total } from './standard'

/** The default columns of money bills, such as adjustments and settlements. */

const change = (field: 'change' | 'fee', name: string) =>
  standardColumns(`idx ${field}TypeName ${field}MoneyShow remark`, {
    [`${field}TypeName`]: { morenName: name, cellWidth: '20vw', showType: 'input', showLength: true, ...place(1) },
    [`${field}MoneyShow`]: { morenName: '金额', cellWidth: '20vw', showType: 'input', ...total('0.00'), ...place(2) },
    remark: { morenName: '摘要', cellWidth: '40vw', ...place(3) },
  })

/**
 * Numbers the three columns after `idx`, which gets no sort values here; both sort fields start
 * out equal.
 */
const place = (sort: number) => ({ noModify: false, morenSort: sort, zidingyiSort: sort })

export const money: Layouts = {
  资金增加: () => change('change', '费用名称'),
  资金减少: () => change('change', '费用名称'),
  应收款增加: () => change('fee', '收入名称'),
  应收款减少: () => change('fee', '费用名称'),
  应付款增加: () => change('fee', '费用名称'),
  应付款减少: () => change('fee', '费用名称'),
}
