import type { MasterRecord } from './kind'

export interface TreeNode {
  record: MasterRecord
  children: TreeNode[]
}

/** Puts a flat list under its parents; a record whose parent is not in the list stands at the top. */
export function getTreeDataByMap(list: MasterRecord[], parentKey: string): TreeNode[] {
  const nodes = new Map(list.map((record) => [String(record.id), { record, children: [] } as TreeNode]))
  const tops: TreeNode[] = []
  for (const node of nodes.values()) {
    const parent = nodes.get(String(node.record[parentKey]))
    ;(parent?.children ?? tops).push(node)
  }
  return tops
}

/** The records that bear the text in their name or code, or in their pinyin in capitals or in small letters. */
export function searchGoodsType(
  list: MasterRecord[],
  text: string,
  fields: { name: string; code: string; pinyin: string },
): MasterRecord[] {
  return list.filter((record) => {
    const [name, code, pinyin] = [fields.name, fields.code, fields.pinyin].map((key) => String(record[key] ?? ''))
    return [name, code, pinyin, pinyin.toUpperCase(), pinyin.toLowerCase()].some((known) => known.includes(text))
  })
}

/** The ids of a category and of all that lie below it. */
export function withBelow(id: string | undefined, list: MasterRecord[], parentKey: string) {
  const ids = new Set(id ? [id] : [])
  for (const above of ids) list.forEach((record) => String(record[parentKey]) === above && ids.add(record.id!))
  return ids
}

/** The found categories and all above them, in the order of the list. */
export function withAncestors(found: MasterRecord[], list: MasterRecord[], parentKey: string): MasterRecord[] {
  const parents = new Map(list.map((record) => [String(record.id), String(record[parentKey])]))
  const kept = new Set(found.map(({ id }) => String(id)))
  // A set also visits what is added to it on the way.
  for (const id of kept) kept.add(parents.get(id) ?? id)
  return list.filter(({ id }) => kept.has(String(id)))
}
