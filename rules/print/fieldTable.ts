/**
 * The fields that the print template of a type of bill can contain. Receipt printing finds its lines by their labels,
 * so no label may change.
 */

/** A field in the head or foot of a printed bill. */
export interface FieldEntry {
  props: string
  name: string
  /** Printed when the bill has no such field. */
  value?: string
  selected: boolean
}

/** A column of the goods table. The fields `moren…` are its default name and whether it is printed by default. */
export interface ColumnEntry {
  props: string
  morenName: string
  morenState: boolean
  [layout: string]: unknown
}

/** Fields as a list or by key, depending on the type of bill. Stored templates have the same form. */
export type Entries<Entry = FieldEntry> = Entry[] | Record<string, Entry>

export interface FieldTable {
  billHead: Entries
  billBody: Record<string, ColumnEntry>
  billFoot: Entries
}

/** Labels by field name, in the order of printing. */
export type Labels = Record<string, string>

/** Fields as a list. */
export const listed = (labels: Labels): FieldEntry[] =>
  Object.entries(labels).map(([props, name]) => ({ props, name, value: '', selected: true }))

export const byProps = <Entry extends { props: string }>(entries: Entry[]) =>
  Object.fromEntries(entries.map((entry) => [entry.props, entry]))

/** Fields by their key. */
export const keyed = (labels: Labels) => byProps(listed(labels))

export const column = (props: string, morenName: string, morenState = true): ColumnEntry => ({
  morenName,
  morenState,
  props,
})

export const notes = { remark: '备注', postscript: '附记' }
export const handler = { sysUserId_dictText: '经手人' }
