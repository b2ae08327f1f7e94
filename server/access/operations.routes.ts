import { anyMember, needs, paging, text, type Call, type Routes } from '../core/api'
import { field } from '../core/input'
import { operations } from './operations'

const path = '/hmxOperationLog/hmxOperationLog'

function listed({ data }: Call) {
  const named = (['operationObject', 'operationType', 'createBy'] as const).filter((name) => text(data[name]))
  const [from, to] = [field.time('开始时间')(data.startDate), field.time('结束时间')(data.finishDate)]
  return operations.page({
    match: Object.fromEntries(named.map((name) => [name, text(data[name])])),
    between: ['operationTime', from, to || '9999'],
    search: text(data.keywords).trim(),
    ...paging(data),
  })
}

export default {
  [`GET ${path}/list`]: needs('操作日志', 'view', listed),
  // A log that is opened for another book takes these lists from the book in use, where the right may be missing.
  [`GET ${path}/getOperationObjectList`]: anyMember(() => operations.valuesOf('operationObject')),
  [`GET ${path}/getOperationTypeList`]: anyMember(() => operations.valuesOf('operationType')),
} satisfies Routes
