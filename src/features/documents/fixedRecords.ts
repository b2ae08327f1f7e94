import { billKinds } from '@rules/bill/kinds'
import { showText } from '@/common/utils/toast'
import { columns } from '@/features/report/columns'
import { defineComponent, h } from 'vue'
import FixedRecord, { type FixedRecordDefinition } from './FixedRecord.vue'

/** Pages that show a row of a list in a fixed layout, with a button that opens the bill. */

const fixedRecord = (definition: FixedRecordDefinition) => defineComponent(() => () => h(FixedRecord, { definition }))

export const stockRecord = (editor: string, rows: string, more: Pick<FixedRecordDefinition, 'read' | 'section'> = {}) =>
  fixedRecord({
    ...more,
    columns: columns(rows),
    buttons: (open) => [
      { text: '打印', tone: 'quiet', run: () => showText('请打开单据，在“更多”中打印') },
      { text: '查看单据', run: () => open(editor) },
    ],
  })

export const goodsRows = `
  商品编码 goodsNumber
  商品名称 goodsName
  规格 norms
  单位 unit`

/** A page for one goods of a bill. `word` begins the titles of quantity and amount, such as 报损. */
export const goodsRecord = (type: number, word: string, action?: string) =>
  stockRecord(billKinds[type].page, `${goodsRows}\n${word}数量 sumNumber number\n${word}金额 sumPrice price`, {
    read: action && `${billKinds[type].path}/${action}`,
  })

export const settlementRecord = (word: '收' | '付', editor: string) =>
  fixedRecord({
    columns: columns(`
      发生日期 billDate
      结销状态 closingStatus_dictText
      单据编号 orderNumber off
      单据类型 orderType_dictText
      往来单位 hmxCompanyId_dictText
      经手人 sysUserId_dictText
      应${word}款类型 settlementType_dictText
      应${word}款 receivablePrice price
      代收金额 expressPayPrice price
      结算金额 billAccount price
      已${word}款 payPrice price
      余额 owePrice price
      计划结算日期 planDate
      对账日期 reconciliationDate
      对账人 reconciliationName
      单据备注 remark
      单据附记 postscript`),
    buttons: (open) => [{ text: '查看单据详情', run: () => open(editor) }],
  })
