import { getJp } from '@rules/pinyin'
import type { Ref } from 'vue'
import type { MasterRecord } from './recordKind'

let filling: Promise<unknown> = Promise.resolve()

/** Resolves when no initials are missing. Saving waits for it, since the first ones need a large library. */
export const initialsFilled = () => filling

type Entered = [name: unknown, initials: unknown]

/**
 * Passes the pinyin initials of an entered name on as soon as they are known. Late ones replace nothing: by then the user
 * may have typed others, or the page may show another record.
 */
export function fillInitials(entered: Entered, now: () => Entered, fill: (initials: string) => void): Promise<void> {
  const filled = getJp(String(entered[0])).then((initials) => {
    if (now().every((value, index) => value === entered[index])) fill(initials)
  })
  filling = filled.catch(() => undefined)
  return filled
}

/**
 * Returns a function that replaces the record by a changed one. If the name has changed, it also fills in its pinyin
 * initials.
 */
export function enterWithInitials(record: Ref<MasterRecord>, nameKey: string, pinyinKey: string) {
  return async (changed: MasterRecord) => {
    const hasNewName = changed[nameKey] !== record.value[nameKey]
    record.value = changed
    if (!hasNewName) return
    const enteredIn = (one: MasterRecord): Entered => [one[nameKey], one[pinyinKey]]
    await fillInitials(
      enteredIn(changed),
      () => enteredIn(record.value),
      (initials) => (record.value = { ...record.value, [pinyinKey]: initials }),
    )
  }
}
