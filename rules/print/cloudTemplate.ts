import type { Entries } from './fieldTable'

/** The page of a cloud printer, as the server keeps it for each type of bill. All lengths are pixels. */

export type Fields = Record<string, unknown>

export interface CloudFont {
  /** In templates of goods a text that ends in one character for the unit. */
  size: number | string
  bold: boolean
}

export interface CloudTitle extends CloudFont {
  underline: boolean
  content: string
}

interface CloudField {
  /** In a list; by key, the key names the field. */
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

export interface CloudFacts {
  columnData: Entries<CloudField>
  otherData?: Fields
}

export interface CloudLines {
  columnData: CloudColumn[]
  tableData: Fields[]
  /** What comes in with an exchange. */
  tableData1?: Fields[]
  /** The accounts of a settlement. */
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
  head: CloudFacts,
  lines: CloudLines,
  foot: CloudFacts,
  codes: { qrList: { selected: boolean; title: string; url: string }[] },
]
