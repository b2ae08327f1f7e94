import type { Params } from '@/platform/stack'

/** The groups of the document query (单据查询), with the parameters of their pages. */
export const domains = {
  sales: { type: 1, title: '销售单据' },
  purchases: { type: 2, title: '采购单据' },
  stock: { type: 3, title: '库存单据' },
  adjustments: { type: 5, title: '调整单据' },
  production: { type: 6, title: '生产单据' },
}

/** The page and parameters for choosing a source bill for 调单 in the document query. */
export const inDocuments = (
  domain: keyof typeof domains,
  curIndex: number,
  title = domains[domain].title,
): [string, Params] => [
  '/pages/baobiao/AgencyDateils',
  { type: domains[domain].type, curIndex, from: 'transfer', title },
]
