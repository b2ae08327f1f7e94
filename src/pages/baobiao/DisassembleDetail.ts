/*
 * Shows one disassembly bill with its goods before and after the work. The record is fetched by
 * id, then gets plain days, the figures of its outbound and inbound sides and the name of its
 * type. The columns read those added fields, while the two lists of goods come straight from the
 * bill.
 */
import { billKinds } from '@rules/bill/kinds'
import { formatNumber, formatUnitPrice, yuan } from '@/common/utils/numbers'
import { dayOf } from '@/features/documents/rows'
import { sidesOf } from '@/features/documents/stock'
import { columns, extensions } from '@/features/report/columns'
import type { ReportRow } from '@/features/report/definition'
import { detailPage, fetchRecord, type LineList } from '@/features/report/detail'
import { billTypes } from '@rules/bill/numbers'

/**
 * Both the address of the request and the type shown on the page come from this one entry.
 */
const { name, path } = billKinds[billTypes.disassembly]

/** The goods before or after a disassembly or assembly. `storehouse` is the name of their warehouse. */
const goodsList = (title: string, lines: unknown, storehouse: unknown): LineList => ({
  title,
  lines: (lines ?? []) as ReportRow[],
  card: {
    title: ['goodsName'],
    figures: [
      {
        label: '',
        field: 'price',
        lead: true,
        // Gives the price, the number and the unit in one text, such as "2.50 * 3箱" for a price
        // shown as 2.50. A missing unit leaves nothing after the number.
        text: ({ price, number, unit }) => `${yuan(price, formatUnitPrice)} * ${formatNumber(number)}${unit ?? ''}`,
      },
      { label: '编码', field: 'goodsNumber', short: true },
      { label: '仓库', field: 'storehouse', short: true, text: () => String(storehouse ?? '') },
    ],
  },
})

export default detailPage({
  table: '拆装单记录APP',
  heading: '详情',
  // Without a bill the result is undefined, so no record is built from added fields alone. Later
  // spreads win: the days replace the bill's own `verifyDate` and `commitTime`, and the fixed name
  // replaces any `orderType_dictText` that was sent.
  async read({ id }) {
    const bill = await fetchRecord(`${path}/queryById`, id)
    if (!bill) return
    const days = { verifyDate: dayOf(bill, 'verifyDate'), commitTime: dayOf(bill, 'commitTime') }
    return { ...bill, ...days, ...sidesOf(bill), orderType_dictText: name }
  },
  columns: columns(
    `
    审核日期 verifyDate
    单据日期 commitTime
    单据状态 billOrderStatus_dictText
    单据类型 orderType_dictText
    单据编号 orderNumber
    出库仓库 hmxCStorehouseId_dictText
    出库数量 outNumber number
    出库金额 outPrice price
    入库仓库 hmxRStorehouseId_dictText
    入库数量 inNumber number
    入库金额 inPrice price
    经手人 sysUserId_dictText
    备注 remark`,
    extensions.order(),
  ),
  // The warehouse is stored on the bill and not on its lines, so each list is handed the name for
  // its own side: C for the goods going out, R for those coming in.
  lists: (bill) => [
    goodsList('拆前明细', bill.outList, bill.hmxCStorehouseId_dictText),
    goodsList('拆后明细', bill.inList, bill.hmxRStorehouseId_dictText),
  ],
})
