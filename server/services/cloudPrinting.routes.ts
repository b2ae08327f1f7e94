/*
 * Keeps a list of cloud printers and, in two collections, the print records and print jobs of the
 * members who may print. A printer has to be added first, because records and jobs are refused
 * unless they name the deviceId of a stored one. Printing answers with the id of the new job, and
 * the two routes that read a job expect that id as cusOrderId.
 */
import { mayPrint } from '../access/books'
import { allowedIf, Refusal, Success, type Answer, type Call, type Routes } from '../core/api'
import { collection } from '../core/collection'
import { field, read, type Field, type Read } from '../core/input'
import { now } from '../core/time'
import { addCloudPrinter, cloudPrinters } from './cloudPrinters'

/**
 * Requests for cloud printers. The server cannot reach them: it only stores the jobs, and shows their documents. It
 * never reports a job as printed.
 */

const onlyStored = '本地服务器只保存打印任务，不会发往打印机'
const printing = (answer: Answer) => allowedIf(({ member }) => mayPrint(member), answer)
const requiredText = (label: string, most?: number) => field.required(field.text(label, most), `请输入${label}`)

const printer = {
  brand: field.text('打印机品牌', 50),
  name: requiredText('打印机名称', 50),
  deviceId: requiredText('制造编号', 50),
  checkCode: requiredText('校验码', 50),
}

/**
 * The sent text as a whole must equal the deviceId of one stored printer.
 */
const knownPrinter: Field<string> = (sent) => {
  const deviceId = field.text('云打印机')(sent)
  if (!cloudPrinters.find({ deviceId }).length) throw new Refusal('请先选择云打印机')
  return deviceId
}

const record = { orderId: field.required(field.text('单据'), '请先保存单据'), deviceIds: knownPrinter }
const job = { ...record, htmlCode: field.required(field.text('打印内容', 2_000_000), '本地服务器不绘制打印模板') }

type WithSender<Of> = Of & { userId: string; time: string }
/**
 * Spread after the sent fields when storing, so that the user and time of the call win over
 * anything of the same name.
 */
const senderAndTime = ({ user }: Call) => ({ userId: user.id, time: now() })

const records = collection<WithSender<Read<typeof record>>>('printRecords')
const jobs = collection<WithSender<Read<typeof job>>>('printJobs')

/** A stored job. Only its sender may see it, since the document may contain costs. */
function jobOf({ data, user }: Call) {
  const printJob = field.found('打印任务', jobs)(data.cusOrderId)
  if (printJob.userId !== user.id) throw new Refusal('只能查看自己的打印任务')
  return printJob
}

/**
 * The document is HTML that a client sent. The browser runs no scripts in it and loads nothing for
 * it except pictures; inline styles still apply.
 */
const sandboxed = {
  'Content-Type': 'text/html; charset=utf-8',
  'Content-Security-Policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src * data:",
}

/**
 * The printer list picks its fields one by one, which keeps checkCode out of the answer. A new
 * field of CloudPrinter therefore has to be added there to be shown.
 */
export default {
  'GET /hmxCloudPrint/hmxCloudPrint/queryPrinter': printing(() => ({
    records: cloudPrinters
      .find()
      .map(({ id, brand, name, deviceId }) => ({ id, brand, name, deviceId, note: onlyStored })),
  })),
  'POST /hmxCloudPrint/hmxCloudPrint/add': printing(({ data }) => addCloudPrinter(read(printer, data))),
  'POST /hmxuserorderprintrecord/hmxUserOrderPrintRecord/add': printing((call) =>
    records.add({ ...read(record, call.data), ...senderAndTime(call) }),
  ),
  'POST /hmxCloudPrinting/hmxCloudPrinting/print': printing(
    (call) => new Success(onlyStored, jobs.add({ ...read(job, call.data), ...senderAndTime(call) }).id),
  ),
  'GET /hmxCloudPrinting/hmxCloudPrinting/getResPrint': printing(
    (call) => new Success(onlyStored, { time: jobOf(call).time }),
  ),
  'GET /hmxCloudPrinting/hmxCloudPrinting/document': printing(
    (call) => new Response(jobOf(call).htmlCode, { headers: sandboxed }),
  ),
} satisfies Routes
