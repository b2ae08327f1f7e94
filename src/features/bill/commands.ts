import { httpAction } from '@/common/http/interface'
import { sysConfig } from '@/common/utils/session'
import { showText } from '@/common/utils/toast'
import { showDialog, withLoading } from '@/platform/dialogs'
import { usePage } from '@/platform/page'
import { delays, wait } from '@/platform/timing'
import { billStatus, type Bill, type Consent } from '@rules/bill/types'
import { computed, toRaw } from 'vue'
import type { BillDefinition } from './definition'
import { sendWithConfirmations, withDefaultMessage, withOwnMessage } from './confirmations'
import { usePostscript } from './postscript'
import { useCommandRunner, type EditorCore } from './commandRunner'
import { confirmation } from './statusCommands'
import type { Wire } from './wire'

/** Saving and auditing a bill, and what follows automatically. */

/** Ignores further taps while a request for the bill is running. The work begins when `ready` has resolved. */
function oneAtATime(ready: () => Promise<unknown>) {
  let running: Promise<unknown> | undefined
  const alone =
    <Args extends unknown[]>(work: (...args: Args) => Promise<unknown>, busy = '') =>
    async (...args: Args): Promise<void> => {
      if (!running) await withLoading(ready())
      if (running) return void (busy && showText(busy))
      running = work(...args)
      await running.finally(() => (running = undefined))
    }
  return { alone, ended: async () => void (await running?.catch(() => undefined)) }
}

/** Saves the bill and shows the server's reply. Returns false if it was not saved. */
async function saveOnServer<B extends Bill>(
  definition: BillDefinition<B>,
  editor: EditorCore<B>,
  { passes, refusalsOf }: ReturnType<typeof useCommandRunner<B>>,
  confirmed: boolean,
): Promise<boolean> {
  const { kind, requests, checks } = definition
  const { bill, locked, usable, parts, words } = editor
  if (locked.value || !usable.value) return false
  const saving = bill.value
  const asks = !confirmed && sysConfig().prompt_on_save
  if (asks && !(await showDialog(confirmation('确定要保存当前单据吗？')))) return false
  // Only now, since a scan may have changed the bill while the dialog was open.
  if (bill.value !== saving || !(await passes(checks))) return false
  const { id, draft } = saving
  const [method, action] = id ? [requests.edit, 'edit'] : (['POST', 'add'] as const)
  async function send(consent: Consent) {
    // Reading thousands of lines is much slower through Vue's proxies.
    const request = definition.write(toRaw(saving) as B, consent, editor.stored)
    const reply = await httpAction<Wire>(method, `${kind.path}/${action}`, request, true).catch((error) => {
      editor.markOutdated()
      throw error
    })
    return withDefaultMessage('保存失败')(reply)
  }
  const reply = await editor.attempt(sendWithConfirmations(send, refusalsOf())).catch(withOwnMessage(words, '保存'))
  if (!reply) return false
  showText(id ? words.edited : words.added)
  editor.handleData(reply.result, draft)
  parts.forEach((part) => part.saved?.(bill.value.id, !id))
  return true
}

export function useBillCommands<B extends Bill>(definition: BillDefinition<B>, editor: EditorCore<B>) {
  const { audit } = definition.commands
  const { bill, may, usable, words } = editor
  const page = usePage()
  const { alone, ended } = oneAtATime(() => Promise.all(editor.parts.map((part) => part.arrived?.())))
  const { updatePostScript, postscriptStored } = usePostscript(definition, editor)
  const runner = useCommandRunner(definition, editor, postscriptStored)
  const { done, run } = runner

  const mayAudit = computed(() => bill.value.status === billStatus.saved && Boolean(audit && may.value[audit.right]))

  /** `confirmed`: the page has already asked for confirmation. */
  async function save(confirmed: boolean) {
    await postscriptStored()
    if (await saveOnServer(definition, editor, runner, confirmed)) await goOnAfterSave()
  }

  /** Belongs to the save: goods that are scanned meanwhile, often those of the next customer, must not join this bill. */
  async function goOnAfterSave() {
    const { id } = bill.value
    const { verify_order_after_document_saved, open_new_order_after_document_saved } = sysConfig()
    if (verify_order_after_document_saved && (audit ? mayAudit.value : may.value.ShenHe)) {
      // Under the mask, since the bill would stay unaudited without a word if the user left it before.
      await withLoading(wait(delays.autoAudit))
      if (page.isOpen() && bill.value.id === id) await onToExamine()
    } else if (open_new_order_after_document_saved) startNextBill()
  }

  async function onToExamine() {
    if (!audit || bill.value.status !== billStatus.saved || !usable.value) return
    if (!mayAudit.value) return showText(words.mayNotAudit)
    const isSaved = () => editor.isEdited() && words.saveFirst
    const question = sysConfig().prompt_on_verify ? confirmation('确定要审核当前单据吗？') : undefined
    const command = { question, ...audit, checks: [isSaved, ...(audit.checks ?? [])] }
    const audited = await run(command)
    if (audited && !audit.stays && bill.value.status === billStatus.audited) afterExamine()
  }

  function afterExamine() {
    if (sysConfig().open_new_order_after_document_verify) startNextBill()
  }

  function startNextBill() {
    if (may.value.LuRu && !editor.parts.some(({ isOnlyBill }) => isOnlyBill)) editor.startAnew()
  }

  return {
    mayAudit,
    done,
    /** Resolves when no request for the bill is running, so that lines can be added. */
    whenSaved: ended,
    confirmSave: alone(() => save(false), words.busy),
    saveUnasked: alone(() => save(true), words.busy),
    onToExamine: alone(onToExamine),
    afterExamine,
    updateOrder: alone(run),
    updatePostScript,
    postscriptStored,
  }
}
