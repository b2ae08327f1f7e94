import { billStatus, execution, type Bill, type TradeBill } from './types'

/** New, empty bills. Phone and server both start from them, so that no field is ever missing. */

export const blankBill = (): Bill => ({
  id: '',
  draft: '',
  revision: 0,
  orderNumber: '',
  status: billStatus.fresh,
  date: '',
  isSupplement: false,
  sysUserId: '',
  sysUserName: '',
  extendFields: [],
  remark: '',
  postscript: '',
  attachments: [],
  createName: '',
  createOrderDate: '',
})

export const blankTradeBill = (): TradeBill => ({
  ...blankBill(),
  hmxCompanyId: '',
  hmxCompanyName: '',
  hmxStorehouseId: '',
  hmxOutStorehouseId: '',
  lines: [],
  paid: 0,
  accounts: [],
  execution: execution.open,
  dueDate: '',
  discountRate: 100,
  rebate: 0,
  logistics: null,
})
