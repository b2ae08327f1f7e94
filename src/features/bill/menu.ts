import { usePage } from '@/platform/page'
import { billStatus, type Bill } from '@rules/bill/types'
import { computed } from 'vue'
import type { Command } from './definition'
import type { BillEditor } from './editor'
import { changeMoreOperation, whileOutOfUse } from './more'
import { standing } from './statusCommands'

/** The menu "更多" of a bill, with what its entries do. */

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

/** Offers the command at these statuses, to those who have its right. */
export const commandEntry = <B extends Bill>(
  { definition, bill, may, updateOrder }: BillEditor<B>,
  command: Command<B> | undefined,
  ...at: number[]
): MenuEntry => ({
  text: command?.name ?? '',
  offered: () => Boolean(command && may.value[command.right]) && at.includes(standing(bill.value, definition.kind)),
  run: () => command && updateOrder(command),
})

/** The entries that many menus have. */
export function useEntries<B extends Bill>(editor: BillEditor<B>) {
  const { bill, isNew } = editor
  const { commands, kind } = editor.definition
  const page = usePage()
  const always = (text: string, run: () => unknown) => ({ text, offered: () => true, run })
  const onceSaved = (text: string, run: () => unknown) => ({ text, offered: () => !isNew.value, run })
  return {
    cancel: commandEntry(editor, commands.cancel, billStatus.saved, billStatus.terminated),
    unaudit: commandEntry(editor, commands.unaudit, billStatus.audited),
    reverse: commandEntry(editor, commands.reverse, billStatus.audited, billStatus.completed),
    copy: onceSaved('复制单据', editor.handleCopyBill),
    log: onceSaved('办理过程', () =>
      page.open('/pages/purchaseBills/public/billOperationList', { billId: bill.value.id }),
    ),
    previous: always('上一单', () => editor.switchoverBill(1)),
    next: always('下一单', () => editor.switchoverBill(2)),
    print: onceSaved('打印', () => editor.output.value?.print()),
    share: onceSaved('分享', () => editor.output.value?.share()),
    extension: always('单据扩展属性', () =>
      page.open('/pages/documentExtension/docExtAttr', { orderType: kind.group }),
    ),
  } satisfies Record<string, MenuEntry>
}

/** A menu that a bill puts together by itself. */
export const useOwnMenu = ({ usable }: Pick<BillEditor, 'usable'>, entries: MenuEntry[]) =>
  computed<MenuItem[]>(() =>
    entries.map(({ text, offered, run }) => ({
      text,
      run,
      disable: !offered() || !(usable.value || whileOutOfUse.includes(text)),
    })),
  )

/** The menu of the bill's family. What not every bill can do is given by its text, and left out where it is not. */
export function useFamilyMenu<B extends Bill>(editor: BillEditor<B>, own: Record<string, () => unknown> = {}) {
  const { more, menu, group } = editor.definition.kind
  const { extension, ...usual } = useEntries(editor)
  const entries = [...Object.values(usual), ...(group ? [extension] : [])]
  const runs = { ...Object.fromEntries(entries.map(({ text, run }) => [text, run])), ...own }
  return computed<MenuItem[]>(() =>
    changeMoreOperation(more!, standing(editor.bill.value, { more }), menu, editor.usable.value)
      .filter(({ text }) => runs[text])
      .map(({ text, disable }) => ({ text, disable, run: runs[text] })),
  )
}
