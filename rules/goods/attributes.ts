/** Colours and sizes, and which of them are chosen for a goods. */

export interface Attribute {
  id: string
  text: string
}

/** As the server lists it. */
export interface AttributeGroup {
  /** Missing on what lies in no group. */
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

/** A group whose name bears the text stays whole, of any other what bears it. */
export const searchAttributes = (tabs: AttributeTab[], wanted: string): AttributeTab[] =>
  tabs.flatMap((tab) => {
    if (tab.text.includes(wanted)) return tab
    const children = tab.children.filter(({ text }) => text.includes(wanted))
    return children.length ? { ...tab, children } : []
  })

/** Chooses all that is shown of a group or, when it is chosen already, gives up the whole group but for what must stay. */
export function toggleAll(chosen: string[], shown: string[], group: string[], locked: string[]): string[] {
  const missing = shown.filter((id) => !chosen.includes(id))
  if (missing.length) return [...chosen, ...missing]
  return chosen.filter((id) => !group.includes(id) || locked.includes(id))
}
