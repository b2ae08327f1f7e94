import { collection } from '../core/collection'

/** The names of expenses and other income. A deleted name is only hidden, because bills and reports still show it. */

export interface CostName {
  costName: string
  costNameType: string
  hidden?: boolean
}

export const costNameTypes = { expense: '1', income: '2' }

export const costNames = collection<CostName>('cost_name', ['costNameType,costName'])
