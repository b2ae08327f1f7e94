import { billSearch, reportFolder, type ReportDefinition, type Search } from '@/features/report/definition'
import { columns, extensions } from '@/features/report/columns'
import { figures } from '@/features/report/figures'
import { execution, handler, hideReversed, partner, period, remembered } from '@/features/report/commonFilters'

/** The reports on orders with the amounts that are executed, terminated and still open. */

/** The names that differ between sales orders and purchase orders. */
export interface OrderSide {
  path: string
  /** The name of the folder and of the page in it. */
  name: string
  search: Omit<Search, 'placeholder'>
  /** The label for the partner. */
  partner: string
  /** The verb for executing an order: 发货 or 到货. */
  verb: string
  /** The fields of a row. */
  fields: Record<'dueDate' | 'executed' | 'open' | 'execution' | 'finished' | 'status', string>
}

/** The definition of the list. */
export function executionReport({ path, name, search, verb, fields, ...side }: OrderSide): ReportDefinition {
  const [dates, party, state] = [
    period('beginDate', 'endDate'),
    partner('companyId', side.partner),
    execution('status'),
  ]
  return {
    request: { method: 'GET', path, fixed: { type: 4 } },
    search: { placeholder: billSearch, ...search },
    bar: [dates, party, state],
    panel: [dates, party, remembered(handler('userId')), state, hideReversed('hideRedRushFlag')],
    card: {
      title: ['companyId_dictText'],
      state: fields.execution,
      figures: figures(`
        订单编号 orderNumber
        订货金额 allPrice price
        已${verb}金额 ${fields.executed} price
        终止金额 terminationAmount price
        未${verb}金额 ${fields.open} price`),
    },
    row: { page: `${reportFolder}/${name}/${name}Details` },
  }
}

/** The columns of the page for one order. */
export const executionColumns = ({ partner, verb, fields }: OrderSide, titles: { amount: string; finished: string }) =>
  columns(
    `
    订单编号 orderNumber sortable
    订单日期 orderTime shown fixed sortable
    ${partner} companyId_dictText fixed
    经手人 userId_dictText fixed
    仓库 hmxStorehouseId_dictText fixed
    ${verb}日期 ${fields.dueDate} fixed
    ${titles.amount} allPrice price fixed sortable
    已${verb}金额 ${fields.executed} price fixed sortable
    终止金额 terminationAmount price fixed sortable
    未${verb}金额 ${fields.open} price fixed
    执行状态 ${fields.execution} fixed
    ${titles.finished} ${fields.finished} fixed sortable
    单据状态 ${fields.status} fixed sortable`,
    extensions.order(),
    extensions.company(),
    extensions.storehouse(),
  )
