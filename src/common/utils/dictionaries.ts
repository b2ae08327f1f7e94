import { storage } from '@/platform/storage'

/** The lists of choices that the server sends at sign-in. */

export interface DictItem {
  text: string
  value: string
}

export const getDictItemsByCode = (code: string): DictItem[] =>
  storage.get<Record<string, DictItem[]>>('sysAllDictItems')?.[code] ?? []

/** The number under which the server knows a kind of bill; -1 for a name that it does not know. */
export const getBillTypeByText = (billName: string) =>
  getDictItemsByCode('document_type').find(({ text }) => text === billName)?.value ?? -1
