import type { Fields } from '@rules/print/cloudTemplate'
import type { Template } from '../template/template'
import { closing, inHeadFont, opening, tickedEntries, tickedRemark } from './blocks'
import { rule, type Row } from './rows'

/** The preview of a sales or production bill. `goods` are the rows of its goods table. */
export const aroundGoods = (template: Template, head: Fields, goods: Row[]): Row[] => [
  ...opening(template),
  ...inHeadFont(template, tickedEntries(template[2], head)),
  rule,
  ...goods,
  ...tickedEntries(template[5], head),
  rule,
  ...tickedRemark(template),
  ...closing(template),
]
