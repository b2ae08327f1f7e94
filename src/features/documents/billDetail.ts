import { billKinds } from '@rules/bill/kinds'
import { billStatus, execution as executions } from '@rules/bill/types'
import { showText } from '@/common/utils/toast'
import { openBill } from '@/features/bill/open'
import type { ReportRow } from '@/features/report/definition'
import { detailPage, type DetailDefinition, type RecordPage } from '@/features/report/detail'

interface BillDetail extends Omit<DetailDefinition, 'buttons'> {
  type: number
  /** What 查看单据 does with the opening of the bill, where it does not open it at once. */
  paced?(open: () => void, page: RecordPage): () => void
  /** Another bill may take this one over; these fields tell how it stands. */
  choosable?: StateFields
}

interface StateFields {
  status: string
  /** Of an order, which must still be open. */
  execution?: string
}

function refusal(record: ReportRow, { status, execution }: StateFields) {
  if (Number(record[status]) !== billStatus.audited) return '状态为‘已审核’的单据才可以选择！'
  if (execution && String(record[execution]) !== String(executions.open)) return '执行状态为‘未完成’的单据才可以选择！'
}

/** Shows the head of a bill and leads to the bill, or hands it to the one that looks for a bill to take over. */
export const billDetail = ({ type, paced = (open) => open, choosable, ...definition }: BillDetail) =>
  detailPage({
    ...definition,
    buttons(record, page) {
      const { id, from } = page.params
      if (!choosable || from !== 'transfer') return [{ text: '查看单据', run: paced(() => openBill(type, id), page) }]
      return [
        // Between this page and the bill that asked lies the list of bills.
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
