import type { Fields } from '@rules/print/cloudTemplate'
import type { Template } from '../template/template'
import { receiptEnd, inHeadFont, receiptStart, selectedEntryLines, selectedRemark } from './receiptParts'
import { divider, type Row } from './rows'

/** The preview of a sales or production bill. `goods` are the rows of its goods table. */
export const goodsPreview = (template: Template, head: Fields, goods: Row[]): Row[] => [
  ...receiptStart(template),
  ...inHeadFont(template, selectedEntryLines(template[2], head)),
  divider,
  ...goods,
  ...selectedEntryLines(template[5], head),
  divider,
  ...selectedRemark(template),
  ...receiptEnd(template),
]
