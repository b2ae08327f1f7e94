import { nature } from '@rules/goods/choices'
import { postAction } from '@/common/http/interface'
import { allowsNegativeStock, loadParameters } from '@/common/utils/accountBooks'
import { getAccountBookId, sysConfig } from '@/common/utils/session'
import { seesCosts } from '@/common/utils/permissions'
import { showText } from '@/common/utils/toast'
import type { Command, EditorPart } from '@/features/bill/definition'
import { askForConsent, type Answer, type Refusals } from '@/features/bill/confirmations'
import { showDialog } from '@/platform/dialogs'
import { usePage } from '@/platform/page'
import { delays } from '@/platform/timing'
import { commandCodes, refusalCodes } from '@rules/bill/numbers'
import type { BillLine, Side } from '@rules/bill/types'
import { delcommafy, hiddenFigure } from '@rules/exact'

/** Handles the server's refusals about goods: short stock, sales below cost, missing costs, serial numbers. */

/** Asks for consent to negative stock if the account book allows it, else only shows the goods. */
const shortStock = (command?: string, alwaysAllowed?: boolean) => async (goods: string) => {
  const commandName = command ?? '保存'
  const allowed = alwaysAllowed || (await allowsNegativeStock())
  const [fault, outcome] = allowed
    ? ['库存不足', `是否继续${commandName}?`]
    : ['库存不足, 并且不允许负库存', `无法进行${commandName}!`]
  const dialog = command
    ? { title: `商品${goods}`, content: `${fault}\n${outcome}` }
    : { title: `商品${goods}${fault}`, content: outcome }
  return allowed ? askForConsent({ negativeInventory: true }, dialog) : void showDialog(dialog)
}

export const goodsRefusals = (showConflicts: (code: number, message: string) => void): EditorPart => ({
  refusals: (command): Refusals => ({
    [refusalCodes.shortStock]: shortStock(command?.name),
    [refusalCodes.goodsGone]: shortStock(command?.name, true),
    [refusalCodes.belowCost]: () =>
      askForConsent({ compulsory: true }, { title: '有商品销售单价低于成本价', content: '是否继续?' }),
    [refusalCodes.serialsTaken]: (message) => showConflicts(refusalCodes.serialsTaken, message),
    [refusalCodes.serialsRepeated]: (message) => showConflicts(refusalCodes.serialsRepeated, message),
  }),
})

/** For each command code, the side of the goods that must have a cost. */
export type CostChecked = Record<number, Side>

interface Cost {
  hmxGoodsId: string
  hmxStorehouseId?: string
  cosrPrice?: number | string | null
}

const bookFields = () => ({ hmxAccountBookId: getAccountBookId() })

/** Reads the cost per basic unit of the goods of each line in its warehouse, under the loading mask. */
export const readCosts = (lines: Pick<BillLine, 'goodsId' | 'hmxStorehouseId'>[]) =>
  postAction<Cost[] | null>(
    '/hmxStorehouseGoods/hmxStorehouseGoods/getTheCostPriceOfTheProduct',
    lines.map(({ goodsId, hmxStorehouseId }) => ({ ...bookFields(), hmxGoodsId: goodsId, hmxStorehouseId })),
    true,
  )

export function useCostCheck(lines: () => BillLine[], checked: CostChecked): EditorPart {
  const page = usePage()

  /**
   * Opens the page on which the user enters missing costs or accepts a cost of 0. Who may not enter costs cannot let goods
   * come in without one: they would be worth nothing.
   */
  async function askCosts(linesWithoutCost: BillLine[], commandCode: number): Promise<Answer> {
    const comesIn = commandCode === commandCodes.audit && linesWithoutCost[0].side === 'in'
    if (comesIn && !seesCosts())
      return showText(
        `${linesWithoutCost[0].goodsName}没有成本单价，请由可查看成本价的人员录入`,
        null,
        delays.noticeToast,
      )
    const list = linesWithoutCost.map((line) => ({ ...line, ...bookFields(), passthrough: undefined }))
    const input = '/pages/common/CostPriceInput'
    const answer = await page.openForResult<[unknown, number, boolean]>(
      input,
      { list, state: commandCode },
      'costPriceConfirm',
    )
    return answer && { allowZeroCost: answer[2] }
  }

  async function checkCostPriceZero({ code }: Pick<Command, 'code'>): Promise<Answer> {
    // Another user may have forbidden it since the phone read the parameters.
    if (sysConfig().allow_zero_cost) await loadParameters()
    if (sysConfig().allow_zero_cost) return { allowZeroCost: true }
    // A gift has rightly come in at 0. Who takes its receipt back would enter a cost that stays with these goods.
    const isReceivedGift = ({ side, isGive }: BillLine) => side === 'in' && isGive
    const goods = lines().filter(
      (line) => line.side === checked[code] && line.goodsNatureId === nature.goods && !isReceivedGift(line),
    )
    if (!goods.length) return {}
    const { success, message, result } = await readCosts(goods)
    if (!success) return showText(message)
    const costs = result ?? []
    // The page cannot tell whether a hidden cost is missing, so only the server checks it.
    if (costs.some(({ cosrPrice }) => cosrPrice === hiddenFigure)) return {}
    const missing = costs.filter(({ cosrPrice }) => !(delcommafy(cosrPrice) > 0))
    const linesWithoutCost = goods.filter((line) =>
      missing.some(
        ({ hmxGoodsId, hmxStorehouseId = line.hmxStorehouseId }) =>
          hmxGoodsId === line.goodsId && hmxStorehouseId === line.hmxStorehouseId,
      ),
    )
    return linesWithoutCost.length ? askCosts(linesWithoutCost, code) : { allowZeroCost: true }
  }

  const withoutCost = (code: number) => (message: string) => {
    const goodsLines = lines().filter(({ goodsId }) => goodsId === message.split('，')[1])
    const linesWithoutCost = code in checked ? goodsLines.filter(({ side }) => side === checked[code]) : goodsLines
    return linesWithoutCost.length ? askCosts(linesWithoutCost, code) : showText(message)
  }

  return {
    before: checkCostPriceZero,
    refusals: (command): Refusals => (command ? { [refusalCodes.noCost]: withoutCost(command.code) } : {}),
  }
}
