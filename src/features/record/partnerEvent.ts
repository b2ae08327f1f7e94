/** Each page that opens the partner picker expects its answer as another event. The first matching path applies. */
const suffixes: [RegExp, string][] = [
  [/^pages\/paymentBills\/billCollectionSettlement$/, '-skjsd'],
  [/^pages\/paymentBills\/billPaymentSettlement$/, '-fkjsd'],
  [/purchaseExchange/, '-cghhd'],
  [/purchaseOrder/, '-cgdd'],
  [/purchaseReturn/, '-cgthd'],
  [/purchaseWarehousing/, '-cgrkd'],
  [/salesDelivery/, '-xsckd'],
  [/salesExchange/, '-xshhd'],
  [/salesOrder/, '-xsdd'],
  [/salesReturn/, '-xsthd'],
  [/yingShouKuanZengJia/, '-yskzj'],
  [/yingShouKuanJianShao/, '-yskjs'],
  [/yingFuKuanZengJia/, '-yfkzj'],
  [/yingFuKuanJianShao/, '-yfkjs'],
  [/AgencyDateils/, '-djcx'],
  [/billGeneralSettlement/, '-ybfyd'],
  [/billOtherSettlement/, '-qtsrd'],
  [/collectAndPayDateils/, '-sfdjcx'],
  [/controlOverInvoices/, '-jxxxfp'],
  [/smartReplenish/, '-smart'],
  [/materialCodeAdd/, '-khwlbmxz'],
  [/materialCode/, '-khwlbm'],
  [/InputInvoice/, '-jxfpxx'],
  [/outputInvoice/, '-xxfpxx'],
  [/productionPlan/, '-scjhd'],
  [/ProductionDetails/, '-scjl'],
]

const getUpLevelPage = (path: string) => suffixes.find(([pattern]) => pattern.test(path))?.[1] ?? ''

/** The event with which the partner picker answers the page below it. */
export const partnerEvent = (pathBelow = '') => `selectCompany${getUpLevelPage(pathBelow)}`
