import type { BillLine } from '@rules/bill/types'
import { inject, type InjectionKey } from 'vue'
import type { GoodsEntry } from './entry'

/** The list to which a line component belongs, with its dialogs. */
interface ListOfLine extends GoodsEntry {
  showColors(line: BillLine): void
  showSerials(line: BillLine): void
  showFormulas(line: BillLine): void
}

export const listKey: InjectionKey<ListOfLine> = Symbol('list')
export const useList = () => inject(listKey)!
