/** The conditions for which replenishment is suggested. */
export const blankConditions = () => ({
  goodsId: '',
  /** The category of goods: empty for all, undefined until the user has chosen. */
  goodType: undefined as string | undefined,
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
