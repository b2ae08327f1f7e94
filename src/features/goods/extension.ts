import type { Column } from '@/common/columns/column'
import type { Goods } from '@rules/goods/types'

/** The five fields of a goods that each account book names itself. */

type ExtensionField = `extendField${number}`
type Extensions = Pick<Goods, ExtensionField>
export type ExtensionColumn = Column & { props: ExtensionField }

export const extensionsOf = (layout: Column[]) =>
  layout.filter((column): column is ExtensionColumn => column.props.startsWith('extendField'))

export const titleOf = ({ zidingyiName, morenName }: Column) => zidingyiName || morenName

/** One text for a field of several goods. */
export interface CommonText {
  field: ExtensionField
  title: string
  text: string
  /** What stood there before the user changed anything: the different texts of the goods, joined by commas. */
  first: string
}

export const commonTexts = (fields: ExtensionColumn[], goods: Extensions[]): CommonText[] =>
  fields.map((column) => {
    const text = [...new Set(goods.map((one) => one[column.props]).filter(Boolean))].join()
    return { field: column.props, title: titleOf(column), text, first: text }
  })

/** Goods that differ in a field keep their own texts until the user types another one. */
export function textsToWrite(texts: CommonText[]): Extensions {
  const written = texts.filter(({ text, first }) => text !== first || (text && !text.includes(',')))
  return Object.fromEntries(written.map(({ field, text }) => [field, text]))
}
