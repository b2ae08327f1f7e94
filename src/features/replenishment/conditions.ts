/** What an analysis of the stock is to look at. */
export const blankConditions = () => ({
  goodsId: '',
  goodType: '',
  goodsTypeName: '',
  isConsiderPending: false,
  isConsiderPendingOrder: false,
  purchasePriceStart: '',
  purchasePriceEnd: '',
  replenishmentType: 1,
  storehouseId: '',
  companyId: '',
  hmxCompanyName: '',
})
export type Conditions = ReturnType<typeof blankConditions>
