import type { Fields } from '@rules/print/cloudTemplate'
import type { Template } from '../template/template'
import { closing, inHeadFont, opening, tickedEntries, tickedRemark } from './blocks'
import { rule, type Row } from './rows'

/** What the previews of sales and of production show around their goods. */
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
