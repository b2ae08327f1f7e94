import { collection } from '../core/collection'

/** What expenses and other income are for. A deleted name is only hidden: bills and reports still tell it. */

export interface CostName {
  costName: string
  costNameType: string
  hidden?: boolean
}

export const costNameTypes = { expense: '1', income: '2' }

export const costNames = collection<CostName>('cost_name', ['costNameType,costName'])
