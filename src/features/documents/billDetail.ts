import { billKinds } from '@rules/bill/kinds'
import { billStatus, execution as executions } from '@rules/bill/types'
import { showText } from '@/common/utils/toast'
import { openBill } from '@/features/bill/open'
import type { ReportRow } from '@/features/report/definition'
import { detailPage, type DetailDefinition, type RecordPage } from '@/features/report/detail'

interface BillDetail extends Omit<DetailDefinition, 'buttons'> {
  type: number
  /** Delays or guards the opening of the bill by 查看单据. Without it, the bill opens at once. */
  paced?(open: () => void, page: RecordPage): () => void
  /** The bill can be chosen for 调单. These are the fields with its status. */
  choosable?: StateFields
}

interface StateFields {
  status: string
  /** The field with the execution status of an order, which must be open. */
  execution?: string
}

function refusal(record: ReportRow, { status, execution }: StateFields) {
  if (Number(record[status]) !== billStatus.audited) return '状态为‘已审核’的单据才可以选择！'
  if (execution && String(record[execution]) !== String(executions.open)) return '执行状态为‘未完成’的单据才可以选择！'
}

/** The page with the head of a bill. Its button opens the bill, or chooses it if another bill calls it in (调单). */
export const billDetail = ({ type, paced = (open) => open, choosable, ...definition }: BillDetail) =>
  detailPage({
    ...definition,
    buttons(record, page) {
      const { id, from } = page.params
      if (!choosable || from !== 'transfer') return [{ text: '查看单据', run: paced(() => openBill(type, id), page) }]
      return [
        // Two pages back, because the list of bills lies between this page and the calling bill.
        { text: '关闭', tone: 'quiet', run: () => page.back(2) },
        {
          text: '选择单据',
          run() {
            const refused = refusal(record, choosable)
            if (refused) return showText(refused)
            page.back(page.answer('transferBill', { billId: id, billName: billKinds[type].name }))
          },
        },
      ]
    },
  })
