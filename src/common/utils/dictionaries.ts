import { storage } from '@/platform/storage'

/** The dictionaries, lists of options that the server sends at sign-in. */

export interface DictItem {
  text: string
  value: string
}

export const getDictItemsByCode = (code: string): DictItem[] =>
  storage.get<Record<string, DictItem[]>>('sysAllDictItems')?.[code] ?? []

/** The server's number for a type of bill, or -1 if the name is unknown. */
export const getBillTypeByText = (billName: string) =>
  getDictItemsByCode('document_type').find(({ text }) => text === billName)?.value ?? -1
