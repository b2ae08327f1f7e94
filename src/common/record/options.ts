import { shallowRef, type ShallowRef } from 'vue'
import type { Option, Options } from './kind'

/** Options that stand at once, or arrive when the server has answered. */
export function useOptions(options: Options): ShallowRef<Option[]> {
  const list = shallowRef<Option[]>([])
  const given = typeof options === 'function' ? options() : options
  if (Array.isArray(given)) list.value = given
  else given.then((loaded) => (list.value = loaded))
  return list
}
