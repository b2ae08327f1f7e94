import { billKinds } from '@rules/bill/kinds'
import { showText } from '@/common/utils/toast'
import { columns } from '@/features/report/columns'
import { billButton, detailPage, fetchRecord } from '@/features/report/detail'

/** Record pages whose rows cannot be arranged. They show what they are handed, and lead to the bill. */

/** `action` reads the bill, whose fields fill what the handed row leaves open. */
export const stockRecord = (type: number, rows: string, action?: string) =>
  detailPage({
    columns: columns(rows),
    read: async ({ id, item }) => ({
      ...(action && (await fetchRecord(`${billKinds[type].path}/${action}`, id))),
      ...item,
    }),
    buttons: (_, { params }) => [
      { text: '打印', tone: 'quiet', run: () => showText('请打开单据，在“更多”中打印') },
      billButton(type, params.id),
    ],
  })

export const goodsRows = `
  商品编码 goodsNumber
  商品名称 goodsName
  规格 norms
  单位 unit`

/** A goods with the quantity and the amount that the word names. */
export const goodsRecord = (type: number, word: string, action?: string) =>
  stockRecord(type, `${goodsRows}\n${word}数量 sumNumber\n${word}金额 sumPrice`, action)

export const settlementRecord = (type: 14 | 15, word: '收' | '付') =>
  detailPage({
    columns: columns(`
      发生日期 billDate
      结销状态 closingStatus_dictText
      单据类型 orderType_dictText
      往来单位 hmxCompanyId_dictText
      经手人 sysUserId_dictText
      应${word}款类型 settlementType_dictText
      应${word}款 receivablePrice
      代收金额 expressPayPrice
      结算金额 billAccount
      已${word}款 payPrice
      余额 owePrice
      计划结算日期 planDate
      对账日期 reconciliationDate
      对账人 reconciliationName
      单据备注 remark
      单据附记 postscript`),
    buttons: (_, { params }) => [{ ...billButton(type, params.id), text: '查看单据详情' }],
  })
