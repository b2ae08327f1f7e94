import { getAction } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import type { Permissions } from '@/common/utils/permissions'
import { showDialog } from '@/platform/dialogs'
import { delays } from '@/platform/timing'
import { refusalCodes } from '@rules/bill/numbers'
import type { Bill, Consent } from '@rules/bill/types'
import { ref, type Ref } from 'vue'
import { firstRefusal } from './checks'
import { declined, type BillDefinition, type billWords, type Check, type Command, type EditorPart } from './definition'
import type { BillState } from './state'
import {
  askForConsent,
  sendWithConfirmations,
  withDefaultMessage,
  withOwnMessage,
  type Refusals,
} from './confirmations'
import type { Wire } from './wire'

/** What the commands need of the editor. */
export interface EditorCore<B extends Bill> extends BillState<B> {
  words: typeof billWords
  parts: EditorPart[]
  may: Ref<Permissions>
  usable: Ref<boolean>
  /** Shows a bill as the server has sent it. */
  handleData(reply: Wire, draft?: string): void
  /** Waits for a request that changes the bill. Unless it succeeds, the page reads the bill again. */
  attempt<T>(change: Promise<T | undefined>): Promise<T | undefined>
  /** Reads the bill again. Keeps unsaved changes, unless the status of the bill has changed. */
  reloadUnlessEdited(options?: { afterCommand?: boolean }): Promise<void>
  /** Does so as soon as there is a connection, if the page still shows this bill then. */
  reloadLater(): void
  startAnew(): void
}

const questions: Refusals = {
  [refusalCodes.overCredit]: (message) =>
    askForConsent({ compulsoryCredit: true }, { title: message, content: '是否继续?' }),
  [refusalCodes.question]: (message) => askForConsent({ compulsory: true }, { title: '是否继续？', content: message }),
}

async function consentFor<B extends Bill>(command: Command<B>, parts: EditorPart[]): Promise<Consent | undefined> {
  const consent: Consent = {}
  for (const { before = () => ({}) } of parts) {
    const given = await before(command)
    if (!given) return
    Object.assign(consent, given)
  }
  return consent
}

/** Runs commands: checks, question, consent, request, and the update of the page. */
export function useCommandRunner<B extends Bill>(
  { kind }: BillDefinition<B>,
  editor: EditorCore<B>,
  postscriptStored: () => unknown,
) {
  const { bill, may, parts, words } = editor
  /** The success message of the last command. */
  const done = ref('')

  const refusalsOf = (command?: Command<B>): Refusals =>
    Object.assign({}, questions, ...parts.map((part) => part.refusals?.(command)))

  async function passes(checks: Check<B>[] = []): Promise<boolean> {
    const refusal = await firstRefusal(checks, bill.value, may.value)
    if (refusal && refusal !== declined) showText(refusal, null, delays.noticeToast)
    return !refusal
  }

  /** Runs a command. Returns true if it has succeeded. */
  async function run(command: Command<B>): Promise<boolean> {
    await postscriptStored()
    const { id, draft } = bill.value
    const isStillAllowed = async () => bill.value.id === id && (await passes(command.checks))
    if (!(await isStillAllowed()) || (command.question && !(await showDialog(command.question)))) return false
    const consent = await consentFor(command, parts)
    // A scan may have changed the bill while a dialog was open.
    if (!consent || !(await isStillAllowed())) return false
    const { refused = `${command.name}失败` } = command
    const send = (consent: Consent) => {
      const [action, params] = command.request(consent)
      const revision = bill.value.revision || undefined
      return getAction<Wire>(`${kind.path}/${action}`, { id, revision, draft, canAsk: '1', ...params }, true).then(
        withDefaultMessage(refused),
      )
    }
    const reply = await editor
      .attempt(sendWithConfirmations(send, refusalsOf(command), consent))
      .catch(withOwnMessage(words, command.name))
    if (!reply || bill.value.id !== id) return false
    if (command.becomes) editor.quietly((bill) => Object.assign(bill, command.becomes))
    else editor.handleData(reply.result, draft)
    done.value = command.successMessage
    // The command has changed the stock that the lines show, and sometimes their costs.
    if (command.becomes) await editor.reloadUnlessEdited({ afterCommand: true }).catch(editor.reloadLater)
    parts.forEach((part) => part.afterCommand?.(command))
    return true
  }

  return { done, refusalsOf, passes, run }
}
