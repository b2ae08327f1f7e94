import { getAction } from '@/common/http/interface'
import { usePatience } from '@/common/http/patient'
import { showText } from '@/common/utils/toast'
import { shallowRef } from 'vue'

/** What the fields of a bill offer. */

interface Account {
  id: string
  bankName: string
  defaultFlag?: boolean | number | string
}
interface Handler {
  id: string
  realname: string
}
interface Carrier {
  id: string
  expressName: string
}

/** A refused list stays as it was. */
function useList<T>(path: string) {
  const list = shallowRef<T[]>([])
  const patiently = usePatience()
  const load = async () => {
    const { code, message, result } = await patiently(() => getAction<T[] | null>(path, {}))
    if (code === 200) list.value = result ?? []
    else showText(message)
  }
  return { list, load }
}

const isDefault = ({ defaultFlag }: Account) => [true, 1, '1', 'true'].includes(defaultFlag ?? false)

export function useBillOptions() {
  const accounts = useList<Account>('/hmxBank/hmxBank/listNoPage')
  const handlers = useList<Handler>('/dept/hmxAccountBookDept/getAllDeptUsers')
  const carriers = useList<Carrier>('/hmxExpress/hmxExpress/listNoPage')
  ;[accounts, handlers, carriers].forEach(({ load }) => load())
  return {
    accounts: accounts.list,
    handlers: handlers.list,
    carriers: carriers.list,
    /** Takes the money that nobody has given a place. */
    usualAccount: () => accounts.list.value.filter(isDefault).at(-1) ?? accounts.list.value[0],
  }
}
