import { paging, Refusal, Success, text, type Call } from '../../core/api'
import { field, read } from '../../core/input'
import { now } from '../../core/time'
import { warehouseRestriction } from '../../records/warehouses'
import { billFor, requireBillRight, refuseManyLines, refuseOutdatedBill } from './access'
import { runCommand, executionCommands, redReverse, statusCommands, unaudit, type Command } from './commands'
import { familyOf, type Action } from './family'
import { saveBill } from './saving'
import { bills, type AnyBill, type StoredBill } from './store'

/** Request handlers for bills of all kinds. Each family offers some of them, under the names that its pages request. */

export const billToReply = (bill: StoredBill, call: Call) => familyOf(bill.kind).toReply(bill, call)

export function billsToReply(ids: string[], call: Call): object[] {
  refuseManyLines(ids)
  return ids.map((id) => billToReply(bills.get(id)!, call))
}

const idIn = ({ data }: Call, name = 'id') => field.text('单据')(data[name])

export const load: Action = (call, kinds) => billToReply(billFor(call, 'view', idIn(call), kinds), call)

/** The kind of bill that a save request names, among those that share its path. */
function requestedKind({ data }: Call, kinds: number[]): number {
  const isRequested = (kind: number) => text(familyOf(kind).requestedType?.(data, kind)) === String(kind)
  const kind = kinds.length === 1 ? kinds[0] : kinds.find(isRequested)
  if (!kind) throw new Refusal('单据类型不正确')
  return kind
}

export const save: Action = (call, kinds) => {
  const kind = requestedKind(call, kinds)
  const { bill, consent } = familyOf(kind).read(call.data, kind)
  return billToReply(saveBill(call, kind, bill, consent), call)
}

const oldestFirst = '2'

/** Answers a request for the previous or next of several records. `replyAt` takes an index; the oldest record has 0. */
export function previousOrNext(total: number, { data }: Call, replyAt: (index: number) => object) {
  const { pageNo } = paging(data)
  const index = text(data.orderFlag) === oldestFirst ? pageNo - 1 : total - pageNo
  return { records: pageNo <= total ? [replyAt(index)] : [], total, pages: total, size: 1 }
}

/** The previous or next bill in the order of creation. Pages use different field names for the kind of bill. */
export const browse: Action = (call, kinds) => {
  const { type, orderType, billType, billOrderType } = call.data
  const types = [type, orderType, billType, billOrderType].map((value) => Number(text(value)))
  const kind = types.find((value) => kinds.includes(value)) ?? kinds[0]
  requireBillRight(call, kind, 'view')
  const visible = { kinds: [kind], workplace: warehouseRestriction(call).storehouseIds }
  return previousOrNext(bills.sums(visible).total, call, (index) => billToReply(bills.at(visible, index)!, call))
}

export const postscript: Action = (call, kinds) => {
  const bill = billFor(call, 'edit', idIn(call, 'orderId') || idIn(call), kinds)
  const shown = field.figure('单据版本')(call.data.revision)
  refuseOutdatedBill(bill, shown)
  // A page that names no revision goes on with the one that it has read.
  const revision = bill.revision + (shown ? 1 : 0)
  // With the draft name of this page, so that another one which has saved the bill before does not overwrite the text.
  const { postscript, draft } = read({ postscript: field.text('附记'), draft: field.text('单据') }, call.data)
  bills.change(bill.id, { postscript, draft, revision })
  return new Success('附记修改成功！', revision)
}

const consentFields = {
  compulsory: field.flag('操作确认'),
  negativeInventory: field.optional(field.flag('负库存确认')),
  allowZeroCost: field.flag('零成本确认'),
  compulsoryCredit: field.flag('信用额度确认'),
  canAsk: field.flag('可以提问'),
}

function runRequestedCommand<B extends AnyBill>(command: Command<B>, call: Call, kinds: number[]): StoredBill<B> {
  const bill = billFor<B>(call, command.right, idIn(call), kinds)
  refuseOutdatedBill(bill, field.figure('单据版本')(call.data.revision))
  return runCommand(command, bill, { call, consent: read(consentFields, call.data), time: now() })
}

/** A handler for requests that always run the same command. The reply is the changed bill. */
export const commandRequest =
  <B extends AnyBill>(command: Command<B>): Action =>
  (call, kinds) =>
    billToReply(runRequestedCommand(command, call, kinds), call)

/** A handler for requests that name one of several commands by its code. */
export const commandByCode =
  (commands: Record<number, Command>, name = 'code'): Action =>
  (call, kinds) => {
    const code = field.oneOf('操作', Object.keys(commands))(call.data[name])
    runRequestedCommand(commands[Number(code)], call, kinds)
  }

export const changeStatusByCode = commandByCode(statusCommands)
export const stopOrder = commandByCode(executionCommands)

export const reverseByFlag: Action = (call, kinds) =>
  commandRequest(field.flag('操作')(call.data.operationFlag) ? unaudit : redReverse)(call, kinds)
