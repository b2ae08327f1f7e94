import { needs, paging, type Answer, type Routes } from '../core/api'
import { field, read } from '../core/input'
import { countVisits, pageOfVisits, shops } from './shop'

const days = { beginDate: field.day('开始日期'), endDate: field.day('结束日期') }
const seesShop = (answer: Answer) => needs('我的商城', 'view', answer)

export default {
  'GET /hmxRequestForm/hmxRequestForm/getRequestForm': seesShop(shops),
  'GET /goods/yoshopGoods/getAllUserAccess': seesShop(({ data }) => countVisits(read(days, data))),
  'GET /goods/yoshopGoods/getUserAccess': seesShop(({ data }) => pageOfVisits(read(days, data), paging(data))),
  // No shop hands its orders to this server.
  'GET /hmxAppletOrder/getAppletOrderCount': seesShop(() => 0),
} satisfies Routes
