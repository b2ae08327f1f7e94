import { billKinds } from '@/common/bill/kinds'
import { tradeBill } from '@/common/bill/tradeBill'

export default tradeBill({
  kind: billKinds[2],
  partner: '供应商',
  storehouse: '入货仓库',
  bid: 'purchase',
  lists: [
    {
      side: 'in',
      title: '单据明细',
      layout: '采购入库单',
      serials: 'enter',
      picker: { btype: 'cgrkd', sertialType: 'add' },
    },
  ],
  money: {
    accounts: '付款账户',
    paid: '本次付款',
    due: '单据金额',
    owed: '本次欠款',
    carried: '物流代付',
    paidName: '预付定金',
    dueName: '应付金额',
  },
  callIn: [
    { text: '调用采购订单', type: 1, query: { type: 2, curIndex: 0, title: '采购单据' } },
    { text: '调用采购入库单', type: 2, query: { type: 2, curIndex: 1, title: '采购单据' } },
    { text: '调用销售出库单', type: 6, query: { type: 1, curIndex: 1, title: '销售单据' } },
  ],
  costChecked: [15, 20],
  pricesAreCosts: true,
  preview: '/pages/purchaseBills/purchasePreview/purchasePreview',
})
