import type { Column } from '@/common/columns/column'
import type { Goods } from '@rules/goods/types'

/** The five extension fields of goods, which each account book names itself. */

type ExtensionField = `extendField${number}`
type Extensions = Pick<Goods, ExtensionField>
export type ExtensionColumn = Column & { props: ExtensionField }

export const extensionsOf = (layout: Column[]) =>
  layout.filter((column): column is ExtensionColumn => column.props.startsWith('extendField'))

export const titleOf = ({ zidingyiName, morenName }: Column) => zidingyiName || morenName

/** The text of one extension field for several goods. */
export interface CommonText {
  field: ExtensionField
  title: string
  text: string
  /** The text before the user changed it: the different texts of the goods, joined by commas. */
  original: string
}

export const commonTexts = (fields: ExtensionColumn[], goods: Extensions[]): CommonText[] =>
  fields.map((column) => {
    const text = [...new Set(goods.map((one) => one[column.props]).filter(Boolean))].join()
    return { field: column.props, title: titleOf(column), text, original: text }
  })

/** The fields to save. If the goods have different texts in a field, they keep them unless the user typed another. */
export function textsToWrite(texts: CommonText[]): Extensions {
  const textsToSave = texts.filter(({ text, original }) => text !== original || (text && !text.includes(',')))
  return Object.fromEntries(textsToSave.map(({ field, text }) => [field, text]))
}

/** The fields that get another text in this goods. In others, somebody may have written a new one since it was read. */
export const changedTexts = (goods: Extensions, written: Extensions) =>
  (Object.keys(written) as ExtensionField[]).filter((field) => (goods[field] ?? '') !== written[field])
