import { billKinds } from '@rules/bill/kinds'
import type { ReportRow } from '@/features/report/definition'
import { fetchRecord, type RecordParams } from '@/features/report/detail'

/** Reads the record for a page that shows the head of a bill, if the page does not get it from a list. */

/** Reads the head of a bill, which has the key `name` in the reply. Extension fields are in the head or beside it. */
export async function fetchHead(type: number, action: string, name: string, id?: string) {
  const reply = await fetchRecord(`${billKinds[type].path}/${action}`, id)
  if (!reply) return
  const head = { extendFields: reply.extendFields, ...(reply[name] as ReportRow) }
  return { ...head, orderType_dictText: billKinds[type].name } as ReportRow
}

/** Reads a production bill and adds the name of its type as `kindField`. If that fails, returns the tapped row. */
export const materialBill =
  (type: number, kindField: string) =>
  async ({ id, data }: RecordParams): Promise<ReportRow | undefined> => {
    const bill = id ? await fetchRecord(`${billKinds[type].path}/queryById`, id, 'reading') : undefined
    return bill ? { ...bill, [kindField]: billKinds[type].name } : (data as ReportRow | undefined)
  }
