import type { Column, ColumnGroup } from '@/common/columns/column'
import { useRetry } from '@/common/http/retry'
import { keepColumns, selectColumn } from '@/common/utils/setColumn'
import { cloneObj } from '@/common/utils/util'
import { usePage } from '@/platform/page'
import { shallowRef } from 'vue'
import { fits, titledByGoods, type Layout } from './layout'

/** The stored column layout of a page. It is read each time the page is shown. */
export function useLayout(defaults: Layout, table?: string, fixed = false) {
  const page = usePage()
  const layout = shallowRef<Layout>(table && !fixed ? [] : defaults)
  /** The id of the stored layout. */
  let kept: Promise<string | undefined>

  async function keepDefaults(api: string, id?: string) {
    const { success, result } = await keepColumns(api, defaults, id)
    return id ?? (success && typeof result === 'string' ? result : undefined)
  }

  async function load(api: string) {
    const stored = await selectColumn<Column | ColumnGroup>(api)
    if (stored.code === 404) return
    const known = stored.code === 200 ? stored : undefined
    const usable = known && fits(known.columnData, defaults)
    kept = usable ? Promise.resolve(known.updateId) : keepDefaults(api, known?.updateId).catch(() => known?.updateId)
    layout.value = await titledByGoods(usable && !fixed ? known.columnData : cloneObj(defaults))
  }
  const patiently = useRetry()
  if (table) page.onShow(() => patiently(() => load(table)))

  const arrange = async () =>
    page.open('/pages/baobiao/BaoBiaoLiePeiZhi', {
      item: { id: await kept, api: table, fieldSetting: layout.value, preArr: defaults },
    })

  return { layout, arrange }
}
