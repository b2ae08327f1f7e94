/*
 * Answers requests for the operation log and for the values that its filters offer. The list is
 * built in three steps: filters from the request, a restriction for members without the right to
 * the log, and typed costs added to the text for those who may see them.
 */
import { anyMember, paging, text, type Call, type Routes } from '../core/api'
import { field } from '../core/input'
import { may, seesCosts } from './books'
import { operations } from './operations'

const path = '/hmxOperationLog/hmxOperationLog'

/** Lists the operation log. Members without permission for it see only their own operations. */
function listOperations({ data, member, user }: Call) {
  const filters = (['operationObject', 'operationType', 'createBy'] as const).filter((name) => text(data[name]))
  const [from, to] = [field.time('开始时间')(data.startDate), field.time('结束时间')(data.finishDate)]
  const match = Object.fromEntries(filters.map((name) => [name, text(data[name])]))
  // Without a `createBy` filter this is the member's own id. Somebody else's id becomes an empty
  // list, not the member's own entries.
  const ownOperations = { createBy: (match.createBy ?? user.id) === user.id ? user.id : [] }
  const found = operations.page({
    match: may(member, '操作日志', 'view') ? match : { ...match, ...ownOperations },
    ...((from || to) && { between: ['operationTime', from, to || '9999'] }),
    search: text(data.keywords).trim(),
    ...paging(data),
  })
  // Takes `costs` out of the entry, so that the field itself is never sent.
  const withCosts = ({ costs, ...entry }: (typeof found.records)[number]) =>
    costs && seesCosts(member) ? { ...entry, operationContent: `${entry.operationContent} ${costs}` } : entry
  return { ...found, records: found.records.map(withCosts) }
}

export default {
  [`GET ${path}/list`]: anyMember(listOperations),
  [`GET ${path}/getOperationObjectList`]: anyMember(() => operations.valuesOf('operationObject')),
  [`GET ${path}/getOperationTypeList`]: anyMember(() => operations.valuesOf('operationType')),
} satisfies Routes
