import type { Column, ColumnGroup } from '@/common/columns/column'
import { useRetry } from '@/common/http/retry'
import { storeColumns, selectColumn } from '@/common/utils/setColumn'
import { cloneObj } from '@/common/utils/util'
import { usePage } from '@/platform/page'
import { shallowRef } from 'vue'
import { fits, titledByGoods, type Layout } from './layout'

/**
 * The column layout that the account book has stored for a page, by the name `table`. It is read each time the page is
 * shown. If none is stored, or one for other columns, the defaults are stored.
 */
export function useLayout(defaults: Layout, table?: string, ignoresStored = false) {
  const page = usePage()
  const layout = shallowRef<Layout>(table && !ignoresStored ? [] : defaults)
  let storedId: Promise<string | undefined>

  /** Stores the default columns. Returns the id of the stored layout. */
  async function storeDefaults(api: string, id?: string) {
    const { success, result } = await storeColumns(api, defaults, id)
    return id ?? (success && typeof result === 'string' ? result : undefined)
  }

  async function load(api: string) {
    const stored = await selectColumn<Column | ColumnGroup>(api)
    if (stored.code === 404) return
    const found = stored.code === 200 ? stored : undefined
    const usable = found && fits(found.columnData, defaults)
    storedId = usable
      ? Promise.resolve(found.updateId)
      : storeDefaults(api, found?.updateId).catch(() => found?.updateId)
    layout.value = await titledByGoods(usable && !ignoresStored ? found.columnData : cloneObj(defaults))
  }
  const withRetry = useRetry()
  if (table) page.onShow(() => withRetry(() => load(table)))

  /** Opens the page on which the user arranges the columns. */
  const arrange = async () =>
    page.open('/pages/baobiao/BaoBiaoLiePeiZhi', {
      item: { id: await storedId, api: table, fieldSetting: layout.value, preArr: defaults },
    })

  return { layout, arrange }
}
