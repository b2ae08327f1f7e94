import { getAction } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import type { Option } from '@/components/option'
import { usePage } from '@/platform/page'
import { shallowRef, type ShallowRef } from 'vue'
import type { CategoryKind } from './categoryKind'
import type { MasterRecord, Options } from './kind'

/** Options that stand at once, or are read again each time the page shows. */
export function useOptions(options: Options): ShallowRef<Option[]> {
  const list = shallowRef(Array.isArray(options) ? options : [])
  if (!Array.isArray(options)) usePage().onShow(async () => (list.value = await options()))
  return list
}

/** All categories of one kind, those below others too. */
export const categoryOptions =
  ({ path, list, fields }: CategoryKind) =>
  async (): Promise<Option[]> => {
    const { success, message, result } = await getAction<MasterRecord[] | null>(`${path}/${list}`, {})
    if (!success) showText(message)
    const records = (success && result) || []
    return records.map((record) => ({ value: record.id!, text: String(record[fields.name]) }))
  }
