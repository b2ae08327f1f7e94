import { allowsNegativeStock } from '@/common/utils/accountBooks'
import type { EditorPart } from '@/features/bill/definition'
import { askForConsent, type Refusals } from '@/features/bill/confirmations'
import { showDialog } from '@/platform/dialogs'
import { refusalCodes } from '@rules/bill/numbers'
import type { Side } from '@rules/bill/types'

/** The dialogs in which the user of a stock bill accepts a refusal, such as negative stock. */

const continueDialog = (content: string) => ({
  content,
  showCancel: true,
  cancelText: '终止',
  confirmText: '继续',
})
export const yesNoDialog = (content: string) => ({ content, showCancel: true, cancelText: '否', confirmText: '是' })

const acceptShortage = (goods: string, commandName: string) =>
  askForConsent({ negativeInventory: true }, continueDialog(`商品${goods}库存不足, 是否继续${commandName}?`))

async function shortStock(goods: string, commandName: string) {
  if (await allowsNegativeStock()) return acceptShortage(goods, commandName)
  showDialog({ content: `商品${goods}库存不足, 并且不允许负库存, 无法进行${commandName}!`, confirmText: '确定' })
}

/** Handles the server's refusals on stock bills. `side` is the direction in which the goods move. */
export const stockRefusals = (side: Side): EditorPart => ({
  refusals: (command): Refusals => {
    const commandName = command?.name ?? '保存'
    return {
      [refusalCodes.shortStock]: (goods) => shortStock(goods, commandName),
      [refusalCodes.goodsGone]: (goods) => acceptShortage(goods, side === 'in' ? '' : commandName),
      [refusalCodes.overCredit]: (message) => askForConsent({ compulsoryCredit: true }, yesNoDialog(message)),
      [refusalCodes.belowCost]: (goods) =>
        askForConsent({ compulsory: true }, yesNoDialog(`商品${goods}销售单价低于成本价`)),
    }
  },
})
