import { getTodayDate } from '@/common/utils/dateFormatter'
import { getUserInfoId, getUserInfoName, mayBackDate } from '@/common/utils/session'
import { randomKey } from '@/platform/randomKey'
import { blankBill } from '@rules/bill/blank'
import { billStatus, type Bill, type ExtensionField } from '@rules/bill/types'
import { computed, ref, toRaw, type Ref } from 'vue'
import type { BillDefinition, LastKnown } from './definition'

/** The fields that every new bill has. */
export const newBill = ({ date }: Partial<Bill> = {}): Bill => ({
  ...blankBill(),
  draft: randomKey(),
  date: date || getTodayDate(),
  sysUserId: getUserInfoId() ?? '',
  sysUserName: getUserInfoName(),
  createName: getUserInfoName(),
})

export const isLocked = ({ status }: Bill) => status !== billStatus.fresh && status !== billStatus.saved

/** A deep copy without the unknown fields of the server's reply, which belong to the original bill. */
export const withoutPassthrough = <T>(value: T): T =>
  JSON.parse(JSON.stringify(value, (field, content) => (field === 'passthrough' ? undefined : content)))

/** A copy as a new bill, without id, number, status and progress. */
export function copyOf<B extends Bill>(bill: B, { copy }: Pick<BillDefinition<B>, 'copy'>): B {
  const { id, draft, revision, orderNumber, status, date, createName, createOrderDate } = newBill()
  const source = withoutPassthrough(bill)
  const extendFields = source.extendFields.map((field) => ({ ...field, id: undefined }))
  const newFields = { id, draft, revision, orderNumber, status, date, createName, createOrderDate, extendFields }
  // A user without the right to back-date could neither save such a copy nor switch 补单 off.
  const isSupplement = source.isSupplement && mayBackDate()
  return { ...source, ...newFields, isSupplement, ...copy?.(source) }
}

const entered = (fields: ExtensionField[]) =>
  fields.filter(({ fieldValue }) => fieldValue).map(({ fieldName, fieldValue }) => [fieldName, fieldValue])

/** Whether two versions of a bill differ in more than these fields. */
function differ<B extends Bill>(one: B, other: B, ignored: Set<string>): boolean {
  const written = (bill: B) =>
    JSON.stringify(bill, (field, value) => {
      if (!ignored.has(field)) return field === 'extendFields' ? entered(value) : value
    })
  return written(one) !== written(other)
}

/** The bill on the page, and whether the user has changed it. Changes of `derivedFields` do not count. */
export function useBillState<B extends Bill>(definition: BillDefinition<B>, derivedFields: () => string[]) {
  let presets: Partial<B> = {}
  function blank() {
    const fields = definition.blank()
    return { ...fields, ...newBill(fields), ...presets } as B
  }
  const bill = ref(blank()) as Ref<B>

  let stored = ''
  const content = () => JSON.stringify(toRaw(bill.value))
  /** Whether the last save got no reply. Then the bill counts as unsaved, whatever is typed. */
  let mayBeOutdated = false
  /** Marks the bill as unchanged, after loading or saving. */
  function settle() {
    stored = content()
    mayBeOutdated = false
  }
  settle()

  // Usually nothing has changed, and the second comparison takes long for thousands of lines.
  const changed = (): boolean =>
    content() !== stored && differ(toRaw(bill.value), JSON.parse(stored), new Set(['passthrough', ...derivedFields()]))

  /** Changes the bill without marking it as changed by the user. */
  function quietly(change: (bill: B) => void) {
    const untouched = !changed()
    change(bill.value)
    if (untouched) settle()
  }

  const isNew = computed(() => bill.value.status === billStatus.fresh)
  const locked = computed(() => isLocked(bill.value))

  return {
    bill,
    isNew,
    locked,
    blank,
    changed,
    /** Whether there is something that the user can still save, and would lose. */
    isEdited: () => !locked.value && (changed() || mayBeOutdated),
    quietly,
    settle,
    /** Must be called if a save got no reply. */
    markOutdated: () => void (mayBeOutdated = true),
    /** Marks only these fields as saved. */
    markFieldsSaved(fields: Partial<Bill>) {
      Object.assign(bill.value, fields)
      stored = JSON.stringify({ ...JSON.parse(stored), ...fields })
    },
    stored: (): LastKnown<B> => ({ ...JSON.parse(stored), mayBeOutdated }),

    /** Sets default values for new bills. A new bill on the page takes them for its empty fields. */
    preset(values: Partial<B>) {
      presets = { ...presets, ...values }
      const missing = Object.entries(values).filter(([field]) => !bill.value[field as keyof B])
      if (isNew.value) quietly((bill) => Object.assign(bill, Object.fromEntries(missing)))
    },
  }
}

export type BillState<B extends Bill> = ReturnType<typeof useBillState<B>>
