import { getAction } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import type { MasterRecord, RecordKind } from './kind'

/** Nothing when the server refuses, which the user is told. */
export async function readRecord({ path, complete }: RecordKind, id: unknown): Promise<MasterRecord | undefined> {
  const { success, message, result } = await getAction<MasterRecord | null>(`${path}/queryById`, { id })
  if (success && result) return complete?.(result) ?? result
  showText(success ? '没有找到这条记录，可能已被删除' : message)
}
