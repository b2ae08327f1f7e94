import { accAdd, accAddMoreParam, accSubMoreParam } from '../exact'
import type { Bill } from './types'

export interface BillAmounts {
  /** What the lines come to. */
  total: number
  /** Less the rebate. */
  due: number
  /** What is paid now, by the partner and through the carrier. */
  settled: number
  owed: number
  /** 0 open, 1 partly settled, 2 settled. */
  closingStatus: '0' | '1' | '2'
}

export function billAmounts({
  lines,
  rebate,
  paid,
  logistics,
}: Pick<Bill, 'lines' | 'rebate' | 'paid' | 'logistics'>): BillAmounts {
  const total = accAddMoreParam(lines.map((line) => line.allPrice))
  const due = accSubMoreParam([total, rebate])
  const settled = accAdd(paid, logistics?.expressPayPrice)
  const owed = accSubMoreParam([due, settled])
  const closingStatus = !due || !owed ? '2' : settled > 0 && settled < due ? '1' : '0'
  return { total, due, settled, owed, closingStatus }
}
