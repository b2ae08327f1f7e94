/*
 * Maps the request paths for the shop link and its visits to handlers, each behind the right to
 * view 我的商城. Count and page read the same period fields, so both work on equal bounds.
 */
import { needs, paging, type Answer, type Routes } from '../core/api'
import { field, read } from '../core/input'
import { countVisits, pageOfVisits, shops } from './shop'

const period = { beginDate: field.day('开始日期'), endDate: field.day('结束日期') }
const needsShop = (answer: Answer) => needs('我的商城', 'view', answer)

export default {
  'GET /hmxRequestForm/hmxRequestForm/getRequestForm': needsShop(shops),
  'GET /goods/yoshopGoods/getAllUserAccess': needsShop(({ data }) => countVisits(read(period, data))),
  'GET /goods/yoshopGoods/getUserAccess': needsShop(({ data }) => pageOfVisits(read(period, data), paging(data))),
  // Always 0: the shop does not send its orders to this server.
  'GET /hmxAppletOrder/getAppletOrderCount': needsShop(() => 0),
} satisfies Routes
