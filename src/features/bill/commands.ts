import { getAction, httpAction } from '@/common/http/interface'
import { sysConfig } from '@/common/utils/session'
import { showText } from '@/common/utils/toast'
import type { Permissions } from '@/common/utils/util'
import { showModal } from '@/platform/dialogs'
import { usePage } from '@/platform/page'
import { delays } from '@/platform/timing'
import { refusalCodes } from '@rules/bill/numbers'
import { billStatus, type Bill, type Consent } from '@rules/bill/types'
import { computed, ref, type Ref } from 'vue'
import { firstRefusal } from './checks'
import { declined, type BillDefinition, type billWords, type Check, type Command, type EditorPart } from './definition'
import type { HeldBill } from './held'
import { accept, insist, orSaying, reworded, type Refusals } from './insist'
import { sure } from './statusCommands'
import type { Wire } from './wire'

/** Saving a bill, and what can be done with a saved one. */

interface Host<B extends Bill> extends HeldBill<B> {
  words: typeof billWords
  parts: EditorPart[]
  may: Ref<Permissions>
  usable: Ref<boolean>
  load(reply: Wire, draft?: string): void
  /** Reads the bill again where its status has changed. */
  showAsItIs(): Promise<void>
  startAnew(): void
}

/** One thing at a time is done with a bill, however often the user taps. */
function oneAtATime() {
  let running: Promise<unknown> | undefined
  const alone =
    <Args extends unknown[]>(work: (...args: Args) => Promise<unknown>, busy = '') =>
    async (...args: Args): Promise<void> => {
      if (running) return void (busy && showText(busy))
      running = work(...args)
      await running.finally(() => (running = undefined))
    }
  return { alone, ended: async () => void (await running?.catch(() => undefined)) }
}

const overCredit: Refusals = {
  [refusalCodes.overCredit]: (message) => accept({ compulsoryCredit: true }, { title: message, content: '是否继续?' }),
}

export function useBillCommands<B extends Bill>(definition: BillDefinition<B>, host: Host<B>) {
  const { kind, requests } = definition
  const { audit } = definition.commands
  const { bill, locked, may, usable, parts, words } = host
  const page = usePage()
  const { alone, ended } = oneAtATime()

  const mayAudit = computed(() => bill.value.status === billStatus.saved && Boolean(audit && may.value[audit.right]))
  /** What the user reads after a command has gone through. */
  const done = ref('')

  const refusalsOf = (command?: Command<B>): Refusals =>
    Object.assign({}, overCredit, ...parts.map((part) => part.refusals?.(command)))

  async function passes(checks: Check<B>[] = []): Promise<boolean> {
    const refusal = await firstRefusal(checks, bill.value, may.value)
    if (refusal && refusal !== declined) showText(refusal, null, delays.noticeToast)
    return !refusal
  }

  /** A scan may change the bill while the user is asked. */
  const stillWanted = async (saving: B) =>
    (await showModal(sure('确定要保存当前单据吗？'))) && bill.value === saving && passes(definition.checks)

  async function confirmSave() {
    await noting
    if (locked.value || !usable.value || !(await passes(definition.checks))) return
    const saving = bill.value
    if (sysConfig().prompt_on_save && !(await stillWanted(saving))) return
    const { id, draft } = saving
    const [method, action] = id ? [requests.edit, 'edit'] : (['POST', 'add'] as const)
    const send = (consent: Consent) =>
      httpAction<Wire>(method, `${kind.path}/${action}`, definition.write(saving, consent, host.stored), true).then(
        orSaying('保存失败'),
      )
    const reply = await insist(send, refusalsOf()).catch(reworded(words, '保存'))
    if (!reply) return
    showText(id ? words.edited : words.added)
    host.load(reply.result, draft)
    parts.forEach((part) => part.saved?.(bill.value.id, !id))
    goOnAfterSave()
  }

  function goOnAfterSave() {
    const { id } = bill.value
    const { verify_order_after_document_saved, open_new_order_after_document_saved } = sysConfig()
    if (verify_order_after_document_saved && (audit ? mayAudit.value : may.value.ShenHe)) {
      // By then the page may show another bill.
      page.later(delays.autoAudit, () => bill.value.id === id && alone(onToExamine)())
    } else if (open_new_order_after_document_saved && may.value.LuRu) host.startAnew()
  }

  async function onToExamine() {
    if (!audit || bill.value.status !== billStatus.saved || !usable.value) return
    if (!mayAudit.value) return showText(words.mayNotAudit)
    const saved = () => host.changed() && words.saveFirst
    const asked = sysConfig().prompt_on_verify ? sure('确定要审核当前单据吗？') : undefined
    const command = { question: asked, ...audit, checks: [saved, ...(audit.checks ?? [])] }
    const audited = await run(command)
    if (audited && !audit.stays && bill.value.status === billStatus.audited) afterExamine()
  }

  function afterExamine() {
    if (sysConfig().open_new_order_after_document_verify && may.value.LuRu) host.startAnew()
  }

  async function consentFor(command: Command<B>): Promise<Consent | undefined> {
    const consent: Consent = {}
    for (const { before = () => ({}) } of parts) {
      const given = await before(command)
      if (!given) return
      Object.assign(consent, given)
    }
    return consent
  }

  /** True when the command has gone through. */
  async function run(command: Command<B>): Promise<boolean> {
    await noting
    const { id, draft } = bill.value
    const stands = async () => bill.value.id === id && (await passes(command.checks))
    if (!(await stands()) || (command.question && !(await showModal(command.question)))) return false
    const given = await consentFor(command)
    // A scan may have changed the bill while the user was asked.
    if (!given || !(await stands())) return false
    const { refused = `${command.name}失败` } = command
    const send = (consent: Consent) => {
      const [action, params] = command.request(consent)
      const revision = bill.value.revision || undefined
      return getAction<Wire>(`${kind.path}/${action}`, { id, revision, ...params }, true).then(orSaying(refused))
    }
    const reply = await insist(send, refusalsOf(command), given).catch(reworded(words, command.name))
    if (bill.value.id !== id) return false
    if (!reply) return host.showAsItIs().then(() => false)
    if (command.becomes) become(command.becomes)
    else host.load(reply.result, draft)
    if (command.readsBack) await host.showAsItIs().catch(() => undefined)
    done.value = command.done
    parts.forEach((part) => part.done?.(command))
    return true
  }

  function become(changes: Partial<B>) {
    host.quietly((held) => Object.assign(held, changes))
    // What was entered and never saved is no part of a bill that is now locked.
    if (locked.value && host.changed()) host.showAsItIs()
  }

  /** The postscript of a locked bill is stored at once; other commands wait for it. */
  let noting: Promise<unknown> | undefined
  const updatePostScript = () => (noting = storePostScript().finally(() => (noting = undefined)))
  async function storePostScript() {
    const { id, postscript } = bill.value
    const [action, key = '', from] = requests.postscript ?? []
    if (!action || !(from === 'saved' ? id : locked.value)) return
    const { code, message, result } = await getAction(`${kind.path}/${action}`, { [key]: id, postscript })
    showText(code === 200 ? '附记修改成功！' : message)
    if (code !== 200 || bill.value.id !== id) return
    host.settleFields({ postscript, ...(typeof result === 'number' && { revision: result }) })
  }

  return {
    mayAudit,
    done,
    /** Whoever adds to the bill waits until the server has it as it was. */
    whenSaved: ended,
    confirmSave: alone(confirmSave, words.busy),
    onToExamine: alone(onToExamine),
    afterExamine,
    updateOrder: alone(run),
    updatePostScript,
  }
}
