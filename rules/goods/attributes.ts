/** Colours and sizes in their groups: searching them, and selecting those of a goods. */

export interface Attribute {
  id: string
  text: string
}

/** A group of colours or sizes, as the server returns it. */
export interface AttributeGroup {
  /** Missing on the entry that collects the colours or sizes without a group. */
  groupId?: string
  groupName: string
  children?: Attribute[] | null
}

export interface AttributeTab extends Attribute {
  children: Attribute[]
}

export const ungrouped = 'ungrouped'

export const asTab = ({ groupId, groupName, children }: AttributeGroup): AttributeTab => ({
  id: groupId ?? ungrouped,
  text: groupName,
  children: children ?? [],
})

/** Filters colours or sizes by text. A group whose own name matches keeps all its entries. */
export const searchAttributes = (tabs: AttributeTab[], wanted: string): AttributeTab[] =>
  tabs.flatMap((tab) => {
    if (tab.text.includes(wanted)) return tab
    const children = tab.children.filter(({ text }) => text.includes(wanted))
    return children.length ? { ...tab, children } : []
  })

/** "Select all" of a group: selects all entries shown or, if they are selected already, clears all but `locked`. */
export function toggleAll(chosen: string[], shown: string[], group: string[], locked: string[]): string[] {
  const missing = shown.filter((id) => !chosen.includes(id))
  if (missing.length) return [...chosen, ...missing]
  return chosen.filter((id) => !group.includes(id) || locked.includes(id))
}
