import { paging, Refusal, Success, text, type Call } from '../core/api'
import { field, read } from '../core/input'
import { now } from '../core/time'
import { workplaceOf } from '../records/warehouses'
import { billFor, requireBillRight, refuseManyLines, refuseOutdated } from './access'
import { carryOut, executionCommands, redReverse, statusCommands, unaudit, type Command } from './commands'
import { familyOf, type Action } from './family'
import { saveBill } from './saving'
import { bills, type AnyBill, type StoredBill } from './store'

/** The request handlers that all bills share. Each family offers them under the names that its pages use. */

export const billToReply = (bill: StoredBill, call: Call) => familyOf(bill.kind).toReply(bill, call)

export function shownTogether(ids: string[], call: Call): object[] {
  refuseManyLines(ids)
  return ids.map((id) => billToReply(bills.get(id)!, call))
}

const idIn = ({ data }: Call, name = 'id') => field.text('单据')(data[name])

export const load: Action = (call, kinds) => billToReply(billFor(call, 'view', idIn(call), kinds), call)

function requestedKind({ data }: Call, kinds: number[]): number {
  const isMeant = (kind: number) => text(familyOf(kind).requestedType?.(data, kind)) === String(kind)
  const kind = kinds.length === 1 ? kinds[0] : kinds.find(isMeant)
  if (!kind) throw new Refusal('单据类型不正确')
  return kind
}

export const save: Action = (call, kinds) => {
  const kind = requestedKind(call, kinds)
  const { bill, consent } = familyOf(kind).read(call.data, kind)
  return billToReply(saveBill(call, kind, bill, consent), call)
}

const oldestFirst = '2'

/** Answers a request for the previous or next bill. `shownAt` writes the bill at a place; the oldest has place 0. */
export function previousOrNext(total: number, { data }: Call, shownAt: (place: number) => object) {
  const { pageNo } = paging(data)
  const place = text(data.orderFlag) === oldestFirst ? pageNo - 1 : total - pageNo
  return { records: pageNo <= total ? [shownAt(place)] : [], total, pages: total, size: 1 }
}

/** Previous and next bill in the order of creation. Each page has its own name for the field with the kind of bill. */
export const browse: Action = (call, kinds) => {
  const { type, orderType, billType, billOrderType } = call.data
  const asked = [type, orderType, billType, billOrderType].map((value) => Number(text(value)))
  const kind = asked.find((value) => kinds.includes(value)) ?? kinds[0]
  requireBillRight(call, kind, 'view')
  const visible = { kinds: [kind], workplace: workplaceOf(call).storehouseIds }
  return previousOrNext(bills.sums(visible).total, call, (place) => billToReply(bills.at(visible, place)!, call))
}

export const postscript: Action = (call, kinds) => {
  const { id, revision } = billFor(call, 'edit', idIn(call, 'orderId') || idIn(call), kinds)
  bills.change(id, { postscript: field.text('附记')(call.data.postscript), revision: revision + 1 })
  return new Success('附记修改成功！', revision + 1)
}

const consentFields = {
  negativeInventory: field.flag('负库存确认'),
  allowZeroCost: field.flag('零成本确认'),
  compulsoryCredit: field.flag('信用额度确认'),
}

function runCommand<B extends AnyBill>(command: Command<B>, call: Call, kinds: number[]): StoredBill<B> {
  const bill = billFor<B>(call, command.right, idIn(call), kinds)
  refuseOutdated(bill, field.figure('单据版本')(call.data.revision))
  return carryOut(command, bill, { call, consent: read(consentFields, call.data), time: now() })
}

/** Handles a request that stands for one command. The reply is the changed bill. */
export const commandRequest =
  <B extends AnyBill>(command: Command<B>): Action =>
  (call, kinds) =>
    billToReply(runCommand(command, call, kinds), call)

/** Handles a request that stands for several commands, and names one by its code. */
export const commandByCode =
  (commands: Record<number, Command>, name = 'code'): Action =>
  (call, kinds) => {
    const code = field.oneOf('操作', Object.keys(commands))(call.data[name])
    runCommand(commands[Number(code)], call, kinds)
  }

export const changeStatusByCode = commandByCode(statusCommands)
export const stopOrder = commandByCode(executionCommands)

export const reverseByFlag: Action = (call, kinds) =>
  commandRequest(field.flag('操作')(call.data.operationFlag) ? unaudit : redReverse)(call, kinds)
