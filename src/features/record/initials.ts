import { getJp } from '@rules/pinyin'
import type { Ref } from 'vue'
import type { MasterRecord } from './recordKind'

let filling: Promise<unknown> = Promise.resolve()

/** Resolves when no initials are missing. Saving waits for it, since the first ones need a large library. */
export const initialsFilled = () => filling

/** Passes the pinyin initials of a name on as soon as they are known. */
export function fillInitials(name: string, fill: (initials: string) => void): Promise<void> {
  const filled = getJp(name).then(fill)
  filling = filled.catch(() => undefined)
  return filled
}

/**
 * Returns a function that replaces the record by a changed one. If the name has changed, it also fills in its pinyin
 * initials.
 */
export function enterWithInitials(record: Ref<MasterRecord>, nameKey: string, pinyinKey: string) {
  return async (changed: MasterRecord) => {
    const hasNewName = changed[nameKey] !== record.value[nameKey]
    record.value = changed
    if (!hasNewName) return
    await fillInitials(String(changed[nameKey]), (initials) => {
      record.value = { ...record.value, [pinyinKey]: initials }
    })
  }
}
