import { billKinds } from '@rules/bill/kinds'
import { tradeBill } from '@/features/bill/tradeBill'

export default tradeBill({
  kind: billKinds[6],
  partner: '客户',
  storehouse: '出货仓库',
  bid: 'sales',
  lists: [
    {
      side: 'out',
      title: '单据明细',
      layout: '销售出库单列配置',
      serials: 'choose',
      leaving: true,
      picker: { accessType: 'out' },
    },
  ],
  money: {
    accounts: '收款账户',
    paid: '本次收款',
    due: '应收金额',
    owed: '累计欠款',
    carried: '物流代收',
    paidName: '本次收款金额',
    dueName: '应收金额',
  },
  callIn: [
    { text: '调用销售订单', type: 5, query: { type: 1, curIndex: 0, title: '销售单据' } },
    { text: '调用采购入库单', type: 2, query: { type: 2, curIndex: 1, title: '采购单据' } },
    { text: '调用调拨单', type: 12, query: { type: 3, curIndex: 0, title: '库存单据' } },
  ],
  costChecked: [5],
  preview: '/pages/salesBills/printPreview/index',
})
