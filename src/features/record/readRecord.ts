import { getAction } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import type { MasterRecord, RecordKind } from './recordKind'

/** Reads a record by its id. If that fails, shows the reason and returns undefined. */
export async function readRecord({ path, loadDetails }: RecordKind, id: unknown): Promise<MasterRecord | undefined> {
  const { success, message, result } = await getAction<MasterRecord | null>(`${path}/queryById`, { id })
  if (success && result) return loadDetails?.(result) ?? result
  showText(success ? '没有找到这条记录，可能已被删除' : message)
}
