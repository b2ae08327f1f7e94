/** What bills wait for, in the words with which their lists are opened. */

export const toAudit = '待审核'
export const toDeliver = '待发货'
export const toSettle = '待收付'

/** The numbers by which the page of those lists knows its sets of tabs. */
export const todoDomains = { sales: 11, purchases: 12, stock: 13, adjustments: 15 }
