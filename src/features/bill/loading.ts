import { getAction, type Reply } from '@/common/http/interface'
import { readBill, useRetry } from '@/common/http/retry'
import { afterChangesAbove, announceBillChange } from '@/common/utils/billChanges'
import { showText } from '@/common/utils/toast'
import { randomKey } from '@/platform/randomKey'
import { usePage } from '@/platform/page'
import { delays } from '@/platform/timing'
import { getOrderStatusText } from '@rules/bill/status'
import type { Bill, ExtensionField } from '@rules/bill/types'
import type { BillDefinition } from './definition'
import { withEntered } from './extensionFields'
import type { BillState } from './state'
import type { Wire } from './wire'

/** Reads the settings of the extension fields again, keeping the entered values. */
async function readExtensionFields<B extends Bill>(orderType: number, { bill, quietly }: BillState<B>) {
  const current = bill.value
  const path = '/hmxOrderExtendField/hmxOrderExtendField/list'
  const { code, result } = await getAction<ExtensionField[] | null>(path, { orderType })
  if (code !== 200 || current !== bill.value) return
  const extendFields = withEntered(result ?? [], current.extendFields)
  if (extendFields.length || current.extendFields.length) quietly(() => (current.extendFields = extendFields))
}

/** Reads the bill on the page again where it may have changed on the server. */
function useReloading<B extends Bill>(
  definition: BillDefinition<B>,
  { bill, locked, changed }: BillState<B>,
  read: (id: string, showLoading: 'reading' | false) => Promise<Reply<Wire>>,
  handleData: (reply: Wire, draft: string) => void,
) {
  const withSilentRetry = useRetry({ silent: true })

  /**
   * Reads the bill again after a refusal, because somebody else may have changed it, or an earlier command may have
   * succeeded without a reply. Keeps unsaved changes, unless the status of the bill has changed. `afterCommand` shows also
   * figures that a command has changed without a new revision, such as the usable stock. Only a reading `inBackground`
   * lets the user go on meanwhile.
   */
  async function reloadUnlessEdited({ afterCommand = false, inBackground = false } = {}) {
    const { id, status, revision, draft } = bill.value
    const { code, result } = await read(id, !inBackground && 'reading')
    if (code !== 200 || bill.value.id !== id) return
    const [now, isEdited] = [definition.read(result), changed()]
    const isOther = now.status !== status
    if (locked.value || isOther || ((afterCommand || now.revision !== revision) && !isEdited)) handleData(result, draft)
    if (isOther && isEdited)
      showText(`单据${getOrderStatusText(now.status)}，之后的修改没有保存`, null, delays.noticeToast)
  }

  function reloadLater() {
    const { id } = bill.value
    if (id) withSilentRetry(async () => bill.value.id === id && reloadUnlessEdited({ inBackground: true }))
  }

  async function attempt<T>(change: Promise<T | undefined>): Promise<T | undefined> {
    const { id } = bill.value
    try {
      const reply = await change
      if (!reply && id && bill.value.id === id) await reloadUnlessEdited()
      return reply
    } catch (error) {
      reloadLater()
      throw error
    } finally {
      announceBillChange()
    }
  }

  // A delivery may have been made from this order.
  afterChangesAbove(usePage(), reloadLater)

  return { reloadUnlessEdited, reloadLater, attempt }
}

/** Loads bills into the page, first the one whose id is a parameter of the page. */
export function useLoading<B extends Bill>(definition: BillDefinition<B>, state: BillState<B>) {
  const { kind, requests } = definition
  const page = usePage<{ id?: string }>()
  // They are also read after each save. A failure would then replace the message that the bill has been saved.
  const withSilentRetry = useRetry({ silent: true })
  const getExtendDataList = () => kind.group && withSilentRetry(() => readExtensionFields(kind.group!, state))
  const read = (id: string, showLoading: 'reading' | false = 'reading') =>
    getAction<Wire>(`${kind.path}/${requests.read}`, { id }, showLoading)

  function show(next: B) {
    state.bill.value = next
    state.settle()
    if (!next.extendFields.length) getExtendDataList()
  }

  /** `draft` is the phone's own name for the bill. It stays the same when the bill is saved. */
  const handleData = (reply: Wire, draft = randomKey()) => show({ ...definition.read(reply), draft })

  /** Resolves when the page shows another bill, or stays. Undefined while it is not about to change. */
  let opening: Promise<unknown> | undefined
  function opens(work: Promise<void>): Promise<void> {
    const ended = work.catch(() => undefined).finally(() => opening === ended && (opening = undefined))
    opening = ended
    return work
  }

  async function openStored(id: string): Promise<void> {
    const reply = await readBill(() => read(id), page.isOpen)
    if (reply) handleData(reply)
    else page.back()
  }
  const getOrderDetailById = (id: string) => opens(openStored(id))

  page.on('refreshExtendData', getExtendDataList)
  if (page.params.id) getOrderDetailById(page.params.id)
  else getExtendDataList()

  return {
    show,
    opens,
    opening: () => opening,
    handleData,
    getOrderDetailById,
    getExtendDataList,
    ...useReloading(definition, state, read, handleData),
  }
}
