/*
 * Defines the page for entering the opening receivables and payables of partners, along with their
 * credit limits. Search and filters are taken over from the partner list.
 */
import { deleteAction } from '@/common/http/interface'
import { openingFigures } from '@/features/opening/definition'
import { partners } from '@/features/record/partners'
import { formatPrice } from '@/common/utils/numbers'

/**
 * A missing, zero or non-numeric amount gives an empty text, which `notes` then filters out.
 */
const owed = (word: string, amount: unknown) => (Number(amount ?? 0) ? `${word} ${formatPrice(amount)}` : '')

export default openingFigures({
  kind: partners,
  menu: '期初应收应付',
  title: '期初应收应付录入',
  exportName: '期初应收应付',
  search: partners.list.search,
  filters: partners.list.filters,
  // With only a receivable of 100, the second note shows just that part. With neither amount, it
  // says 未录入期初.
  notes: ({ hmxCompanyNatureId_dictText: nature, companyNumber, beginReceivable, beginPayable }) => [
    [nature, companyNumber].filter(Boolean).join(' '),
    [owed('应收', beginReceivable), owed('应付', beginPayable)].filter(Boolean).join('　') || '未录入期初',
  ],
  figures: [
    { key: 'beginReceivable', label: '期初应收款' },
    { key: 'beginPayable', label: '期初应付款' },
    { key: 'receivableQuota', label: '应收信用额度' },
    { key: 'payableQuota', label: '应付信用额度' },
  ],
  entry: (partner) => partner,
  save: 'enterOpeningCollectionAndPay',
  remove: (id) => deleteAction('/hmxCompany/hmxCompany/delete', { id }),
  nothingConfirmed: '请先选择需要修改的往来单位！',
})
