/*
 * Defines the detail page of the sales statistics by handler: three staff columns and the shared
 * sales figures, without extension columns.
 */
import { columns } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'
import { salesFigures } from '@/features/report/families/salesFigures'

export default detailPage({
  table: '销售统计(按经手人)',
  heading: '详情',
  columns: columns(`
    人员编号 personNo custom
    经手人 personName
    部门 deptId_dictText
    ${salesFigures}`),
})
