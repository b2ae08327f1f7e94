import { billKinds } from '@rules/bill/kinds'
import type { ReportRow } from '@/features/report/definition'
import { fetchRecord, type RecordParams } from '@/features/report/detail'

/** How the pages of single bills read them, where no list hands them a row. */

/** The head stands under a name of its own in the reply, its extension fields in it or beside it. */
export async function fetchHead(type: number, action: string, name: string, id?: string) {
  const reply = await fetchRecord(`${billKinds[type].path}/${action}`, id)
  if (!reply) return
  const head = { extendFields: reply.extendFields, ...(reply[name] as ReportRow) }
  return { ...head, orderType_dictText: billKinds[type].name } as ReportRow
}

/** A bill of materials, which tells its kind in the named field; until it is there, what the page was handed stands. */
export const materialBill =
  (type: number, kindField: string) =>
  async ({ id, data }: RecordParams): Promise<ReportRow | undefined> => {
    const bill = id ? await fetchRecord(`${billKinds[type].path}/queryById`, id, true) : undefined
    return bill ? { ...bill, [kindField]: billKinds[type].name } : (data as ReportRow | undefined)
  }
