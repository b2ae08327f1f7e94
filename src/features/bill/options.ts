import { getAction } from '@/common/http/interface'
import { useRetry } from '@/common/http/retry'
import { showText } from '@/common/utils/toast'
import type { Option } from '@/components/option'
import type { Bill } from '@rules/bill/types'
import { carrierState, isOffered, employeeState, type State } from '@rules/states'
import { computed, shallowRef, watch, type Ref } from 'vue'
import type { BillEditor } from './editor'

/** The options of the fields in a bill. */

/** Reads a list of records. If the server refuses, it shows the message and the list stays empty. */
export function useRecords<T>(path: string, params = {}) {
  const list = shallowRef<T[]>([])
  useRetry()(() => getAction<T[] | null>(path, params)).then(({ code, message, result }) => {
    if (code === 200) list.value = result ?? []
    else showText(message)
  })
  return list
}

/** Turns records into options. Stopped ones are disabled and listed last. */
export function optionsOf<Name extends string>(
  list: Record<Name | 'id', string>[],
  name: Name,
  state?: State,
): Option[] {
  const options = list.map((entry) => ({
    value: entry.id,
    text: entry[name],
    disable: state ? !isOffered(state, entry) : false,
  }))
  return options.sort((one, other) => Number(one.disable) - Number(other.disable))
}

export function useRecordOptions<Name extends string>(path: string, name: Name, params = {}, state?: State) {
  const list = useRecords<Record<Name | 'id', string>>(path, params)
  return computed(() => optionsOf(list.value, name, state))
}

/** Takes the name of a record from the options, if the server has sent only its id. */
export function nameById<B extends Bill>(
  { bill, quietly }: Pick<BillEditor<B>, 'bill' | 'quietly'>,
  id: keyof B,
  name: keyof B,
  options: Ref<Option[]>,
) {
  watch([options, () => !bill.value[name] && bill.value[id]], ([offered, id]) => {
    const found = id && offered.find(({ value }) => value === id)
    if (found) quietly((bill) => Object.assign(bill, { [name]: found.text }))
  })
}

export const useHandlers = () =>
  useRecordOptions('/dept/hmxAccountBookDept/getAllDeptUsers', 'realname', {}, employeeState)
export const useDepartments = () => useRecordOptions('/dept/hmxAccountBookDept/getDeptByAbId', 'deptName')
export const useCarriers = () => useRecordOptions('/hmxExpress/hmxExpress/listNoPage', 'expressName', {}, carrierState)
