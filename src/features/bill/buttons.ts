import { showText } from '@/common/utils/toast'
import { CircleCheckBig, FilePlus2, Save, Share2 } from '@lucide/vue'
import type { Bill } from '@rules/bill/types'
import type { Component } from 'vue'
import type { BillEditor } from './editor'

/** A button in the footer of a bill. */
export interface BillButton {
  text: string
  icon: Component
  offered(): boolean
  /** Highlights the button as the most likely next step. */
  next?(): boolean
  /** A text above the bill, for users who would otherwise fill it in before they find the button disabled. */
  warning?(): string | undefined
  run(): unknown
}

export function billButtons<B extends Bill>(editor: BillEditor<B>) {
  const { isNew, locked, may, mayAudit, usable } = editor
  const audit = {
    text: editor.definition.commands.audit?.name ?? '',
    icon: CircleCheckBig,
    offered: () => mayAudit.value && usable.value,
    next: () => true,
    run: editor.onToExamine,
  }
  return {
    anew: {
      text: '新增',
      icon: FilePlus2,
      offered: () => true,
      next: () => locked.value && may.value.XinZeng,
      run: editor.onNewOrder,
    },
    save: {
      text: '保存',
      icon: Save,
      offered: () => !locked.value && usable.value,
      next: () => isNew.value,
      run: editor.confirmSave,
    },
    /** Saving that, for a saved bill, needs the right to audit. */
    saveForAudit: {
      text: '保存',
      icon: Save,
      offered: () => (isNew.value || mayAudit.value) && usable.value,
      next: () => isNew.value,
      warning: () => (isNew.value || locked.value || mayAudit.value ? undefined : '没有审核权限，修改的内容不能保存'),
      run: editor.confirmSave,
    },
    audit,
    /** Stays enabled without the right to audit, and then shows a message. */
    auditOrTell: { ...audit, offered: () => !isNew.value && !locked.value && usable.value },
    share: {
      text: '分享',
      icon: Share2,
      offered: () => !isNew.value && usable.value,
      run: () => (may.value.FenXiang ? editor.output.value?.share() : showText('没有分享权限！')),
    },
  } satisfies Record<string, BillButton>
}
