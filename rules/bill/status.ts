import { commandCodes } from './numbers'

const statusTexts: Record<string, string> = {
  0: '待审核',
  5: '已审核',
  10: '已作废',
  15: '待审核',
  20: '已红冲',
  25: '已终止',
  30: '已完成',
}

/** Empty for a bill that was never saved. */
export const getOrderStatusText = (status: number | string): string => statusTexts[status] ?? ''

const successTexts: Record<string, string> = {
  [commandCodes.complete]: '单据已完成',
  [commandCodes.terminate]: '单据终止成功',
  [commandCodes.audit]: '单据审核成功',
  [commandCodes.cancel]: '单据作废成功',
  [commandCodes.unaudit]: '单据反审成功',
  [commandCodes.reverse]: '单据红冲成功',
}

/** What the user reads once the server has carried out a status command. */
export const getMessageByChangeOrderStatus = (command: number | string): string => successTexts[command] ?? ''
