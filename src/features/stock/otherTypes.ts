import { billTypes } from '@rules/bill/numbers'

/** The types of other inbound (1) and other outbound (2) bills, which each account book defines itself. */

export const otherTypesPath = '/hmxotherordertype/hmxOtherOrderType'

export interface OtherType {
  id: string
  description: string
}

export const directionOf = (billType: unknown) => (Number(billType) === billTypes.otherIn ? 1 : 2)
export const directionText = (inOrOut: number) => (inOrOut === 1 ? '入库' : '出库')
