import { getJp } from '@rules/pinyin'
import type { Ref } from 'vue'
import type { MasterRecord } from './kind'

/** Takes over what the user entered; a new name brings its initials along. */
export function enterWithInitials(record: Ref<MasterRecord>, name: string, pinyin: string) {
  return async (entered: MasterRecord) => {
    const named = entered[name] !== record.value[name]
    record.value = entered
    if (!named) return
    const initials = await getJp(String(entered[name]))
    record.value = { ...record.value, [pinyin]: initials }
  }
}
