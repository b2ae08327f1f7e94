import { listAccountBooks } from '@/common/utils/accountBooks'
import type { AccountBook } from '@/common/utils/session'
import { ref, shallowRef } from 'vue'

/** The user's account books, for a page on which the user selects one. */
export function useAccountList() {
  const books = shallowRef<AccountBook[]>()
  const failed = ref(false)

  /** If loading fails, the books loaded before remain. */
  async function getAccountList(): Promise<void> {
    failed.value = false
    let loaded: AccountBook[] | undefined
    try {
      loaded = await listAccountBooks()
      if (loaded) books.value = loaded
    } finally {
      failed.value = !loaded
    }
  }
  return { books, failed, getAccountList }
}
