import { handleObjectToArray } from '@/common/utils/util'
import type { Fields } from '@rules/print/cloudTemplate'
import type { ColumnEntry, Entries, FieldEntry } from '@rules/print/fieldTable'

/** The template of a receipt. It is stored as a list of nine sections, and code refers to a section by its position. */

export interface Font {
  /** One of `fontSizes`. */
  size: number
  bold: boolean
  underline?: boolean
}

export interface Title extends Font {
  content: string
}

export interface QrEntry {
  id: string
  title: string
  url: string
  titleEdit: boolean
  selected: boolean
}

export interface Section {
  title: string
  sort: number
  unfold: boolean
  hide?: boolean
}

/** A section in which the user selects fields. `otherData` has sample values, which are stored but never printed. */
type FieldSection = Section & { columnData: Entries<FieldEntry & Partial<Font>>; otherData?: Fields }

export type Template = [
  name: Section & { type: string },
  style: Section & {
    logo: { url: string; selected: boolean }
    titleStyle: Title
    subTitleStyle: Title
    tableHead: Font
    tableBody: Font
  },
  head: FieldSection,
  goods: FieldSection,
  lines: Section & { columnData: Entries<ColumnEntry>; tableData?: Fields[]; tableData1?: Fields[] },
  amounts: FieldSection,
  logistics: FieldSection & { showExpress: boolean },
  remarks: Section & { remark?: string; showRemark: boolean; showTime: boolean; bottomGreeting?: string },
  codes: Section & { qrList: QrEntry[] },
]

/** From the smallest to the largest. `value` is stored in templates, `pixels` is the size on the screen. */
export const fontSizes = [
  { value: 0, text: '小号', pixels: 12 },
  { value: 9, text: '中小', pixels: 18 },
  { value: 25, text: '中号', pixels: 24 },
  { value: 17, text: '中大', pixels: 30 },
  { value: 34, text: '大号', pixels: 36 },
]

export const getFontSizePx = (size?: number) =>
  `${(fontSizes.find(({ value }) => value === size) ?? fontSizes[0]).pixels}px`

export const entriesOf = <Entry>({ columnData }: { columnData: Entries<Entry> }) =>
  handleObjectToArray(columnData ?? [])

export const selectedOf = <Entry extends { selected: boolean }>(section: { columnData: Entries<Entry> }) =>
  entriesOf(section).filter(({ selected }) => selected)

export const shownColumns = (template: Template) => entriesOf(template[4]).filter(({ morenState }) => morenState)

/** Parses a stored template. Undefined if the text is not one. */
export function readTemplate(value: string): Template | undefined {
  try {
    const sections: unknown[] = JSON.parse(value)
    return sections.length === 9 && sections.every(Boolean) ? (sections as Template) : undefined
  } catch {
    return undefined
  }
}
