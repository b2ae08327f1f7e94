import { getJp } from '@rules/pinyin'
import type { Ref } from 'vue'
import type { MasterRecord } from './recordKind'

/**
 * Returns a function that replaces the record by a changed one. If the name has changed, it also fills in its pinyin
 * initials.
 */
export function enterWithInitials(record: Ref<MasterRecord>, nameKey: string, pinyinKey: string) {
  return async (changed: MasterRecord) => {
    const hasNewName = changed[nameKey] !== record.value[nameKey]
    record.value = changed
    if (!hasNewName) return
    const initials = await getJp(String(changed[nameKey]))
    record.value = { ...record.value, [pinyinKey]: initials }
  }
}
