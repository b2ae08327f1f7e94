/** What bills wait for. The lists of waiting bills get one of these texts as a parameter. */

export const toAudit = '待审核'
export const toDeliver = '待发货'
export const toSettle = '待收付'

/** The parameter of the page with waiting bills that selects the group of bills. */
export const todoDomains = { sales: 11, purchases: 12, stock: 13, adjustments: 15 }
