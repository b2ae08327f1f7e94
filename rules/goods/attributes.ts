/** Searches colours and sizes in their groups, and selects those of a goods. */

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

/** A group of colours or sizes, as a tab of the page on which they are selected. */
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
export const searchAttributes = (tabs: AttributeTab[], search: string): AttributeTab[] =>
  tabs.flatMap((tab) => {
    if (tab.text.includes(search)) return tab
    const children = tab.children.filter(({ text }) => text.includes(search))
    return children.length ? { ...tab, children } : []
  })

/** "Select all" in a group: selects all entries shown or, if they are selected, clears the group except `locked`. */
export function toggleAll(selected: string[], shown: string[], group: string[], locked: string[]): string[] {
  const missing = shown.filter((id) => !selected.includes(id))
  if (missing.length) return [...selected, ...missing]
  return selected.filter((id) => !group.includes(id) || locked.includes(id))
}
