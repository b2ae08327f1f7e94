/** The conditions for which replenishment is suggested. */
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
