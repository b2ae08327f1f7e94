import { usePage } from '@/platform/page'
import { shallowRef, type ShallowRef } from 'vue'
import type { Option, Options } from './kind'

/** Options that stand at once, or are read again each time the page shows. */
export function useOptions(options: Options): ShallowRef<Option[]> {
  const list = shallowRef(Array.isArray(options) ? options : [])
  if (!Array.isArray(options)) usePage().onShow(async () => (list.value = await options()))
  return list
}
