import { commandCodes } from './numbers'
import { billStatus, execution, preAudited } from './types'

const statusTexts: Record<string, string> = {
  [billStatus.saved]: '待审核',
  [preAudited]: '已预审',
  [billStatus.audited]: '已审核',
  [billStatus.voided]: '已作废',
  [commandCodes.unaudit]: '待审核',
  [billStatus.reversed]: '已红冲',
  [billStatus.terminated]: '已终止',
  [billStatus.completed]: '已完成',
}

export const executionTexts: Record<string, string> = {
  [execution.open]: '未完成',
  [execution.completed]: '已完成',
  [execution.terminated]: '已终止',
}

/** The label of a bill status; empty for a bill that was never saved. */
export const getOrderStatusText = (status: number | string): string => statusTexts[status] ?? ''

const successTexts: Record<string, string> = {
  [commandCodes.complete]: '单据已完成',
  [commandCodes.terminate]: '单据终止成功',
  [commandCodes.audit]: '单据审核成功',
  [commandCodes.cancel]: '单据作废成功',
  [commandCodes.unaudit]: '单据反审成功',
  [commandCodes.reverse]: '单据红冲成功',
}

/** The success message of a command that changes the status of a bill. */
export const getMessageByChangeOrderStatus = (command: number | string): string => successTexts[command] ?? ''
