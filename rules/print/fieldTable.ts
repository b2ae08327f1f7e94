/** What a template offers of one type of bill. Receipts find their lines by these labels: none may be reworded. */

/** A line of the head or of the foot. */
export interface FieldEntry {
  props: string
  name: string
  /** Stands in where the bill lacks the field. */
  value?: string
  selected: boolean
}

export interface ColumnEntry {
  props: string
  morenName: string
  morenState: boolean
  [layout: string]: unknown
}

/** Some types keep their entries in a list and others by key; a stored template keeps the form. */
export type Entries<Entry = FieldEntry> = Entry[] | Record<string, Entry>

export interface FieldTable {
  billHead: Entries
  billBody: Record<string, ColumnEntry>
  billFoot: Entries
}

/** The label of each field, in the order of printing. */
export type Labels = Record<string, string>

export const listed = (labels: Labels): FieldEntry[] =>
  Object.entries(labels).map(([props, name]) => ({ props, name, value: '', selected: true }))

export const byProps = <Entry extends { props: string }>(entries: Entry[]) =>
  Object.fromEntries(entries.map((entry) => [entry.props, entry]))

export const keyed = (labels: Labels) => byProps(listed(labels))

export const column = (props: string, morenName: string, morenState = true): ColumnEntry => ({
  morenName,
  morenState,
  props,
})

export const notes = { remark: '备注', postscript: '附记' }
export const handler = { sysUserId_dictText: '经手人' }
