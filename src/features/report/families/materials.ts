import type { DetailColumns } from '../columns'
import { calendar } from '../dates'
import { reportFolder, type ReportDefinition } from '../definition'
import { detailPage } from '../detail'
import type { Figure } from '../figures'
import { withFields, goods, goodsCategory, period, warehouse, withAll } from '../commonFilters'
import { reportList } from '../reportList'
import { firstMaterials } from '../sources'

/** Reports on materials that were picked for production or returned. */

/** A filter for dates. It sends the last day a second time, as `finishDate`. */
export const materialDates = withFields(period('startDate', 'endDate', { ...calendar, withTime: true }), (choice) => ({
  finishDate: choice!.range!.endDate,
}))

/** A filter for a material. */
export const material = (label?: string) => ({
  ...goods('goodsId', label),
  options: () => firstMaterials({ showsError: true }),
})

/** The page that a row opens. These pages expect the row as the parameter `data`. */
export const materialRow = (page: string): ReportDefinition['row'] => ({
  page: `${reportFolder}/${page}`,
  params: (row) => ({ id: row.id, data: row, item: undefined, type: undefined }),
})

/** The page for a row. */
export const materialDetails = (table: string, columns: DetailColumns) =>
  detailPage({ table, heading: '详情', columns })

/** The report that sums up by material. `page` is the name of its folder and of the page in it. */
export function materialStatistics(title: string, path: string, page: string, figures: Figure[]) {
  const [category, store] = [{ ...goodsCategory('goodsTypeId'), direct: true }, withAll(warehouse('hmxStorehouseId'))]
  return reportList({
    title,
    request: { method: 'GET', path, fixed: { sysUserId: '', deptId: '' } },
    search: { placeholder: '请输入物料编号\\物料名称\\单据编号', keys: ['keyWords'], on: 'pause' },
    bar: [materialDates, category, store],
    panel: [materialDates, material(), category, store],
    card: { title: ['goodsName', 'goodsNumber'], figures },
    row: materialRow(`${page}/${page}Details`),
  })
}
