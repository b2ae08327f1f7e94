import { getAction, postAction, reasonOr } from '@/common/http/interface'
import type { Fields } from '@rules/print/cloudTemplate'
import { cloudDocumentOf } from '@rules/print/types'
import type { PrintData } from '../printedBill'
import type { TemplateRecord } from '../template/records'
import { generatePrintHtml } from './goodsDocument'
import { baseDataFromBillData, settleDataFromBillData, stockDataFromBillData } from './printData'
import { generateSettleHtml } from './settleDocument'
import { generateStockHtml } from './stockDocument'

const documents = {
  goods: { fill: baseDataFromBillData, draw: generatePrintHtml },
  stock: { fill: stockDataFromBillData, draw: generateStockHtml },
  settlement: { fill: settleDataFromBillData, draw: generateSettleHtml },
}

/** The HTML page of a bill. Undefined if the template cannot be read. */
export function drawBill(bill: PrintData, template: string, partners: Fields[]): string | undefined {
  const { fill, draw } = documents[cloudDocumentOf(bill.billType) ?? 'goods']
  try {
    return draw(fill(template, bill, partners))
  } catch (error) {
    console.warn(error)
    return undefined
  }
}

/** The content of a print job: the id of a template that the server draws itself, or the HTML page drawn here. */
export function jobContent(bill: PrintData, { id, isNew, value }: TemplateRecord, partners: Fields[]) {
  if (Number(isNew) === 1) return { templateId: id, isNew: '1', orderType: bill.billType }
  const htmlCode = drawBill(bill, value, partners)
  return htmlCode ? { htmlCode } : undefined
}

const jobs = '/hmxCloudPrinting/hmxCloudPrinting'

/** The id of a job that was sent, or the error message. */
export type Outcome = { cusOrderId: string } | { failure: string }

/** Sends a job to the cloud printers, after adding it to the print records. */
export async function sendJob(orderId: string, deviceIds: string, content: Fields): Promise<Outcome> {
  const job = { ...content, orderId, printType: 1, deviceIds }
  try {
    const record = await postAction('/hmxuserorderprintrecord/hmxUserOrderPrintRecord/add', job)
    if (!record.success) return { failure: reasonOr(record.message, '记录打印记录失败') }
    const { success, message, result } = await postAction<string>(`${jobs}/print`, { ...job, appFlag: 0 })
    return success ? { cusOrderId: result } : { failure: reasonOr(message, '打印任务发送失败') }
  } catch {
    return { failure: '打印操作失败，请重试' }
  }
}

export const getJobResult = (cusOrderId: string) => getAction(`${jobs}/getResPrint`, { cusOrderId })
