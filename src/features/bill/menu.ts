import { usePage } from '@/platform/page'
import type { Bill } from '@rules/bill/types'
import { computed } from 'vue'
import type { Command } from './definition'
import type { BillEditor } from './editor'
import { changeMoreOperation, isOffered, onlyAt, operations, whileOutOfUse, type Operation } from './more'
import { shownStatus } from './statusCommands'

/** The menu 更多 of a bill, with the actions of its entries. */

export interface MenuEntry {
  text: string
  offered(): boolean
  run(): unknown
}

export interface MenuItem {
  text: string
  disable: boolean
  run(): unknown
}

const entryOf = <B extends Bill>(
  { definition, bill, may }: BillEditor<B>,
  operation: Omit<Operation, 'id'>,
  run: () => unknown,
): MenuEntry => ({
  text: operation.name,
  offered: () => isOffered(operation, shownStatus(bill.value, definition.kind), may.value),
  run,
})

/** A menu entry for a command. Without the command it has no text, and `useFamilyMenu` leaves it out. */
const commandAs = <B extends Bill>(editor: BillEditor<B>, command: Command<B> | undefined, at: Operation['at']) =>
  command
    ? entryOf(editor, { ...command, at }, () => editor.updateOrder(command))
    : { text: '', offered: () => false, run() {} }

/** A menu entry that is enabled at certain statuses, for users with the right. */
export const commandEntry = <B extends Bill>(
  editor: BillEditor<B>,
  command: Command<B> | undefined,
  ...at: number[]
): MenuEntry => commandAs(editor, command, onlyAt(...at))

/** The entries from which the menus are composed. */
export function useEntries<B extends Bill>(editor: BillEditor<B>) {
  const { commands, kind } = editor.definition
  const page = usePage()
  const command = (name: Exclude<keyof typeof commands, 'audit'>) =>
    commandAs(editor, commands[name], operations[name].at)
  const entry = (name: keyof typeof operations, run: () => unknown) => entryOf(editor, operations[name], run)
  return {
    cancel: command('cancel'),
    unaudit: command('unaudit'),
    reverse: command('reverse'),
    terminate: command('terminate'),
    complete: command('complete'),
    copy: entry('copy', editor.handleCopyBill),
    log: entry('log', () =>
      page.open('/pages/purchaseBills/public/billOperationList', { billId: editor.bill.value.id }),
    ),
    previous: entry('previous', () => editor.switchoverBill(1)),
    next: entry('next', () => editor.switchoverBill(2)),
    print: entry('print', () => editor.output.value?.print()),
    share: entry('share', () => editor.output.value?.share()),
    extension: entry('extension', () => page.open('/pages/documentExtension/docExtAttr', { orderType: kind.group })),
  }
}

/** The menu of a bill that lists its entries itself. */
export const useOwnMenu = ({ usable }: Pick<BillEditor, 'usable'>, entries: MenuEntry[]) =>
  computed<MenuItem[]>(() =>
    entries.map(({ text, offered, run }) => ({
      text,
      run,
      disable: !offered() || !(usable.value || whileOutOfUse.includes(text)),
    })),
  )

/** The menu of the bill's family. `actions` adds actions by the text of their entry. Entries without an action are left out. */
export function useFamilyMenu<B extends Bill>(
  editor: BillEditor<B>,
  actions: Record<string, (() => unknown) | undefined> = {},
) {
  const { more, menu, group } = editor.definition.kind
  const { extension, ...others } = useEntries(editor)
  const entries = [...Object.values(others), ...(group ? [extension] : [])]
  const runs = { ...Object.fromEntries(entries.map(({ text, run }) => [text, run])), ...actions }
  return computed<MenuItem[]>(() =>
    changeMoreOperation(more!, shownStatus(editor.bill.value, { more }), menu, editor.usable.value).flatMap(
      ({ text, disable }) => {
        const run = runs[text]
        return run ? { text, disable, run } : []
      },
    ),
  )
}
