import type { MasterRecord } from './recordKind'

export interface TreeNode {
  record: MasterRecord
  children: TreeNode[]
}

/** Makes a tree from a flat list. A record whose parent is not in the list is at the top. */
export function getTreeDataByMap(list: MasterRecord[], parentKey: string): TreeNode[] {
  const nodes = new Map(list.map((record) => [String(record.id), { record, children: [] } as TreeNode]))
  const tops: TreeNode[] = []
  for (const node of nodes.values()) {
    const parent = nodes.get(String(node.record[parentKey]))
    ;(parent?.children ?? tops).push(node)
  }
  return tops
}

/**
 * The records whose name, code or pinyin initials contain the text. The initials also match in capital or small
 * letters.
 */
export function searchGoodsType(
  list: MasterRecord[],
  text: string,
  fields: { name: string; code: string; pinyin: string },
): MasterRecord[] {
  return list.filter((record) => {
    const [name, code, pinyin] = [fields.name, fields.code, fields.pinyin].map((key) => String(record[key] ?? ''))
    return [name, code, pinyin, pinyin.toUpperCase(), pinyin.toLowerCase()].some((value) => value.includes(text))
  })
}

/** The ids of a category and of all categories below it. */
export function withDescendants(id: string | undefined, list: MasterRecord[], parentKey: string) {
  const ids = new Set(id ? [id] : [])
  // The loop also visits ids that it adds itself.
  for (const parent of ids) list.forEach((record) => String(record[parentKey]) === parent && ids.add(record.id!))
  return ids
}

/** The found categories and all above them, in the order of the list. */
export function withAncestors(found: MasterRecord[], list: MasterRecord[], parentKey: string): MasterRecord[] {
  const parents = new Map(list.map((record) => [String(record.id), String(record[parentKey])]))
  const ids = new Set(found.map(({ id }) => String(id)))
  // The loop also visits ids that it adds itself.
  for (const id of ids) ids.add(parents.get(id) ?? id)
  return list.filter(({ id }) => ids.has(String(id)))
}
