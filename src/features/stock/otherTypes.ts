import { billTypes } from '@rules/bill/numbers'

/** The account book's own reasons for goods to come in (1) and to go out (2). */

export const otherTypesPath = '/hmxotherordertype/hmxOtherOrderType'

export interface OtherType {
  id: string
  description: string
}

export const directionOf = (billType: unknown) => (Number(billType) === billTypes.otherIn ? 1 : 2)
export const directionText = (inOrOut: number) => (inOrOut === 1 ? '入库' : '出库')
