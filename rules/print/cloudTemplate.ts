import type { Entries } from './fieldTable'

/** The print template for cloud printers, which the server stores for each type of bill. All lengths are in pixels. */

export type Fields = Record<string, unknown>

export interface CloudFont {
  /** The font size; in templates for bills of goods a text that ends in one character for the unit. */
  size: number | string
  bold: boolean
}

export interface CloudTitle extends CloudFont {
  underline: boolean
  content: string
}

interface CloudField {
  /** The name of the field, if the fields are a list; else it is the key of the entry. */
  props?: string
  name: string
  selected: boolean
  value?: unknown
}

export interface CloudColumn {
  props: string
  morenName: string
  morenState: boolean
  width?: number
}

/** The head or the foot of the document. */
export interface CloudFields {
  columnData: Entries<CloudField>
  otherData?: Fields
}

/** The tables of the document. */
export interface CloudLines {
  columnData: CloudColumn[]
  tableData: Fields[]
  /** The second goods table of an exchange: the goods that come in. */
  tableData1?: Fields[]
  /** Columns of the table of accounts in a settlement. */
  topColumnData?: CloudColumn[]
  topTableData?: Fields[]
}

export type CloudTemplate = [
  kind: { type: string; showPrintTime?: boolean; printTime?: string },
  paper: { typeValue: string; padding: Record<'top' | 'bottom' | 'left' | 'right', number> },
  style: {
    logo: { selected: boolean; url: string }
    titleStyle: CloudTitle
    subTitleStyle: CloudTitle
    tableHead: CloudFont
    tableBody: CloudFont
  },
  heights: { headHeight: number; rowHeight: number; footHeight: number },
  head: CloudFields,
  lines: CloudLines,
  foot: CloudFields,
  codes: { qrList: { selected: boolean; title: string; url: string }[] },
]
