import { getAction } from '@/common/http/interface'
import { useRetry } from '@/common/http/retry'
import { showText } from '@/common/utils/toast'
import type { Option } from '@/components/option'
import { usePage } from '@/platform/page'
import { shallowRef, type ShallowRef } from 'vue'
import type { CategoryKind } from './categoryKind'
import type { MasterRecord, Options } from './recordKind'

/** The options of a field. If they come from the server, they are read each time the page is shown. */
export function useOptions(options: Options): ShallowRef<Option[]> {
  const list = shallowRef(Array.isArray(options) ? options : [])
  const withRetry = useRetry()
  if (!Array.isArray(options)) usePage().onShow(async () => (list.value = await withRetry(async () => options())))
  return list
}

/** Returns a function that reads all categories of one kind as options, including those below others. */
export const categoryOptions =
  ({ path, list, fields }: CategoryKind) =>
  async (): Promise<Option[]> => {
    const { success, message, result } = await getAction<MasterRecord[] | null>(`${path}/${list}`, {})
    if (!success) showText(message)
    const records = (success && result) || []
    return records.map((record) => ({ value: record.id!, text: String(record[fields.name]) }))
  }
